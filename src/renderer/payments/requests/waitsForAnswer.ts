import { begunItems } from '#renderer/messages/stillOpen.ts'
import { callBackNumber, concerns, remoteNumber } from '#shared/calls/callKind.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { isAdmin } from '#shared/team/roles.ts'
import { DAY_MS } from '#shared/time/day.ts'

/** About as long as Today lists what somebody has read or heard. Most of the older ones needed no answer. */
const OPENED_MS = 7 * DAY_MS

/** Whether a client has called or written and nobody has answered: about the money, or in distress. What can't be read stops nothing. */
export async function waitsForAnswer(phones: readonly string[]): Promise<boolean> {
  const { auth, calls, conversations, lines, messages } = window.kivo
  const session = await auth.getSession().catch(() => null)
  const admin = !!session && isAdmin(session)
  // What colleagues have read on a line of their own stays unread here.
  const others = linesOfOthers(await lines.listKnown().catch(() => []), admin)
  const isTheirs = (phone: string) => phones.some((one) => samePhone(one, phone))
  const since = Date.now() - OPENED_MS

  async function hasUnread() {
    const all = await conversations.listAll()
    return all.some((one) => one.unread_count > 0 && !others.has(one.line_id) && isTheirs(one.contact_phone))
  }

  async function hasRead() {
    const texts = await messages.openedSince(since)
    return texts.some((text) => !others.has(text.line_id) && isTheirs(text.phone))
  }

  async function hasCalled() {
    const all = await calls.listAll({ limit: 1, withWaiting: true, withBegun: true })
    const theirs = all.filter(
      (call) => concerns(call, others, admin) && (isTheirs(remoteNumber(call)) || isTheirs(callBackNumber(call))),
    )
    if (theirs.some(({ waits, callback }) => waits || callback?.waits)) return true
    const begun = begunItems(theirs, since).map(({ id, lineId, phone, at, heardAt }) => ({
      id,
      lineId,
      phones: [phone],
      at,
      heardAt,
    }))
    return begun.length > 0 && Object.values(await messages.answered(begun)).includes(false)
  }

  const answers = await Promise.all([hasUnread(), hasRead(), hasCalled()].map((one) => one.catch(() => false)))
  return answers.includes(true)
}
