import { listName } from '#renderer/data/clients/directory.ts'
import { addressText, type Need, type NeedSource, type Removable } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { contactPath } from '#renderer/frame/shell/navigation.ts'
import { tidyPayer } from '#shared/clients/contactPayments.ts'
import { idsOf } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import type { PaymentRequestRow } from '#shared/practice/payments.ts'
import { plural } from '#shared/values/words.ts'

async function openRequests(personId: string): Promise<PaymentRequestRow[]> {
  const answer = await window.kivo.payments.list({ tab: 'waiting', personId })
  if ('ok' in answer) return answer.rows
  // Whoever may not see payments isn't told of them.
  if (['PAYMENTS_OFF', 'NOT_ALLOWED'].includes(answer.error.code)) return []
  throw new Error(answer.error.code)
}

/** A contact keeps a copy of its payer's number and address. Once nobody has them any more, requests would reach a stranger. */
async function payersAt({ id: address, person }: Extract<Removable, { kind: 'formerAddress' }>): Promise<Need[]> {
  const isIt = (one: string | undefined) => samePhone(one, address) || sameEmail(one, address)
  const contacts = await window.kivo.people.list()
  const others = contacts.filter(({ person_id }) => person_id !== person.person_id)
  if (others.some(({ phones, emails }) => [...phones, ...emails].some(isIt))) return []
  return contacts.flatMap((contact) => {
    const payer = tidyPayer(contact.usually_paid_by)
    if (!isIt(payer?.phone) && !isIt(payer?.email)) return []
    const text = `${listName(contact)}’s usual payer is still listed with ${addressText(address)}.`
    return { text, path: contactPath(contact.person_id) }
  })
}

export const paymentNeeds: NeedSource = async (thing) => {
  if (!kivoConfig.practiceScope) return []
  if (thing.kind !== 'contact' && thing.kind !== 'formerAddress' && thing.kind !== 'formerPayer') return []
  const all = (await Promise.all(idsOf(thing.person).map(openRequests))).flat()
  const wentThere = ({ recipient }: PaymentRequestRow) =>
    samePhone(recipient, thing.id) || sameEmail(recipient, thing.id)
  const open = thing.kind === 'contact' ? all : all.filter(wentThere)
  const payers = thing.kind === 'formerAddress' ? await payersAt(thing) : []
  if (open.length === 0) return payers
  const total = moneyWords(open.reduce((sum, { amount_cents }) => sum + (amount_cents ?? 0), 0))
  const requests = `${plural(open.length, 'open payment request')} for ${total}`
  const text =
    thing.kind === 'contact'
      ? `They can still pay ${requests}.`
      : `Reminders of ${requests} still go to ${addressText(thing.id)}.`
  return [{ text, path: '/payments' }, ...payers]
}
