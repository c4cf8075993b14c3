/*
 * Edits the text message that answers a missed call on one line. `LineDialog` drives the order: it
 * reads the settings, hands them to the form with a `change` function, and asks `refusalOf` before
 * writing. Stored values are laid over defaults on reading, so the form has a message and a
 * cooldown to show even for a line that was never set up. Turning the switch off hides the fields
 * but keeps their values in the config.
 */
import { Input } from 'antd'

import { MasterSwitch } from '#renderer/lineDialogs/FormParts.tsx'
import { autoTextNote, LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { CooldownRow } from '#renderer/lineDialogs/TimeFields.tsx'
import {
  AUTO_TEXT_MAX,
  DEFAULT_AFTER_HOURS_TEXT,
  DEFAULT_COOLDOWN_MINUTES,
  DEFAULT_REPLIES,
  isWordless,
  withQuietWords,
  WORDLESS,
  type MissedCallText,
} from '#shared/lines/lineSettings.ts'
import { recordOf } from '#shared/values/read.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

/**
 * What a line without stored settings shows: switched off, with the message and cooldown ready for
 * when it is turned on. There is no `after_hours_message` here, so its field begins empty and
 * shows the default only as a placeholder.
 */
const emptyConfig: MissedCallText = {
  enabled: false,
  message: DEFAULT_REPLIES.missed,
  cooldown_minutes: DEFAULT_COOLDOWN_MINUTES,
}

async function readConfig(lineId: string): Promise<MissedCallText> {
  const stored = Object.entries(recordOf(await window.kivo.lines.getMissedCallText(lineId)))
  // Nulls are dropped before the spread, since a null would otherwise overwrite the default. A
  // stored { enabled: true, message: null } thus becomes enabled, with the default message and
  // cooldown.
  return { ...emptyConfig, ...Object.fromEntries(stored.filter(([, value]) => value !== null)) }
}

/**
 * The switch is the one control that passes the whole config through `withQuietWords`; the other
 * fields change only themselves.
 */
export function MissedCallTextModal(props: LineModalProps) {
  const { id } = props.line
  return (
    <LineDialog
      {...props}
      title="Missed-Call Text"
      savedText="Missed-call text settings saved"
      read={() => readConfig(id)}
      refusalOf={(config) => (isWordless(config) ? WORDLESS : null)}
      write={(config) => window.kivo.lines.updateMissedCallText(id, config)}
    >
      {(config, change) => (
        <>
          <MasterSwitch
            title="Auto-text on missed call"
            note={autoTextNote(props.line, "Automatically texts the caller when you can't answer")}
            checked={config.enabled}
            onChange={(enabled) => change(withQuietWords({ ...config, enabled }))}
          />
          {config.enabled && (
            <>
              <Labelled label="Message">
                <Input.TextArea
                  aria-label="Message"
                  rows={3}
                  maxLength={AUTO_TEXT_MAX}
                  placeholder="Sorry we missed your call..."
                  value={config.message}
                  onChange={({ target }) => change({ message: target.value })}
                />
              </Labelled>
              <Labelled label="During quiet hours">
                <Hint>Sent instead, right away. {'{practice}'} becomes your practice’s name.</Hint>
                <Input.TextArea
                  aria-label="Message during quiet hours"
                  rows={3}
                  maxLength={AUTO_TEXT_MAX}
                  placeholder={DEFAULT_AFTER_HOURS_TEXT}
                  value={config.after_hours_message ?? ''}
                  onChange={({ target }) => change({ after_hours_message: target.value })}
                />
              </Labelled>
              <CooldownRow
                label="Don't text the same person more than once every"
                tip="Prevents sending multiple texts if the same person calls several times in a short period"
                minutes={config.cooldown_minutes}
                onChange={(cooldown_minutes) => change({ cooldown_minutes })}
              />
            </>
          )}
        </>
      )}
    </LineDialog>
  )
}
