/*
 * Finds the audio that belongs to a call. Both hooks use one lookup under the same key, built from
 * the call's id; one reports only whether there is audio, the other what to play. The lookup asks
 * for a stored voicemail first and fetches from the line only if there is none.
 */
import { type CallItem } from '#renderer/calls/model/callItems.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { isCrisisOutcome } from '#shared/calls/callKind.ts'

export interface CallRecording {
  id: string
  durationS: number | null
}

const mayHaveAudio = ({ outcome }: CallHistoryRow) =>
  outcome === 'voicemail' || outcome === 'answered' || outcome === 'ai_handled' || isCrisisOutcome(outcome)

/**
 * A fetch that reports failure gives null, just like a call without audio. A fetched recording has
 * no known length yet, hence the null duration.
 */
async function findRecording({ id, line_id }: Pick<CallHistoryRow, 'id' | 'line_id'>): Promise<CallRecording | null> {
  const stored = await window.kivo.voicemails.getByCallId(id)
  if (stored) return { id: stored.id, durationS: stored.duration_s }
  const fetched = await window.kivo.calls.fetchRecording(line_id, id)
  return fetched.ok ? { id: fetched.voicemailId, durationS: null } : null
}

/** For whoever offers to play a call from another page. A recording may never come. */
export function useIsRecorded(call: Pick<CallHistoryRow, 'id' | 'line_id'> | null): boolean {
  const { data } = useLoad({
    key: ['calls', 'recording', call?.id],
    load: async () => call && findRecording(call),
    live: { signals: ['calls'], pollMs: false },
    enabled: call !== null,
  })
  return !!data
}

/** The call's voicemail or recording. A recording can arrive some time after its call. */
export function useCallRecording({ call, voicemail }: CallItem): CallRecording | null {
  const { data } = useLoad({
    key: ['calls', 'recording', call.id],
    load: () => findRecording(call),
    live: { signals: ['calls'], pollMs: false },
    enabled: !voicemail && !call.recording_deleted && mayHaveAudio(call),
  })
  // Deletion outranks both the item's own voicemail and a result loaded earlier.
  return call.recording_deleted ? null : (voicemail ?? data ?? null)
}
