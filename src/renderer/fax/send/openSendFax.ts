import { createStore } from '#renderer/data/kept/createStore.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { displayName, type PersonRecord } from '#shared/clients/contacts.ts'
import type { FaxLabel, FaxRecord } from '#shared/practice/fax.ts'
import { textOrNull } from '#shared/values/read.ts'

export const OPEN_SEND_FAX_EVENT = 'kivo:open-send-fax'

export interface StartDoc {
  pdf: Blob
  name: string
  /** Shown under a document of one page. */
  sub?: string | null
  /** Leaves out the cover page of an earlier send. */
  dropFirstPage?: boolean
}

export interface FaxClient {
  personId: string
  name: string
  firstName: string | null
  /** Their forms, offered under "Add pages". */
  submissionIds?: string[]
}

/** What the send dialog opens with. */
export interface FaxStart {
  to?: string | null
  /** Takes precedence over `to`. */
  faxContactId?: string | null
  /** The name offered for saving a new office. */
  toName?: string | null
  faxNumberId?: string | null
  /** Without it, a cover page goes with the first fax to a number. */
  coverOn?: boolean
  cover?: { subject?: string; note?: string }
  docs?: StartDoc[]
  client?: FaxClient | undefined
  mode?: 'resend' | 'change'
  /** The failed fax that is sent again. */
  failed?: Pick<FaxRecord, 'id' | 'number' | 'createdAt'> | null
  label?: FaxLabel | null
  labelText?: string | null
}

const pending = createStore<FaxStart | null>(null)

export function takeFaxStart(): FaxStart | null {
  const start = pending.get()
  pending.reset()
  return start
}

export function openSendFax(start: FaxStart = {}): void {
  pending.set(start)
  tellPages(OPEN_SEND_FAX_EVENT, null)
}

export function faxClientOf(person: PersonRecord): FaxClient {
  const submissionId = textOrNull(person.source?.submission_id)
  return {
    personId: person.person_id,
    name: displayName(person),
    firstName: person.first_name.trim() || null,
    submissionIds: submissionId ? [submissionId] : [],
  }
}
