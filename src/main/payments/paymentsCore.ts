import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { ConsentScript, PaymentsCapability, PaymentsFailure, PaymentsResult } from '#shared/payments.ts'
import { errorCodeIn, isRecordObject, oneOf, recordOf } from '#shared/read.ts'

import { capabilityOf, consentScriptOf, timeTextOrNull } from './paymentsRecords.ts'

const ASK_REFUSALS = [
  'OPTED_OUT',
  'CONSENT_RECORDED',
  'ASKED_RECENTLY',
  'CHANNEL_PREF',
  'LINE_CANT_TEXT',
  'RATE_LIMITED',
] as const

export interface PaymentsCoreDeps {
  request: ApiRequest
  info: LogEvent
}

function codeOf(status: number): string {
  if (status === 0) return 'OFFLINE'
  if (status === 429) return 'RATE_LIMITED'
  return [401, 403, 404].includes(status) ? 'NOT_ALLOWED' : 'FAILED'
}

export function createPaymentsCore({ request, info }: PaymentsCoreDeps) {
  function refuse(op: string, { status }: ServiceAnswer, code = codeOf(status), meta = {}): PaymentsFailure {
    info(status === 0 ? 'payments_call_failed' : 'payments_call_refused', { op, status, code, ...meta })
    return { error: { code } }
  }

  async function capability(): Promise<PaymentsResult<{ payments: PaymentsCapability }>> {
    const answer = await request('/capabilities')
    const data = dataOf(answer)
    return isRecordObject(data) ? { ok: true, payments: capabilityOf(data.payments) } : refuse('capability', answer)
  }

  async function consentScript(): Promise<PaymentsResult<{ script: ConsentScript }>> {
    const answer = await request('/contacts/texting-consent/script')
    const script = consentScriptOf(dataOf(answer))
    return script ? { ok: true, script } : refuse('consent_script', answer)
  }

  /** Has the service text its consent question to the client. "UNKNOWN" means that the text may have gone out. */
  async function askTextingConsent(
    line_id: string,
    phone: string,
  ): Promise<PaymentsResult<{ expires_at: string | null }>> {
    const call = { method: 'POST', body: { line_id, phone }, refusals: ASK_REFUSALS } as const
    const answer = await request('/contacts/texting-consent/ask', call)
    if (answer.outcome === 'done') {
      info('texting_consent_asked', { line_id })
      return { ok: true, expires_at: timeTextOrNull(recordOf(answer.data).expires_at) }
    }
    const code = answer.outcome === 'unknown' ? 'UNKNOWN' : oneOf(ASK_REFUSALS, errorCodeIn(answer.data))
    return refuse('ask_texting_consent', answer, code ?? codeOf(answer.status), { line_id })
  }

  return { capability, consentScript, askTextingConsent }
}
