import type { MarkResult } from '#shared/calls/callHistory.ts'

interface DoneCall {
  lineId: string
  callId: string
  /** The one that the person saw. */
  voicemailId?: string | undefined
}

/** "Done" soon after a call counts for the call alone, as its caller may still be leaving a voicemail. */
export async function markCallDone({ lineId, callId, voicemailId }: DoneCall): Promise<MarkResult> {
  const { calls, voicemails } = window.kivo
  const result = await calls.markDone(lineId, callId)
  if (result.ok && voicemailId) await voicemails.markListened(voicemailId)
  return result
}
