/*
 * Finds the live sends that went to a client, and tells for each whether its deadline is the one
 * that forms for this visit would get by default.
 */
import { fetchDirectory } from '#renderer/data/clients/useDirectory.ts'
import type { SendForms } from '#renderer/data/clients/useSendForms.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { isLive } from '#renderer/forms/sent/sentWords.ts'
import { dueAt } from '#shared/forms/formsSending.ts'

import { defaultDueDate } from './invitation.ts'
import { readAddresses, sendsNamed, theirSends } from './useTheirSend.ts'

export const formsToFillOut: SendForms['toFillOut'] = async (client, visitAt) => {
  const named = sendsNamed(client.name, (await window.kivo.formsSent.list()).filter(isLive))
  if (named.length === 0) return []
  const [addresses, { entries }, zone] = await Promise.all([readAddresses(named), fetchDirectory(), readPracticeZone()])
  // The match is to the millisecond, so a send due at another hour of the same day doesn't count
  // as due for the visit.
  const due = dueAt(defaultDueDate(Date.now(), zone, visitAt), zone, visitAt)
  return theirSends(client, named, addresses, entries).map(({ id, deadline_at }) => ({
    id,
    isDueForVisit: Date.parse(deadline_at) === due,
  }))
}
