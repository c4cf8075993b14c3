import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import { hasAnswered } from '#main/core/signedInRequest.ts'
import type { CrisisCallback } from '#shared/ipcChannels/callHistory.ts'
import { idOf, recordOf, textOr } from '#shared/values/read.ts'

/** What the service does to a line's calls on request. */
export function createServerCalls({ request, requireSession }: AskDeps) {
  /** A refusal is no error: the page reads the body. */
  async function controlCall(lineId: string, action: 'hold' | 'unhold') {
    await requireSession()
    const answer = await request(linePath(lineId, `/calls/${action}`), { method: 'POST' })
    if (!hasAnswered(answer)) throw asApiError(`call_${action}`, answer)
    return answer.data ?? { ok: false }
  }

  /** Asks the service to call a person in crisis back. */
  async function crisisCallback(lineId: string, callId: string, number: string): Promise<CrisisCallback> {
    await requireSession()
    const body = { call_id: callId, number }
    const answer = await request(linePath(lineId, '/crisis-callback'), { method: 'POST', body })
    const { ok, callback_id, status, mobile_last4 } = recordOf(answer.data)
    if (answer.outcome !== 'done' || ok !== true) throw asApiError('crisis_callback', answer)
    return {
      ok,
      callback_id: idOf(callback_id) ?? '',
      status: idOf(status) ?? '',
      mobile_last4: textOr(mobile_last4, null),
    }
  }

  return { controlCall, crisisCallback }
}
