/**
 * A postal address whose parts are all required strings, never null.
 */
export interface MailingAddress {
  line1: string
  line2: string
  city: string
  state: string
  postal_code: string
}
