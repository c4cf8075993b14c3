/*
 * Offers a switch between the home care words of a ready-made design and the other set. It loads
 * the practice's own set first, then the opposite one, and compares both with the newsletter's
 * words to find the starting position. Switching goes through the editor's controller and asks
 * first if the words were edited.
 */
import { Switch } from 'antd'
import { useState, type RefObject } from 'react'

import type { EditorController } from '#renderer/email/editor/editorController.ts'
import { useNewsletterDesigns } from '#renderer/newsletters/useNewsletters.ts'
import { otherWordsOff } from '#renderer/newsletters/wordSets.ts'
import type { EmailBlockSpec } from '#shared/email/email.ts'
import type { DesignsAnswer, WordSet } from '#shared/newsletters/newsletters.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'
import { useToast } from '#ui/useToast.ts'

import { HOME_CARE_CONFIRM, HOME_CARE_SWITCH } from './newsletterWords.ts'
import type { AskSafely } from './SafeConfirm.tsx'

interface WordsSwitchProps {
  /** The ready-made design that the newsletter began from. */
  designId: string
  words: EmailBlockSpec
  controller: RefObject<EditorController | null>
  ask: AskSafely
}

/**
 * Compares content, not identity. A missing spec equals nothing, so unloaded words never count as
 * untouched.
 */
const sameWords = (one: EmailBlockSpec | undefined, other: EmailBlockSpec) =>
  !!one && stableStringify(one) === stableStringify(other)

/** Puts the design's home care words in place of the practice's own, and back. */
export function WordsSwitch({ designId, words, controller, ask }: WordsSwitchProps) {
  const toast = useToast()
  const own = useNewsletterDesigns()
  const ownSet = own.data?.word_set
  // An own set of home_care gives general; any other gives home_care, also before the own set is
  // known.
  const otherSet = ownSet === 'home_care' ? 'general' : 'home_care'
  const other = useNewsletterDesigns(otherSet, !!ownSet)
  // Null means not compared yet; after that it holds the switch's position.
  const [on, setOn] = useState<boolean | null>(null)

  const specIn = (answer: DesignsAnswer | undefined) =>
    answer?.ok ? answer.designs.find(({ design_id }) => design_id === designId)?.spec : undefined
  const wordsOf = (set: WordSet) => specIn(set === ownSet ? own.data : other.data)

  if (!ownSet || other.loading) return null
  // Set during render, once: the result is a boolean, so the check doesn't run again. Words that
  // match neither set give null above and start as off.
  if (on === null) {
    const shown = sameWords(wordsOf(ownSet), words) ? ownSet : sameWords(wordsOf(otherSet), words) ? otherSet : null
    setOn(shown === 'home_care')
  }

  async function switchWords(home: boolean) {
    const current = controller.current?.settle()
    if (!current) return
    const setFor = (isHome: boolean): WordSet => (isHome ? 'home_care' : otherWordsOff(ownSet))
    const target = setFor(home)
    // Loaded words come first; otherwise the service is asked for that set. A failed call or a
    // design absent from the answer ends in the toast, with the words unchanged.
    const next = wordsOf(target) ?? specIn(await window.kivo.newsletters.designs(target).catch(() => undefined))
    if (!next) return toast.error('The other words didn’t load. Try again.')
    // Compares with the set being left: when switching to home care, that is the one from
    // setFor(false). A match means there are no edits to lose, so no question.
    const isUntouched = sameWords(wordsOf(setFor(!home)), current)
    const mayReplace =
      isUntouched ||
      (await ask({
        title: HOME_CARE_CONFIRM,
        text: 'Your changes to the words are replaced. You can undo it.',
        safe: 'Cancel',
        risky: 'Replace',
      }))
    if (!mayReplace) return
    controller.current?.replaceSpec(next)
    // Only now does the switch move; it is controlled, so a cancelled or failed change leaves it
    // where it was.
    setOn(home)
  }

  return (
    <section>
      <h3>Words</h3>
      <label>
        <Switch size="small" checked={on ?? false} onChange={(home) => void switchWords(home)} /> {HOME_CARE_SWITCH}
      </label>
    </section>
  )
}
