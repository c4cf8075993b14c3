import { CONTACT_STATUSES, type ContactPayload, type ContactStatus } from '#shared/clients/contacts.ts'

/** The status that each kind of event leads to. */
const TARGET = {
  missed_call: 'new',
  voicemail: 'new',
  webchat: 'new',
  submission: 'new',
  call_connected: 'contacted',
  text_sent: 'contacted',
  secure_chat_started: 'contacted',
  booked: 'scheduled',
  booking_cancelled: 'contacted',
} as const satisfies Record<string, ContactStatus>

/** Something that happened with a number or an address. */
export interface ContactEvent {
  kind: keyof typeof TARGET
  /** ISO-8601. */
  at: string
}

const rank = (status: ContactStatus) => CONTACT_STATUSES.indexOf(status)

/** Inbound events create a contact. Outbound ones don't: the recipient may not be a client. */
export const createsContact = ({ kind }: ContactEvent): boolean => TARGET[kind] === 'new'

/** Nobody has changed the status of the contact yet, and nothing that happened has. */
export const isUntouched = ({ status, status_source }: Pick<ContactPayload, 'status' | 'status_source'>): boolean =>
  status === 'new' && status_source === 'event'

/** Null when the contact stays where it is. Events may come late and more than once. */
export function nextStatus(
  contact: Pick<ContactPayload, 'status' | 'status_changed_at' | 'status_source'>,
  { kind, at }: ContactEvent,
): ContactStatus | null {
  const { status, status_changed_at: since } = contact
  // Clients who book online are often saved only after that.
  const countsAnyway = kind === 'booked' && isUntouched(contact)
  if (!countsAnyway && since && at && Date.parse(at) <= Date.parse(since)) return null
  if (kind === 'booking_cancelled') return status === 'scheduled' ? 'contacted' : null
  // Only a person opens a closed contact again.
  if (status === 'closed') return null
  return rank(TARGET[kind]) > rank(status) ? TARGET[kind] : null
}
