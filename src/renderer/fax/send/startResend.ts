/*
 * Turns a sent fax back into a start record for the send dialog. The fax's PDF and its client are
 * fetched side by side, and the dialog opens once both are there, provided that the PDF could be
 * opened and the session is still the same.
 */
import { sameSession } from '#renderer/data/kept/resets.ts'
import { labelWords } from '#renderer/fax/model/faxWords.ts'
import { idsOf } from '#shared/clients/contacts.ts'
import type { FaxAnswer, FaxRecord } from '#shared/practice/fax.ts'

import { faxClientOf, openSendFax, type FaxClient } from './openSendFax.ts'

export interface ResendOptions {
  changeNumber?: boolean
  officeName?: string | undefined
  /** Looked up when it isn't given. */
  client?: FaxClient | undefined
}

async function clientOf({ contactId }: FaxRecord): Promise<FaxClient | undefined> {
  // A failed lookup gives an empty list, so the fax can still be sent again, just without a
  // client.
  const people = contactId ? await window.kivo.people.list().catch(() => []) : []
  const person = people.find((one) => contactId && idsOf(one).includes(contactId))
  return person && faxClientOf(person)
}

/** Opens the send dialog with a sent fax's pages, less its old cover page. */
export async function startResend(fax: FaxRecord, options: ResendOptions = {}): Promise<FaxAnswer> {
  const { changeNumber = false, officeName = null } = options
  const isCurrent = sameSession()
  const [opened, client] = await Promise.all([window.kivo.fax.open(fax.id), options.client ?? clientOf(fax)])
  if (!opened.ok || !isCurrent()) return opened
  // An unknown page count is taken as 2, so the cover page is dropped. With a count of 1 the page
  // stays, or nothing would be left to send.
  const dropFirstPage = fax.coverPage && (fax.pages ?? 2) > 1
  openSendFax({
    docs: [{ pdf: opened.pdf, name: labelWords(fax) ?? 'Pages you sent', dropFirstPage }],
    ...(!changeNumber && { to: fax.number, faxContactId: fax.faxContactId, toName: officeName }),
    faxNumberId: fax.faxNumberId,
    label: fax.label,
    labelText: fax.labelText,
    coverOn: changeNumber || fax.coverPage,
    client,
    mode: changeNumber ? 'change' : 'resend',
    failed: fax.status === 'failed' ? fax : null,
  })
  return { ok: true }
}
