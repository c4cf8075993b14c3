import { neverFaxed } from '#renderer/fax/model/faxRules.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { faxE164, formatPhone, formatPhoneTyping, readDialled } from '#shared/clients/phone.ts'
import {
  MAX_FAX_PAGES,
  type FaxContact,
  type FaxContactKind,
  type FaxNumber,
  type FaxRecord,
  type FaxToSend,
} from '#shared/practice/fax.ts'

import type { FaxStart } from './openSendFax.ts'

/** What the person has entered, apart from the pages. */
export interface FaxDraft {
  toText: string
  /** Picked from the suggestions, or named by the start record. */
  officeId: string | null
  /** Whether a number that belongs to an office shows as that office. Off once the person types. */
  matchOffice: boolean
  saveOffice: boolean
  officeName: string
  officeKind: FaxContactKind
  fromId: string | null
  /** Null until the person decides. */
  coverOn: boolean | null
  /** The default, and the number that it was taken for. */
  coverDefault: { to: string | null; on: boolean } | null
  subject: string
  note: string
}

export interface SendContext {
  numbers: readonly FaxNumber[]
  faxContacts: readonly FaxContact[]
  contactsOn: boolean
  faxes: readonly FaxRecord[]
}

export const draftOf = (start: FaxStart): FaxDraft => ({
  toText: formatPhone(faxE164(start.to)) || (start.to ?? ''),
  officeId: start.faxContactId ?? null,
  matchOffice: !start.faxContactId,
  saveOffice: true,
  officeName: start.toName ?? '',
  officeKind: 'provider',
  fromId: start.faxNumberId ?? null,
  coverOn: start.coverOn ?? null,
  coverDefault: null,
  subject: start.cover?.subject ?? '',
  note: start.cover?.note ?? '',
})

/** Formats only what can become a US number: ten digits cut from a longer or foreign one would be a stranger's. */
export function typedRecipient(text: string): string {
  if (!/^[\d\s()+.-]*$/.test(text) || /^\s*(\+(?!\s*1)|0)/.test(text)) return text
  return ['us', 'short', 'emergency'].includes(readDialled(text).kind) ? formatPhoneTyping(text) : text
}

export type ResolvedDraft = ReturnType<typeof resolveDraft>

/** Who the fax goes to, from which number, and whether it has a cover page. */
export function resolveDraft(draft: FaxDraft, { numbers, faxContacts, contactsOn, faxes }: SendContext) {
  const picked = faxContacts.find(({ id }) => id === draft.officeId)
  const to = picked?.faxNumber ?? faxE164(draft.toText)
  const known = faxContacts.find(({ faxNumber }) => faxNumber === to)
  const isNew = to !== null && !known
  const newName = (isNew && contactsOn && draft.saveOffice && draft.officeName.trim()) || null
  const firstFax = neverFaxed(to, faxes)
  // A colleague's fax to the same number must not take away a page that this one was written with.
  const coverDefault = draft.coverDefault?.to === to ? draft.coverDefault : { to, on: firstFax }
  return {
    office: picked ?? (draft.matchOffice ? known : undefined),
    to,
    toName: known?.name ?? newName,
    isNew,
    newName,
    firstFax,
    from: numbers.find(({ id }) => id === draft.fromId) ?? numbers[0],
    coverDefault,
    cover: draft.coverOn ?? coverDefault.on,
  }
}

export function faxSendBlocker({ from, to }: ResolvedDraft, pages: number): string | null {
  if (!from) return 'Your practice needs a fax number to send from. Get one in Lines.'
  if (pages === 0) return 'Choose the PDF to fax.'
  if (!to) return refusalText('INVALID_FAX_NUMBER')
  return pages > MAX_FAX_PAGES ? refusalText('TOO_MANY_PAGES') : null
}

export function sendInputOf(draft: FaxDraft, resolved: ResolvedDraft, start: FaxStart): Omit<FaxToSend, 'pdf'> | null {
  const { from, to, toName, newName } = resolved
  if (!from || !to) return null
  // The service leaves out a cover page whose three texts are empty, so the number stands in for a missing name.
  const cover = {
    toName: toName ?? formatPhone(to),
    subject: draft.subject.trim() || null,
    note: draft.note.trim() || null,
  }
  // To somebody else, it is another fax, and the failed one still waits for its own office.
  const isSameOffice =
    start.mode === 'change' || to === start.failed?.number || (draft.officeId && draft.officeId === start.faxContactId)
  return {
    faxNumberId: from.id,
    to,
    cover: resolved.cover ? cover : null,
    toName,
    saveContact: newName ? { name: newName, kind: draft.officeKind } : null,
    contactId: start.client?.personId ?? null,
    label: start.label ?? null,
    labelText: start.label === 'other' ? (start.labelText ?? null) : null,
    failedId: (isSameOffice && start.failed?.id) || null,
  }
}
