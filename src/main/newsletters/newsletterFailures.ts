// What people read when the service refuses. In each table a code comes before the status.
import { succeeded } from '#main/core/api/succeeded.ts'
import { refusalOf, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import { ALT_REQUIRED } from '#shared/newsletters/designImports.ts'
import type { NewsletterRefusal } from '#shared/newsletters/newsletters.ts'
import { errorCodeIn } from '#shared/values/read.ts'

/**
 * Keys are service error codes or HTTP statuses. JavaScript stores number keys as strings, so
 * looking up the number 403 finds the entry written as 403.
 */
type Matches = Readonly<Record<string | number, string>>

/** The request may have been carried out, and has no key by which the service would recognise it. */
export const UNCERTAIN = 'Kivo can’t tell whether that went through. Look at the list before you try again.'

const OFFLINE = 'You’re offline. Try again when you’re back online.'
const WRITERS = 'Only owners and admins can write newsletters.'
const GONE = 'This newsletter is gone.'
const NO_LONGER_EDITABLE = 'This newsletter can’t be edited now. It may have started sending.'

/**
 * Builds a lookup that tries the code, then the status, then the fallback. A 403 with a code the
 * table doesn't list still gets the 403 sentence. Object.hasOwn keeps a code such as "toString"
 * from matching something every object inherits.
 */
const sentences =
  (matches: Matches, otherwise: string) =>
  (status: number, code: string | null): string =>
    (code !== null && Object.hasOwn(matches, code) ? matches[code] : matches[status]) ?? otherwise

/**
 * Entry 0 is reached both when a request wasn't sent and when its answer was lost. In the second
 * case refused() in newslettersCore puts UNCERTAIN in place of this sentence.
 */
export const cancelErrorFrom = sentences(
  {
    NEWSLETTER_CHANGED: 'Someone else changed this newsletter. The list is up to date now.',
    NEWSLETTER_STATE: 'This newsletter can’t be canceled now. It may have started sending.',
    403: 'Only owners and admins can cancel a newsletter.',
    404: GONE,
    0: OFFLINE,
  },
  'The newsletter wasn’t canceled. Try again.',
)

/**
 * Also used when the service refused nothing: replaceTemplate passes NEWSLETTER_INCOMPLETE with
 * status 200 just to get that sentence. Names turned down by badName never come here; they take
 * their sentence from templateNameProblem.
 */
export const templateErrorFrom = sentences(
  {
    DESIGN_CHANGED: 'Someone else changed this template. The list is up to date now.',
    NEWSLETTER_INCOMPLETE: 'Add the words first, then save it as a template.',
    IMPORTED_NOT_AVAILABLE: 'Imported designs can’t be saved as templates yet.',
    block_spec_invalid: 'This design can’t be saved. Check the highlighted blocks.',
    VALIDATION_ERROR: 'Check the name: up to 60 characters.',
    403: 'Only owners and admins can change templates.',
    404: 'This template is gone.',
    0: OFFLINE,
  },
  'That didn’t work. Try again.',
)

/**
 * The 404 sentence stays general, because a new newsletter can start from a design, a template or
 * an import and the status doesn't say which one is gone.
 */
export const draftErrorFrom = sentences(
  {
    POSTAL_ADDRESS_REQUIRED: 'Add a mailing address first. The law asks every newsletter to show one.',
    DESIGN_NOT_FOUND: 'That design isn’t available any more.',
    IMPORTED_NOT_AVAILABLE: 'Imported designs aren’t available yet.',
    LIST_NOT_FOUND: 'One of the chosen lists doesn’t exist. Choose the lists again.',
    403: WRITERS,
    404: 'That isn’t available any more.',
    0: OFFLINE,
  },
  'The newsletter wasn’t started. Try again.',
)

/**
 * Opening changes nothing, so get uses these sentences as they are and never swaps in UNCERTAIN.
 */
export const openErrorFrom = sentences(
  { 403: WRITERS, 404: GONE, 0: 'You’re offline. Open it again when you’re back online.' },
  'The newsletter didn’t open. Try again.',
)

/**
 * Several sentences promise that the changes are kept on this computer. The save method in
 * newslettersCore only sends them, so that promise rests on its caller.
 */
export const saveErrorFrom = sentences(
  {
    NEWSLETTER_CHANGED:
      'Someone else changed this newsletter. Your words are kept on this computer; reopen it to see theirs.',
    NEWSLETTER_STATE: NO_LONGER_EDITABLE,
    block_spec_invalid:
      'This can’t be saved. Check the highlighted blocks. Newsletters can’t have their own unsubscribe or footer text.',
    403: WRITERS,
    404: GONE,
    0: 'You’re offline. Your changes are kept on this computer.',
  },
  'Couldn’t save. Your changes are kept on this computer.',
)

/**
 * Unlike saveErrorFrom, these sentences promise no local copy and ask people to stay on the
 * screen. The 5,000 is plain text, not derived from IMPORTED_VALUE_MAX, so the two have to be
 * changed together.
 */
export const importedSaveErrorFrom = sentences(
  {
    VALUE_TOO_LONG: 'One of the areas is too long. Keep each one under 5,000 characters.',
    INVALID_VALUE: 'Remove the hidden characters and try again.',
    UNKNOWN_FIELD: 'This design changed. Reopen the newsletter to see it.',
    DESIGN_NOT_FOUND: 'This design changed. Reopen the newsletter to see it.',
    IMPORTED_NOT_AVAILABLE: 'Imported designs aren’t available yet.',
    NEWSLETTER_CHANGED: 'Someone else changed this newsletter. Reopen it to see their words.',
    NEWSLETTER_STATE: NO_LONGER_EDITABLE,
    400: 'This can’t be saved. Check your words.',
    403: WRITERS,
    404: GONE,
    0: 'You’re offline. Stay on this screen; try again when you’re back.',
  },
  'Couldn’t save. Try again before you leave.',
)

/**
 * ALT_REQUIRED is written in shorthand: the constant's name is the code to match and its value is
 * the sentence. Renaming the constant would silently end the match.
 */
export const replaceImageErrorFrom = sentences(
  {
    IMAGE_NOT_AVAILABLE: 'That image isn’t in your image library any more. Choose another one.',
    ALT_REQUIRED,
    ALT_TOO_LONG: 'Keep the description to 150 characters.',
    INVALID_ALT: 'Leave out < and > and hidden characters in the description.',
    EMAIL_IMAGE_HOST_OFF: 'Images aren’t available yet.',
    DESIGN_CHANGED: 'Someone else changed this design. Reopen it to see their changes.',
    DESIGN_IN_USE:
      'A newsletter with this design is scheduled or sending. Unschedule it first, then replace the image.',
    UNKNOWN_FIELD: 'This design changed. Reopen the newsletter to see it.',
    403: 'Only owners and admins can change images.',
    404: 'This design is gone.',
    0: 'You’re offline. Try again when you’re back.',
  },
  'The image didn’t change. Try again.',
)

/** Of a write whose answer was lost or unreadable, nobody knows whether it was carried out. */
export function refusedWrite(
  answer: ServiceAnswer,
  errorFrom: (status: number, code: string | null) => string,
): NewsletterRefusal & { status: number } {
  // Two codes are in play. The one from refusalOf goes to the caller and can be NOT_SENT or
  // UNKNOWN; the one found in the answer's body picks the sentence.
  const { code } = refusalOf(answer)
  // A successful answer only gets here when its body couldn't be used. Its own status would call
  // the failure a success, so it becomes 500: a save answered with {} gives status 500, code
  // UNKNOWN and the fallback sentence.
  const status = succeeded(answer) ? 500 : answer.status
  return { ok: false, code, error: errorFrom(status, errorCodeIn(answer.data)), status }
}
