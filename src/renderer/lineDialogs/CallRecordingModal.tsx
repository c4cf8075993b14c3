/*
 * Edits whether a line's calls are recorded and which notice callers hear. `read` turns the stored
 * record into form values, LineDialog holds the edits and hands the merged record to `write`, and
 * `problemOf` decides both whether Save is enabled and what is said under the field.
 */
import { Input } from 'antd'

import {
  DEFAULT_RECORDING_NOTICE,
  RECORDING_NOTICE_MAX,
  recordingNoticeProblem,
  type CallRecording,
} from '#shared/lines/lineSettings.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

import { MasterSwitch } from './FormParts.tsx'
import { LineDialog, type LineModalProps } from './LineDialog.tsx'

/**
 * The notice is judged only while recording is on, so a bad text left in the field can't keep
 * anyone from switching recording off.
 */
const problemOf = ({ enabled, consent_message }: CallRecording) =>
  enabled ? recordingNoticeProblem(consent_message) : null

export function CallRecordingModal(props: LineModalProps) {
  const { id } = props.line

  async function read(): Promise<CallRecording> {
    const stored = recordOf(await window.kivo.lines.getCallRecording(id))
    // A missing or blank notice, such as two spaces, becomes the default, so the field never opens
    // empty. Any other text is only trimmed.
    const consent_message = textOf(stored.consent_message).trim() || DEFAULT_RECORDING_NOTICE
    // The spread comes first, so that fields this dialog doesn't edit go back with the save and
    // the two cleaned ones win. Only a stored `true` counts as on; 1 or the text "true" reads as
    // off.
    return { ...stored, enabled: stored.enabled === true, consent_message }
  }

  return (
    <LineDialog
      {...props}
      title="Call Recording"
      savedText="Call recording settings saved"
      read={read}
      write={(recording) => window.kivo.lines.updateCallRecording(id, recording)}
      canSave={(recording) => !problemOf(recording)}
    >
      {(recording, change) => (
        <>
          <MasterSwitch
            title="Record all calls"
            note="Record both sides of every answered call"
            checked={recording.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          {recording.enabled && (
            <>
              <Labelled label="Recording notice">
                <Hint>
                  Always played to callers before recording starts, including when the AI receptionist answers. You can
                  reword it.
                </Hint>
                <Input.TextArea
                  aria-label="Recording notice"
                  rows={2}
                  maxLength={RECORDING_NOTICE_MAX}
                  placeholder={DEFAULT_RECORDING_NOTICE}
                  status={problemOf(recording) ? 'error' : ''}
                  value={recording.consent_message}
                  onChange={({ target }) => change({ consent_message: target.value })}
                />
                <ErrorLine>{problemOf(recording)}</ErrorLine>
              </Labelled>
              <Banner>
                Many states require every party's consent to record a call, and callers may be in another state. Check
                the laws where you and your callers are before turning this on.
              </Banner>
            </>
          )}
        </>
      )}
    </LineDialog>
  )
}
