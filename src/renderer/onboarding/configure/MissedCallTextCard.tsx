/*
 * Edits the text sent after a missed call. The stored record, filled up with defaults, becomes the
 * form; each control reports one changed field, and saving puts the edits into the newest record
 * before sending it. Message and cooldown show only while the switch is on.
 */
import { Select, Switch } from 'antd'

import { ReplyField } from '#renderer/lineDialogs/autoReply/ReplyField.tsx'
import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import {
  DEFAULT_COOLDOWN_MINUTES,
  DEFAULT_REPLIES,
  isWordless,
  type MissedCallText,
  withQuietWords,
  WORDLESS,
} from '#shared/lines/lineSettings.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

import { CardSave } from './CardSave.tsx'
import type { CardProps } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'

const COOLDOWN_OPTIONS = [
  { value: 15, label: '15 minutes' },
  { value: 30, label: '30 minutes' },
  { value: 60, label: '1 hour' },
  { value: 120, label: '2 hours' },
  { value: 240, label: '4 hours' },
]
const TITLE = 'Auto-text when a call is missed'
const COOLDOWN = "Don't re-send to the same number within"

/**
 * Stored fields come last and so win over the defaults. An empty record opens switched on with the
 * default message, while { enabled: false } stays off and only gains the default message and
 * cooldown.
 */
const textOf = (stored: Partial<MissedCallText>): MissedCallText => ({
  enabled: true,
  message: DEFAULT_REPLIES.missed,
  cooldown_minutes: DEFAULT_COOLDOWN_MINUTES,
  ...stored,
})

export interface MissedCallTextCardProps extends CardProps<Partial<MissedCallText>> {
  /** What has to happen before texts go out. */
  waitsFor: string | null
}

/**
 * The refusal is false when the text has words, otherwise the sentence WORDLESS. On save,
 * withQuietWords runs on the edited newest record and not on the form, so what is sent can hold
 * more than the fields shown here. The waiting hint doesn't block saving.
 */
export function MissedCallTextCard({ lineId, from, waitsFor, onSaved }: MissedCallTextCardProps) {
  const { form: text, change, inNewest } = useCardForm(from.data, textOf)
  return (
    <>
      <ControlRow title={TITLE}>
        <Switch aria-label={TITLE} checked={text.enabled} onChange={(enabled) => change({ enabled })} />
      </ControlRow>
      {waitsFor && <Hint>Starts sending once {waitsFor}.</Hint>}
      {text.enabled && (
        <>
          <Labelled label="Message">
            <ReplyField
              label="Message"
              placeholder={DEFAULT_REPLIES.missed}
              value={text.message}
              onChange={(message) => change({ message })}
            />
          </Labelled>
          <Labelled label={COOLDOWN}>
            <Select
              aria-label={COOLDOWN}
              options={COOLDOWN_OPTIONS}
              value={text.cooldown_minutes}
              onChange={(cooldown_minutes) => change({ cooldown_minutes })}
            />
          </Labelled>
        </>
      )}
      <CardSave
        label="Save Missed Call Text"
        savedText="Missed call text configured"
        failure="Failed to save missed call text settings"
        refusal={isWordless(text) && WORDLESS}
        write={() =>
          from.save(
            (newest) => withQuietWords(inNewest(newest)),
            (sent) => window.kivo.lines.updateMissedCallText(lineId, sent),
          )
        }
        onSaved={onSaved}
      />
    </>
  )
}
