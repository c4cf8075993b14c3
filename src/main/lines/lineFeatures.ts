import { byStatus, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import { saysWhetherOk, UNKNOWN_ANSWER, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import type { ReadBack } from '#main/core/unsettledCore.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { listOf, recordOf, textOrNull, textsIn } from '#shared/values/read.ts'

import { calendarStartUrlPath, isCalendarConsentUrl } from './calendarConnect.ts'
import type { SentCopies } from './sentCopies.ts'

export interface LineFeaturesDeps extends AskDeps {
  unsettled: Pick<typeof unsettled, 'send'>
  sentCopies: SentCopies
}

/** One-off actions on a line: send a reminder or a fax, connect a calendar, repair the number. */
export function createLineFeatures({ request, requireSession, unsettled, sentCopies }: LineFeaturesDeps) {
  const ask = createAsk({ request, requireSession })

  async function sendOnce(
    lineId: string,
    path: string,
    tag: string,
    content: object,
    readBack: ReadBack<object>,
  ): Promise<Record<string, unknown>> {
    await requireSession()
    const answer = await unsettled.send(
      { operation: path, target: lineId, content, outlivesRestart: true },
      () => content,
      ({ body }) => request(linePath(lineId, path), { method: 'POST', body, usable: saysWhetherOk }),
      readBack,
    )
    if (answer.outcome !== 'done') throw byStatus(tag, answer.outcome === 'unknown' ? UNKNOWN_ANSWER : answer)
    return recordOf(answer.data)
  }

  async function sendReminder(lineId: string, to: string, template: string, variables?: unknown) {
    const sent = await sendOnce(
      lineId,
      '/sms/reminder',
      'reminder_send_failed',
      { to, template, variables },
      ({ at }) => findReminder(lineId, { to, template, variables }, at),
    )
    return { ok: sent.ok === true, body: textOrNull(sent.body) }
  }

  /** The service may word a reminder itself; its copy is then recognised by the values that were filled in. */
  async function findReminder(
    lineId: string,
    { to, template, variables }: { to: string; template: string; variables: unknown },
    since: number,
  ): Promise<ServiceAnswer | null> {
    const copies = (await sentCopies(lineId, since)).filter((copy) => samePhone(copy.to, to))
    if (copies.length === 0) return null
    const values = textsIn(Object.values(recordOf(variables)))
      .map((value) => value.trim())
      .filter(Boolean)
    const isReminder = (body: string) =>
      body.includes(template.trim()) || (values.length > 0 && values.every((value) => body.includes(value)))
    const reminder = copies.find(({ body }) => isReminder(body))
    return reminder ? { status: 200, outcome: 'done', data: { ok: true, body: reminder.body } } : UNKNOWN_ANSWER
  }

  async function sendFax(lineId: string, to: string, mediaUrl: string, quality?: string) {
    // A line's fax leaves no copy to look for, so one that may have gone out is not repeated.
    const sent = await sendOnce(
      lineId,
      '/fax/send',
      'fax_send_failed',
      { to, media_url: mediaUrl, quality },
      async () => UNKNOWN_ANSWER,
    )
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
    sendReminder,
    sendFax,
    calendarConnectUrl,
    repairNumber,
    /** Forms and packets that can be sent to a caller. */
    listSendableLinks: async () =>
      listOf(recordIn(await ask('/forms/sendable-links', 'sendable_links_failed', byStatus))),
  }
}
