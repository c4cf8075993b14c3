import { byStatus, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import { saysWhetherOk, UNKNOWN_ANSWER } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { calendarStartUrlPath, isCalendarConsentUrl } from './calendarConnect.ts'

export interface LineFeaturesDeps extends AskDeps {
  unsettled: Pick<typeof unsettled, 'send'>
}

/** One-off actions on a line: send a fax, connect a calendar, repair the number. */
export function createLineFeatures({ request, requireSession, unsettled }: LineFeaturesDeps) {
  const ask = createAsk({ request, requireSession })

  async function sendFax(lineId: string, to: string, mediaUrl: string, quality?: string) {
    await requireSession()
    const content = { to, media_url: mediaUrl, quality }
    const answer = await unsettled.send(
      { operation: '/fax/send', target: lineId, content, outlivesRestart: true },
      () => content,
      ({ body }) => request(linePath(lineId, '/fax/send'), { method: 'POST', body, usable: saysWhetherOk }),
      // A line's fax leaves no copy to look for, so one that may have gone out is not repeated.
      async () => UNKNOWN_ANSWER,
    )
    if (answer.outcome !== 'done')
      throw byStatus('fax_send_failed', answer.outcome === 'unknown' ? UNKNOWN_ANSWER : answer)
    const sent = recordOf(answer.data)
    return { ok: sent.ok === true, fax_id: textOrNull(sent.fax_id) }
  }

  /** Has the service set up the number’s voice, texts and caller ID again. */
  async function repairNumber(lineId: string): Promise<{ ok: boolean; message: string }> {
    const call = { method: 'POST' }
    const answer = recordOf(await ask(linePath(lineId, '/repair'), 'line_repair_failed', byStatus, call))
    return { ok: answer.ok !== false, message: textOrNull(answer.message) ?? 'Repair complete' }
  }

  /** The service ties the page to this person and line, so the browser never gets a link that carries a sign-in. */
  async function calendarConnectUrl(lineId: string, provider: string): Promise<string> {
    const path = calendarStartUrlPath(provider)
    const call = { method: 'POST', body: { line_id: lineId } }
    const { url } = recordOf(await ask(path, 'calendar_connect_failed', inWords, call))
    if (typeof url !== 'string' || !isCalendarConsentUrl(provider, url)) throw new Error('calendar_connect_failed')
    return url
  }

  return {
    sendFax,
    calendarConnectUrl,
    repairNumber,
    /** Forms and packets that can be sent to a caller. */
    listSendableLinks: async () =>
      listOf(recordIn(await ask('/forms/sendable-links', 'sendable_links_failed', byStatus))),
  }
}
