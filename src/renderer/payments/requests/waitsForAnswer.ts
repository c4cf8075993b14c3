import { callBackNumber, concerns, remoteNumber } from '#shared/calls/callKind.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { isAdmin } from '#shared/team/roles.ts'
import { DAY_MS } from '#shared/time/day.ts'

/** About as long as Today lists a text that somebody has read. Most of the older ones needed no answer. */
const OPENED_MS = 7 * DAY_MS

/** Whether a client has called or written and nobody has answered: about the money, or in distress. What can't be read stops nothing. */
export async function waitsForAnswer(phones: readonly string[]): Promise<boolean> {
  const { auth, calls, conversations, lines, messages } = window.kivo
  const session = await auth.getSession().catch(() => null)
  const admin = !!session && isAdmin(session)
  // What colleagues have read on a line of their own stays unread here.
  const others = linesOfOthers(await lines.listKnown().catch(() => []), admin)
  const isMine = ({ line_id }: { line_id: string }) => !others.has(line_id)
  const answers = await Promise.allSettled([
    conversations
      .listAll()
      .then((all) => all.flatMap((one) => (one.unread_count > 0 && isMine(one) ? one.contact_phone : []))),
    messages
      .openedSince(Date.now() - OPENED_MS)
      .then((texts) => texts.flatMap((text) => (isMine(text) ? text.phone : []))),
    calls.listAll({ limit: 1, withWaiting: true }).then((all) =>
      all.flatMap((call) => {
        const waits = call.waits || call.callback?.waits
        return waits && concerns(call, others, admin) ? [remoteNumber(call), callBackNumber(call)] : []
      }),
    ),
  ])
  const waiting = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  return waiting.some((phone) => phones.some((one) => samePhone(one, phone)))
}
