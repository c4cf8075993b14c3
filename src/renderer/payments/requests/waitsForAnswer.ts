import { samePhone } from '#shared/clients/phone.ts'
import { WAITING_DAYS } from '#shared/messages/waiting.ts'
import { DAY_MS } from '#shared/time/day.ts'

/** Whether a client has called or written and nobody has answered: about the money, or in distress. What can't be read stops nothing. */
export async function waitsForAnswer(phones: readonly string[]): Promise<boolean> {
  const { calls, conversations, messages } = window.kivo
  const answers = await Promise.allSettled([
    conversations.listAll().then((all) => all.flatMap((one) => (one.unread_count > 0 ? one.contact_phone : []))),
    messages.openedSince(Date.now() - WAITING_DAYS * DAY_MS).then((texts) => texts.map(({ phone }) => phone)),
    calls
      .listAll({ limit: 1, withWaiting: true })
      .then((all) => all.flatMap(({ waits, callback, phone }) => (waits || callback?.waits ? phone : []))),
  ])
  const waiting = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  return waiting.some((phone) => phones.some((one) => samePhone(one, phone)))
}
