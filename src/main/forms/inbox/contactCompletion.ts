import { createBreather } from '#main/core/async/createBreather.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

import { openText, type InboxDeps, type InboxRun } from './inboxContext.ts'

/**
 * Some forms ask for no name or number. If such a form was sent to a client, the invitation says whose answers they are.
 * True if a submission was completed.
 */
export async function completeContacts(deps: InboxDeps, run: InboxRun): Promise<boolean> {
  const { fields, submissions, recipientsOf, now } = deps
  const { practiceId, check } = run
  const incomplete = submissions.withoutContact(practiceId)
  if (incomplete.length === 0) return false
  const recipients = await recipientsOf(incomplete)
  check()
  const seal = (text: string) => fields.encryptFieldFor(practiceId, 'submissions', text)
  const nothing = await seal('')
  const breathe = createBreather()
  const completed: Parameters<typeof submissions.completeContacts>[1] = []
  for (const { submission_id, received_at, contact_name_enc } of incomplete) {
    await breathe()
    const recipient = recipients.get(submission_id)
    // The service may not have noted yet which form was answered.
    if (!recipient && received_at > now() - MINUTE_MS) continue
    // One may fill out what was sent to the other.
    const isTheirs = recipient && mayBeSamePerson(await openText(deps, practiceId, contact_name_enc), recipient.name)
    const sealOf = async (text = '') => (isTheirs && text ? seal(text) : nothing)
    completed.push({
      submission_id,
      contact_name_enc: await sealOf(recipient?.name),
      contact_email_enc: await sealOf(recipient?.email),
      contact_phone_enc: await sealOf(recipient?.phone),
    })
  }
  check()
  submissions.completeContacts(practiceId, completed)
  return recipients.size > 0
}
