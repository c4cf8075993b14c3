/*
 * Holds both directions of the mailing address: a lenient reader for what the service returns and
 * a strict schema for what the screen sends. Both use the same length limits, but the reader cuts
 * where the schema refuses.
 */
import { z } from 'zod'

import type { MailingAddressInfo } from '#shared/practice/mailingAddress.ts'
import { isRecordObject, oneOf, recordOf, textOf } from '#shared/values/read.ts'

const FOOTER_LENGTH = 400
const LENGTHS = { line1: 100, line2: 100, city: 60, state: 2, postal_code: 10 } as const

/**
 * Accepts any body. Without an address object the address is null, and the footer needs both a
 * known source and a string text or it is null too. Only a literal true lets the user edit.
 */
export function mailingAddressInfoOf(body: unknown): MailingAddressInfo {
  const { mailing_address: given, email_footer_address: footer, can_edit } = recordOf(body)
  const text = (name: keyof typeof LENGTHS) => textOf(recordOf(given)[name]).slice(0, LENGTHS[name])
  const source = oneOf(['mailing', 'business'], recordOf(footer).source)
  const footerText = recordOf(footer).text
  return {
    address: isRecordObject(given)
      ? {
          line1: text('line1'),
          line2: text('line2'),
          city: text('city'),
          state: text('state'),
          postal_code: text('postal_code'),
          kind: oneOf(['street', 'po_box', 'pmb'], given.kind),
          usable: given.usable === true,
        }
      : null,
    footer: source && typeof footerText === 'string' ? { text: footerText.slice(0, FOOTER_LENGTH), source } : null,
    canEdit: can_edit === true,
  }
}

/**
 * Unknown keys are refused. Lengths count outer spaces, as trimming comes later in save. '
 * 78704-1234 ' passes the postal code pattern, 787041234 doesn't.
 */
export const mailingAddressInputSchema = z.strictObject({
  line1: z.string().max(LENGTHS.line1).regex(/\S/),
  line2: z.string().max(LENGTHS.line2),
  city: z.string().max(LENGTHS.city).regex(/\S/),
  state: z.string().regex(/^\s*[A-Za-z]{2}\s*$/),
  postal_code: z.string().regex(/^\s*\d{5}(-\d{4})?\s*$/),
})
