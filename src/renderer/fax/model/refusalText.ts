/*
 * Turns the code of a refused fax action into a sentence for the user. The code is looked up in
 * one fixed table, whose wording wins over the message that came with the code. That message is
 * used only for codes missing from the table and, in one case, to tell apart two refusals with the
 * same code.
 */
import { FAILURE_COPY } from '#renderer/data/reading/failure.ts'

import { FAX_COPY } from './faxCopy.ts'

/**
 * A Map finds only the codes listed here; a plain object would also answer to inherited names such
 * as constructor.
 */
const REFUSALS = new Map(
  Object.entries({
    FAX_TOO_MANY_IN_FLIGHT: 'Two faxes are already sending. Send this one when one of them finishes.',
    FAX_DAILY_LIMIT_REACHED: 'Your practice has sent the most faxes allowed today. Try again tomorrow.',
    INVALID_PDF: 'That file isn’t a PDF Kivo can fax. Save it as a PDF again, then choose it.',
    PDF_TOO_LARGE: 'The PDF is too large to fax. Faxes can be up to 10 MB.',
    TOO_MANY_PAGES: 'Faxes can have up to 50 pages. Split the document and send it in parts.',
    INVALID_FAX_NUMBER: 'Enter a 10-digit US or Canadian fax number.',
    FAX_NUMBER_NOT_FOUND: 'That fax number isn’t on your practice anymore. Choose another one.',
    NO_PRACTICE_KEY: 'Finish setting up Kivo on this computer before sending faxes.',
    FAX_NOT_CONFIGURED: 'Fax isn’t set up on Kivo’s side yet. Try again later.',
    FAX_DISABLED: 'Fax isn’t on for your practice yet.',
    ADMIN_REQUIRED: 'Only the practice owner or an admin can do this.',
    FAX_STILL_SENDING: 'Wait until the fax has been sent or has failed, then delete it.',
    FAX_KEY_MISSING: FAX_COPY.keyMissing,
    FAX_FILE_UNREADABLE: FAX_COPY.unreadable,
    FAX_FILE_NOT_READY: 'This fax has no pages to show yet.',
    FAX_FILE_MISSING: 'This fax’s pages couldn’t be found.',
    FAX_RESEND_UNAVAILABLE: 'This fax can’t be sent again from here. Start a new fax instead.',
    FAX_SAVE_FAILED: 'The file couldn’t be saved there. Try another folder.',
    FAX_CONTACT_NUMBER_TAKEN: 'Another fax contact already has that number.',
    FAX_CONTACT_REV_CONFLICT: 'Someone changed this office just now. Close and open it again.',
    INVALID_AREA_CODE: 'Enter a 3-digit area code, like 512.',
    NUMBER_UNAVAILABLE: 'That number isn’t available anymore. Search again and pick another.',
    CONFIRMATION_REQUIRED: 'Type the fax number exactly as shown to confirm.',
    FAX_NUMBER_SENDING: 'A fax is still sending from this number. Release it once that fax has gone through or failed.',
    NETWORK: 'Kivo couldn’t reach the server. Check your connection and try again.',
    VAULT_LOCKED: 'Unlock Kivo to open faxes.',
    UNKNOWN: FAILURE_COPY.unknown,
  }),
)

export function refusalText(code: string, message: string | null = null): string {
  // This code also covers a fax addressed to its own number, and only the message tells the two
  // apart. The test depends on the word "itself", so a message worded differently gets the general
  // text about 10 digits.
  if (code === 'INVALID_FAX_NUMBER' && message?.includes('itself')) {
    return 'A fax number can’t fax itself. Check the number.'
  }
  // An empty message counts as none and gives the last sentence.
  return REFUSALS.get(code) ?? (message || 'That didn’t work. Try again.')
}
