/*
 * Keeps the draft and the save phase of the caller ID card, on top of the name, choice and
 * suggestions that come from the practice context. An edit starts a draft and resets the phase. A
 * save moves the phase along and, on success, drops the draft and puts the new name into the
 * context, from which the card is then derived again.
 */
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { checkCallerId, initialsWithKeyWord } from '#renderer/frame/practice/callerIdRules.ts'
import { applyCallerIdSaved, reloadCallerId } from '#renderer/frame/practice/practiceContext.ts'
import { usePracticeCallerId } from '#renderer/frame/practice/usePractice.ts'
import type { CallerIdAnswer } from '#shared/ipcChannels/core.ts'

/** Suggestions are in capitals, so none can equal this. */
export const OWN = 'own'

type FailedLines = NonNullable<Extract<CallerIdAnswer, { ok: true }>['caller_id']>['failed_lines']

type Phase =
  | { kind: 'idle' | 'saving' | 'forbidden' }
  | { kind: 'saved'; previous: string | null }
  | { kind: 'partial'; lines: FailedLines }
  | { kind: 'error'; tried: string | null; quiet: boolean; unsure: boolean }

interface Draft {
  /** A suggestion, or `OWN`. */
  choice: string | null
  /**
   * Kept while a suggestion is chosen, so going back to the own card finds the text again.
   */
  text: string
  foldNote: string | null
}

const IDLE = { kind: 'idle' } as const

export type CallerIdCard = ReturnType<typeof useCallerIdCard>

export function useCallerIdCard(practiceName: string) {
  const state = usePracticeCallerId()
  const { name: saved, chosen, suggestions } = state
  const [phase, setPhase] = useState<Phase>(IDLE)
  // Null means nothing was edited. The draft is then derived from the stored name and follows it
  // when it loads or changes.
  const [edited, setEdited] = useState<Draft | null>(null)
  const [showAll, setShowAll] = useState(false)
  const [why, setWhy] = useState(false)

  // A chosen name that is also suggested counts as that suggestion. With WILLOW THERAPY and WILLOW
  // suggested, a chosen WILLOW selects its card, while ZOE AND ANA opens the own card with that
  // text.
  const ownName = chosen && !suggestions.includes(chosen) ? chosen : ''
  const draft = edited ?? { choice: ownName ? OWN : saved, text: ownName, foldNote: null }
  const isOwn = draft.choice === OWN
  const initials = initialsWithKeyWord(practiceName)
  const check = checkCallerId(draft.text, initials)
  const value = isOwn ? check.value : draft.choice
  // Compares the folded name and not the typed text, so "Zoé & Ana" is no change when ZOE AND ANA
  // is saved.
  const dirty = value !== saved
  const isValid = !isOwn || check.canSave

  /** A quiet save shows no "Saved" line. */
  async function save(name: string | null, quiet: boolean) {
    // Taken before the request and asked after it. If the session changed in between, the answer
    // must not touch the state.
    const isCurrent = sameSession()
    // Choosing the first suggestion means following the suggestions.
    const sent = name === suggestions[0] ? null : name
    setPhase({ kind: 'saving' })
    // Gives a rejected call the shape of a refused answer, so one branch handles both. Its status
    // isn't 403, so it can't be shown as forbidden.
    const failed = { ok: false as const, status: 0, code: '' }
    const answer = await window.kivo.settings.setCallerIdName(sent).catch(() => failed)
    if (!isCurrent()) return
    if (!answer.ok) {
      const unsure = answer.code === 'UNKNOWN'
      if (unsure) void reloadCallerId()
      // The draft stays, so no typed text is lost. `tried` holds `name` and not `sent`, so a retry
      // is compared with the suggestions afresh.
      return setPhase(answer.status === 403 ? { kind: 'forbidden' } : { kind: 'error', tried: name, quiet, unsure })
    }

    const lines = answer.caller_id?.failed_lines ?? []
    // Failed lines are shown even after a quiet save. `chosen` still has its value from before the
    // request here, which is what Undo needs.
    setPhase(lines.length > 0 ? { kind: 'partial', lines } : quiet ? IDLE : { kind: 'saved', previous: chosen })
    setEdited(null)
    setShowAll(false)
    setWhy(true)
    // Shows the new name at once, and the reload after it fetches what is stored.
    applyCallerIdSaved(sent)
    void reloadCallerId()
  }

  return {
    state,
    phase,
    draft,
    initials,
    value,
    dirty,
    canSave: dirty && isValid,
    nudge: isOwn ? check.useInstead : null,
    previewed: isValid ? value : saved,
    renamed: !dirty && !showAll && phase.kind === 'idle' ? state.renamed : null,
    why,
    toggleWhy: () => setWhy(!why),
    seeAll: () => setShowAll(true),
    save: (name: string | null, { quiet = false } = {}) => void save(name, quiet),
    // Spreads the derived draft and not `edited`, which is null at the first edit. Choosing
    // another card thus keeps the own text.
    edit: (fields: Partial<Draft>) => {
      setEdited({ ...draft, ...fields })
      setPhase(IDLE)
    },
    cancel: () => {
      setEdited(null)
      setPhase(IDLE)
    },
  }
}
