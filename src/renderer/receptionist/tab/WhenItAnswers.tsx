/*
 * Lets an admin choose when the AI receptionist takes a line's calls. The current choice is not
 * stored as such: it is derived from the line's forwarding rule together with the receptionist's
 * switch, and a new choice is turned back into a rule by `ruleForAiWhen`. While a choice is being
 * saved, `wanted` is shown in place of the derived value. After a success the parent receives the
 * new rule; after a failure both sources are read again.
 */
import { useState } from 'react'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { changeRule } from '#renderer/lines/routing/changeRule.ts'
import { reloadServerLines } from '#renderer/lines/useServerLines.ts'
import { aiWhenOf, type AiWhen, type ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { CheckIcon } from '#ui/icons/icons.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { closedNote, ruleForAiWhen, type AiChoice, type AiTimes } from './aiTimes.ts'

/**
 * Only three of the values `aiWhenOf` can give have a card. For `open_only` and `scheduled` no
 * card is selected, and the note below explains the state instead.
 */
const CHOICES: { value: AiChoice; label: string }[] = [
  { value: 'off', label: 'Off' },
  { value: 'closed', label: 'When you’re closed' },
  { value: 'always', label: 'All the time' },
]

interface WhenItAnswersProps {
  line: ServerLine
  times: AiTimes
  assistant: Load<AiAssistantConfig | null>
  admin: boolean
  onSaved: (rule: ForwardingRule) => void
}

/** Which calls go to the AI receptionist. It is stored in the line's rule, which the Calls tab shows as steps. */
export function WhenItAnswers({ line, times, assistant, admin, onSaved }: WhenItAnswersProps) {
  const when = aiWhenOf(line.forwarding_rule, times.enabled)
  /** Shown while it is being saved. */
  const [wanted, setWanted] = useState<AiChoice | null>(null)
  const [saved, setSaved] = useState(false)
  // The rule is computed from the stored one that `changeRule` hands over, not from the `line`
  // prop, which may be older. Any choice but "off" also asks for the receptionist to be turned on.
  const save = useAction(
    (choice: AiChoice) =>
      changeRule(line.id, (stored) => ruleForAiWhen(stored, choice), { turnsAiOn: choice !== 'off' }),
    {
      failure: '',
      check: ['lines'],
      inline: true,
      // The rule goes straight to the parent, but the switch may have changed as well, so the
      // assistant is read again.
      onDone(rule) {
        setSaved(true)
        onSaved(rule)
        void assistant.reload()
      },
    },
  )
  async function choose(choice: AiChoice) {
    // Ignores clicks during a save, and a choice that already applies. With `open_only` or
    // `scheduled` all three choices differ from `when`, so each of them saves.
    if (save.busy || choice === when) return
    setSaved(false)
    setWanted(choice)
    // Half of it may be stored: the receptionist's switch, but not the rule.
    if (!(await save.attempt(choice))) await Promise.all([assistant.reload(), reloadServerLines()])
    // Comes last, so that after a failure the chosen card stays selected until the reloads are
    // done. Cleared earlier, the group would fall back to values that may be out of date.
    setWanted(null)
  }

  const { kind, text } = save.failure ?? {}
  // Four outcomes: an unknown failure shows its text as it is, another failure with text gets the
  // prefix, one without text gets the general sentence, and no failure leaves this undefined.
  const problem = kind === 'unknown' ? text : text ? `Couldn’t save: ${text}` : kind && 'Couldn’t save. Try again.'

  // Reads the rule as if the switch were on. A rule with `closed_mode: 'ai'` and the switch off is
  // "turned off", whereas a rule that never names the AI is plainly off and gets the other note.
  const isTurnedOff = !times.enabled && aiWhenOf(line.forwarding_rule, true) !== 'off'
  const notes: Record<AiWhen, string> = {
    off: isTurnedOff
      ? 'It’s turned off, so the calls meant for it go to voicemail. Choose a time to turn it on.'
      : 'Calls follow your steps on Calls. Nobody hears the AI.',
    closed: closedNote(times),
    always: `Answers every call to ${nameOfLine(line, 'this line')}, day and night.`,
    open_only: 'Right now it answers only while you’re open (set on Calls). Choose one to change it.',
    scheduled: 'Right now it answers at the times of this line’s weekly schedule. Choose one to change it.',
  }

  return (
    <SettingsSection
      title="When it answers"
      action={
        saved && (
          <span className="kivo-ai-tab__saved" role="status">
            <CheckIcon size={14} />
            Saved
          </span>
        )
      }
    >
      <div className="kivo-text-quiet kivo-ai-tab__card">
        {assistant.failed || assistant.stale ? (
          <LoadError what="AI settings" onRetry={assistant.reload} />
        ) : (
          <>
            <RadioCardGroup
              aria-label="When it answers"
              options={CHOICES.map((choice) => ({ ...choice, disabled: !admin || assistant.loading }))}
              value={assistant.loading ? null : (wanted ?? CHOICES.find(({ value }) => value === when)?.value ?? null)}
              onChange={(choice) => void choose(choice)}
            />
            {!assistant.loading && <p>{notes[when]}</p>}
            <div>
              <p className="kivo-ai-tab__later">
                When nobody answers <StatusTag tone="muted">Coming later</StatusTag>
              </p>
              <p>Your team rings first. If nobody picks up, the AI answers instead of voicemail.</p>
            </div>
            {!admin && <p>Only owners and admins can change this.</p>}
            <ErrorLine>{problem}</ErrorLine>
          </>
        )}
      </div>
    </SettingsSection>
  )
}
