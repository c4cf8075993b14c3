export interface MailingAddress {
  line1: string
  line2: string
  city: string
  state: string
  postal_code: string
}

/** The postal address that the practice's newsletters show. */
export interface MailingAddressInfo {
  /** Null while the practice has none of its own. */
  address:
    | (MailingAddress & {
        kind: 'street' | 'po_box' | 'pmb' | null
        usable: boolean
      })
    | null
  /** The line in the footer; it may come from the business address instead. */
  footer: { text: string; source: 'mailing' | 'business' } | null
  canEdit: boolean
}
