/*
 * Fetches a call's recording into the local voicemail store, and deletes recordings on the service
 * and here. Both ways take the session guard before the request and ask it again before they touch
 * local data. A fetch answers `ok: false` when nothing could be stored, but throws when the
 * service gave no answer. A delete throws unless the service is known to have deleted the
 * recording.
 */
import type { CallsStore } from '#main/calls/feed/callsStore.ts'
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { recordIn } from '#main/core/api/createAsk.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { RecordingAnswer } from '#shared/ipcChannels/callHistory.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import type { CallHistoryStore } from './callHistoryStore.ts'
import type { ReadBack } from './historyFetchCore.ts'
import type { VoicemailsStore } from './voicemailsStore.ts'

export interface RecordingsDeps {
  request: ApiRequest
  requireSession: () => Promise<unknown>
  epochGuard: () => () => boolean
  calls: Pick<CallsStore, 'recordingIsDeleted'>
  history: Pick<CallHistoryStore, 'forgetRecording'>
  voicemails: VoicemailsStore
  /** Null while this computer holds no key of the line. */
  sealToLine: (lineId: string, payload: unknown) => string | null
  readBack: ReadBack
  changed: (lineId: string) => void
  warn: LogEvent
}

/**
 * Fetching and deleting share this path and differ only in the method.
 */
const recordingPath = (lineId: string, callId: string) => linePath(lineId, `/calls/${idInPath(callId)}/recording`)

export function createRecordings({ request, history, voicemails, ...deps }: RecordingsDeps) {
  /** Brings a call's recording into the local store, where it plays and downloads like a voicemail. */
  async function fetchRecording(lineId: string, callId: string): Promise<RecordingAnswer> {
    const isCurrent = deps.epochGuard()
    await deps.requireSession()
    const answer = await request(recordingPath(lineId, callId))
    // Only a missing answer throws. A refusal without an envelope id or audio ends below as `ok:
    // false`.
    if (answer.status === 0) throw asApiError('call_recording', answer)
    const recording = recordOf(recordIn(answer.data))
    const id = textOrNull(recording.envelope_id)
    const plain = textOrNull(recording.audio_b64)
    // Audio that the service sends in the clear is sealed before it touches the disk, as the feed does.
    const audio = textOrNull(recording.ciphertext_b64) ?? (plain && deps.sealToLine(lineId, { audio_b64: plain }))
    // When the line has no key here, `sealToLine` gives null and nothing is stored, so audio sent
    // in the clear isn't written unsealed.
    if (!id || !audio || !isCurrent()) return { ok: false }
    try {
      const call_id = textOrNull(recording.call_id) ?? callId
      // Asked after the request, so a deletion recorded while the audio was on its way still wins.
      // Otherwise the fetch would bring the recording back.
      if (deps.calls.recordingIsDeleted(call_id)) return { ok: false }
      voicemails.saveRecording({ id, call_id, audio, duration_s: numberOrNull(recording.duration_s) })
      return { ok: true, voicemailId: id }
    } catch (error) {
      deps.warn('call_recording_store_failed', { line_id: lineId, error: shortError(error) })
      return { ok: false }
    }
  }

  /** For everyone on the line. Other computers drop their copy when they next fetch the history. */
  async function deleteCallRecording(lineId: string, callId: string): Promise<void> {
    const isCurrent = deps.epochGuard()
    await deps.requireSession()
    const { outcome, status } = await request(recordingPath(lineId, callId), { method: 'DELETE' })
    if (outcome === 'unknown') {
      const call = isCurrent() ? await deps.readBack(lineId, callId) : null
      // The delete may or may not have happened. The local copy stays, and the error differs from
      // that of a known failure. `readBack` covers the newest 100 calls, so a delete with a lost
      // answer on an older call ends here too.
      if (!call) throw new Error('recording_delete_unknown')
      if (!call.recording_deleted) throw new Error(`recording_delete_failed:${status}`)
    } else if (outcome !== 'done') throw new Error(`recording_delete_failed:${status}`)
    // The service has deleted the recording, so this resolves normally, but the local data is left
    // alone once the session has changed.
    if (!isCurrent()) return
    history.forgetRecording(callId)
    // Comes after the local removal, so whoever reads the call again finds the recording gone.
    deps.changed(lineId)
  }

  return { fetchRecording, deleteCallRecording }
}
