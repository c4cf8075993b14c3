/*
 * Tells, for a contact, which payment requests they could still pay. It asks for the waiting
 * requests of each id the person has, joins the answers and words them as one line with count and
 * total, or returns nothing when there are none.
 */
import type { NeedsByKind } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { idsOf } from '#shared/clients/contacts.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import type { PaymentRequestRow } from '#shared/practice/payments.ts'
import { plural } from '#shared/values/words.ts'

async function openRequests(personId: string): Promise<PaymentRequestRow[]> {
  const answer = await window.kivo.payments.list({ tab: 'waiting', personId })
  if ('ok' in answer) return answer.rows
  // Whoever may not see payments isn't told of them.
  if (['PAYMENTS_OFF', 'NOT_ALLOWED'].includes(answer.error.code)) return []
  // Other refusals are thrown, so that an unread list doesn't pass for an empty one.
  throw new Error(answer.error.code)
}

export const paymentNeeds: NeedsByKind = {
  async contact({ person }) {
    if (!kivoConfig.practiceScope) return []
    const open = (await Promise.all(idsOf(person).map(openRequests))).flat()
    if (open.length === 0) return []
    // A request without an amount counts in the number but adds zero to the total.
    const total = moneyWords(open.reduce((sum, { amount_cents }) => sum + (amount_cents ?? 0), 0))
    return [
      { text: `They can still pay ${plural(open.length, 'open payment request')} for ${total}.`, path: '/payments' },
    ]
  },
}
