/*
 * Plays a call's recording or voicemail and offers to download or delete it. Downloading first
 * opens a password prompt, whose answer goes along with the request; deleting first asks for
 * confirmation. Both report success in a toast, and a deletion then tells the pane that the call
 * has changed. A short note under the links depends on the kind of call.
 */
import { useState } from 'react'

import { isNewVoicemail, type CallItem } from '#renderer/calls/model/callItems.ts'
import { VoicemailPlayer } from '#renderer/calls/voicemail/VoicemailPlayer.tsx'
import { andReload } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { PasswordBeforeExport } from '#renderer/data/saving/PasswordBeforeExport.tsx'
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf } from '#shared/values/read.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { DownloadIcon, TrashIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { recordingDetail } from './detailWords.ts'
import type { CallRecording } from './useCallRecording.ts'

interface RecordingBlockProps {
  item: CallItem
  recording: CallRecording
  lineName: string
  /**
   * Handed through to the player unchanged.
   */
  autoPlay: number | undefined
  onHeard: () => void
  onChanged: () => void
}

/**
 * Gives an empty string when there is nothing to say, and the block then leaves out the paragraph.
 */
function useRecordingNote({ kind, call }: CallItem, lineName: string): string {
  // Voicemails and crisis calls have notes of their own, so the line isn't asked about them. The
  // hook still has to run before the returns.
  const { data: announced } = useLoad({
    key: ['calls', 'recordedNotice', call.line_id],
    // Anything but a plain true counts as not announced, so the note never claims a notice on a
    // doubtful answer.
    load: async () => recordOf(await window.kivo.lines.getCallRecording(call.line_id)).enabled === true,
    enabled: kind !== 'voicemail' && kind !== 'crisis',
    freshMs: MINUTE_MS,
  })
  if (kind === 'voicemail') return isNewVoicemail({ call }) ? 'It stays new until you’ve heard it.' : ''
  if (kind === 'crisis') return 'Listen before you call back.'
  // Also empty while the answer is loading, and when the line has no name to put in the sentence.
  return announced && lineName ? `Callers on ${lineName} hear that calls are recorded.` : ''
}

export function RecordingBlock({ item, recording, lineName, autoPlay, onHeard, onChanged }: RecordingBlockProps) {
  const toast = useToast()
  const confirm = useConfirm()
  // Mounts the password prompt only while it is needed, so each download starts with a fresh one.
  const [downloading, setDownloading] = useState(false)
  const note = useRecordingNote(item, lineName)
  const what = item.kind === 'voicemail' ? 'Voicemail' : 'Recording'

  // Returns whether a file was saved, which the prompt gets as its result. The toast comes only
  // with a saved file.
  async function download(password: string): Promise<boolean> {
    const { saved } = await window.kivo.voicemails.downloadAudio(recording.id, password)
    if (saved) toast.success(`${what} saved`)
    return saved
  }

  async function deleteForEveryone() {
    // Each failure is thrown on, so the toast and onChanged below are reached only after a
    // deletion that succeeded. An unknown outcome gets its own message, because the dialog's
    // failure text says that nothing was deleted, and that can't be told here.
    await window.kivo.calls.deleteRecording(item.call.line_id, item.call.id).catch((error: unknown) => {
      if (!String(error).includes('recording_delete_unknown')) throw error
      throw new Error('Kivo can’t tell whether it was deleted. Check your connection, then look at the call again.')
    })
    toast.success(`${what} deleted`)
    onChanged()
  }

  // The wording follows the kind: a voicemail asks “Delete this voicemail?”, other calls “Delete
  // this recording?”.
  const askToDelete = () =>
    void confirm({
      title: `Delete this ${what.toLowerCase()}?`,
      text: 'It’s deleted for everyone on this line, on every phone and computer. This can’t be undone.',
      confirmLabel: 'Delete',
      danger: true,
      // The deletion starts inside run, so nothing is sent before the user confirms.
      run: () => andReload(['calls'], deleteForEveryone()),
      failureText: 'Couldn’t delete the recording. Nothing was deleted. Try again.',
    })

  // The recording's id is the player's key, so another recording gets a new player and not the old
  // one's state. The call's length is used as a hint only if the recording has none of its own; a
  // length of 0 is kept.
  return (
    <section className="kivo-call-detail__recording" aria-label={what}>
      <VoicemailPlayer
        key={recording.id}
        voicemailId={recording.id}
        durationHint={recording.durationS ?? item.call.duration_s}
        autoPlay={autoPlay}
        onHeard={onHeard}
      />
      <p className="kivo-call-detail__links">
        <span className="kivo-text-quiet kivo-call-detail__note">{recordingDetail(item)}</span>
        <LinkButton
          icon={<DownloadIcon size={14} />}
          className="kivo-call-detail__link"
          onClick={() => setDownloading(true)}
        >
          Download
        </LinkButton>
        <LinkButton icon={<TrashIcon size={14} />} className="kivo-call-detail__link" onClick={askToDelete}>
          Delete
        </LinkButton>
      </p>
      {note && <p className="kivo-text-quiet kivo-call-detail__note">{note}</p>}
      {downloading && (
        <PasswordBeforeExport
          title="Enter your password to download"
          text="Recordings and voicemails contain protected health information. Enter your password to confirm the download."
          confirmLabel="Download"
          failureText="Download failed"
          run={download}
          onClose={() => setDownloading(false)}
        />
      )}
    </section>
  )
}
