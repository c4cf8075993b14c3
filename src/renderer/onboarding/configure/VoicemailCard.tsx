/*
 * Edits whether voicemail answers, its greeting, its voice and how long the line rings first.
 * Missing settings are filled with defaults, and saving merges the form into the newest settings
 * but sends only the four voicemail fields. The template picker has no state of its own; it is
 * derived from the greeting text.
 */
import { Input, Select, Switch } from 'antd'

import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import {
  DEFAULT_RING_SECONDS,
  DEFAULT_VOICE,
  GREETING_MAX,
  greetingTemplates,
  RING_OPTIONS,
  VOICE_TIERS,
} from '#shared/lines/lineSettings.ts'
import { FieldPair, Labelled } from '#ui/Field.tsx'
import { withStored } from '#ui/withStored.ts'

import { CardSave } from './CardSave.tsx'
import type { CardProps } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'
import type { LineSettings } from './useLineRecords.ts'

const VOICES = VOICE_TIERS.flatMap(({ voices }) =>
  voices.map(({ id, label, description }) => ({ value: id, label: `${label} — ${description}` })),
)
/**
 * Never one of the options built from the templates; it is only shown as the picker's value when
 * the greeting matches none of them.
 */
const CUSTOM = 'Custom'

export function VoicemailCard({
  lineId,
  from,
  practiceName,
  onSaved,
}: CardProps<LineSettings> & { practiceName: string }) {
  const templates = greetingTemplates(practiceName)
  // The two operators differ on purpose of the values: ?? keeps a stored false or 0, so voicemail
  // that was switched off stays off, while || also replaces an empty greeting or voice. An empty
  // greeting thus opens as the first template, or stays empty if there are no templates.
  const { form, change, inNewest } = useCardForm(from.data, (stored) => ({
    voicemail_enabled: stored.voicemail_enabled ?? true,
    voicemail_greeting: stored.voicemail_greeting || (templates[0]?.value ?? ''),
    voicemail_voice: stored.voicemail_voice || DEFAULT_VOICE,
    voicemail_ring_seconds: stored.voicemail_ring_seconds ?? DEFAULT_RING_SECONDS,
  }))
  // Switching voicemail off hides the other fields but doesn't clear them, and all four are still
  // sent on saving.
  const { voicemail_enabled: on, voicemail_greeting: greeting, voicemail_ring_seconds: seconds } = form
  // Compares the full text, so a single typed character turns the picker to Custom, and typing the
  // template's exact words turns it back. Choosing a template replaces whatever was typed in the
  // greeting.
  const template = templates.find(({ value }) => value === greeting)?.label ?? CUSTOM

  return (
    <>
      <ControlRow title="Enable voicemail">
        <Switch
          aria-label="Enable voicemail"
          checked={on}
          onChange={(voicemail_enabled) => change({ voicemail_enabled })}
        />
      </ControlRow>
      {on && (
        <>
          <Labelled label="Greeting template">
            <Select
              aria-label="Greeting template"
              options={templates.map(({ label }) => ({ value: label, label }))}
              value={template}
              onChange={(label) =>
                change({ voicemail_greeting: templates.find((one) => one.label === label)?.value ?? '' })
              }
            />
          </Labelled>
          <Labelled label="Greeting message">
            <Input.TextArea
              aria-label="Greeting message"
              rows={3}
              maxLength={GREETING_MAX}
              value={greeting}
              onChange={({ target }) => change({ voicemail_greeting: target.value })}
            />
          </Labelled>
          <FieldPair>
            <Labelled label="Voice">
              <Select
                aria-label="Voice"
                options={withStored(VOICES, form.voicemail_voice, 'Current voice')}
                value={form.voicemail_voice}
                onChange={(voicemail_voice) => change({ voicemail_voice })}
              />
            </Labelled>
            <Labelled label="Ring before voicemail">
              <Select
                aria-label="Ring before voicemail"
                options={withStored(RING_OPTIONS, seconds, `${seconds} seconds`)}
                value={seconds}
                onChange={(voicemail_ring_seconds) => change({ voicemail_ring_seconds })}
              />
            </Labelled>
          </FieldPair>
        </>
      )}
      <CardSave
        label="Save Voicemail Settings"
        savedText="Voicemail configured"
        failure="Failed to save voicemail settings"
        write={() =>
          from.save(
            (newest) => ({ ...newest, ...inNewest(newest) }),
            ({ voicemail_enabled, voicemail_greeting, voicemail_voice, voicemail_ring_seconds }) =>
              window.kivo.lines.update(lineId, {
                voicemail_enabled,
                voicemail_greeting,
                voicemail_voice,
                voicemail_ring_seconds,
              }),
          )
        }
        onSaved={onSaved}
      />
    </>
  )
}
