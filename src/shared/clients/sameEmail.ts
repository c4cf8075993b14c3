import type { ContactFields } from './contacts.ts'

/** Whether both are the same address, whichever way somebody wrote it. None is like no other. */
export const sameEmail = (one: string | null | undefined, other: string | null | undefined): boolean =>
  !!one && !!other && one.trim().toLowerCase() === other.trim().toLowerCase()

/** Whether the client had that address at that moment. */
export const hadEmail = (
  { emails, former_emails = [] }: Pick<ContactFields, 'emails' | 'former_emails'>,
  address: string | null | undefined,
  at: number,
): boolean =>
  emails.some((email) => sameEmail(email, address)) ||
  former_emails.some(({ email, until }) => Date.parse(until) > at && sameEmail(email, address))
