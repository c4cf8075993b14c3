/*
 * Edits what happens to a line's calls on one side of the practice's hours, open or closed. The
 * stored rule is read as one that follows practice hours, and the form starts from the chosen side
 * of it. Choices stay in local state until Save, which hands the mode and number to `changeRule`
 * through `useAction`. A failed save shows in the sheet's error line, while a successful one
 * updates the shown line and closes the sheet.
 */
import { Button } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { changeRule } from '#renderer/lines/routing/changeRule.ts'
import { SIDE_LABEL } from '#renderer/lines/routing/flowRows.ts'
import { showLineChange } from '#renderer/lines/useServerLines.ts'
import { formatPhoneTyping, toUsE164 } from '#shared/clients/phone.ts'
import { onPracticeHours, routeOf, sidesOf, type CallFlowMode, type Side } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { Hint } from '#ui/Hint.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { ForwardField, NOT_A_NUMBER } from './ForwardField.tsx'
import { Sheet } from './Sheet.tsx'

const INTRO: Record<Side, string> = {
  open: 'During your practice’s hours, calls to this line…',
  closed: 'Outside your practice’s hours and on days closed, calls to this line…',
}

const CHOICES = [
  { value: 'ring', label: 'Ring the people on this line' },
  { value: 'ai', label: 'Go to the AI receptionist' },
  { value: 'voicemail', label: 'Go to voicemail' },
  { value: 'forward', label: 'Forward to a number' },
] as const

export interface StepSheetProps {
  which: Side
  line: ServerLine
  /** Null if it isn't known. */
  aiOff: boolean | null
  onClose: () => void
  onSaved: () => void
}

export function StepSheet({ which, line, aiOff, onClose, onSaved }: StepSheetProps) {
  const sides = sidesOf(onPracticeHours(line.forwarding_rule))
  // This and the typed number are read from the line at mounting only, so a later change to `line`
  // doesn't overwrite what is being edited.
  const [mode, setMode] = useState<CallFlowMode>(sides[which].mode)
  const [typed, setTyped] = useState(formatPhoneTyping(sides[which].forwardTo ?? ''))
  // Set once Save is pressed with an unusable number. The error also needs `number` to be empty,
  // so it goes as soon as the typed number is valid and returns if it stops being so.
  const [refused, setRefused] = useState(false)
  const number = toUsE164(typed)

  // Works on the rule that `changeRule` passes in, not on `line.forwarding_rule`. With `which` as
  // 'closed', only the `closed` route is given, and the open side comes from the stored rule.
  const saveRule = () =>
    changeRule(line.id, (stored) => onPracticeHours(stored, { [which]: routeOf(mode, number) }), {
      turnsAiOn: mode === 'ai',
    })

  const save = useAction(saveRule, {
    failure: 'Couldn’t save',
    check: ['lines'],
    inline: true,
    // Shows the rule the action returned, not one built here, before the sheet closes.
    onDone(forwarding_rule) {
      showLineChange(line.id, { forwarding_rule })
      onSaved()
      onClose()
    },
  })

  const unanswered = mode === 'ai' ? 'If the AI receptionist is turned off' : 'If nobody answers'
  // Named in the hint for the open side, because saving that side also puts the closed side on
  // practice hours, and this sheet doesn't show it otherwise.
  const closedChoice = CHOICES.find(({ value }) => value === sides.closed.mode)?.label ?? ''
  return (
    <Sheet
      title={SIDE_LABEL[which]}
      onClose={onClose}
      error={save.error}
      footerActions={
        <Button
          type="primary"
          loading={save.busy}
          onClick={() => (mode === 'forward' && !number ? setRefused(true) : save.run())}
        >
          Save
        </Button>
      }
    >
      <p>{INTRO[which]}</p>
      <RadioCardGroup aria-label={SIDE_LABEL[which]} options={CHOICES} value={mode} onChange={setMode} />
      {mode === 'forward' && (
        <ForwardField value={typed} onChange={setTyped} error={refused && !number && NOT_A_NUMBER} />
      )}
      {mode === 'ai' && aiOff && <Hint>The AI receptionist is turned off. Saving turns it on.</Hint>}
      {line.voicemail_enabled === false ? (
        <Hint>Voicemail is off on this line, so callers can’t leave a message.</Hint>
      ) : (
        mode !== 'voicemail' && <Hint>{unanswered}, callers can leave a voicemail.</Hint>
      )}
      {line.forwarding_rule?.hours !== 'practice' && (
        <Hint>
          This line will follow your practice’s hours.{which === 'open' && ` When you’re closed: ${closedChoice}.`}
        </Hint>
      )}
    </Sheet>
  )
}
