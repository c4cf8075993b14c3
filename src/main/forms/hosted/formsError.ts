/*
 * Chooses the sentence a user sees when a request about forms fails. A known error code decides
 * first, then the status, and last the caller's own text.
 */
import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import { errorCodeIn, errorMessageIn } from '#shared/values/read.ts'

const FORMS_MESSAGES = new Map([
  ['FORBIDDEN', 'Only the practice owner or an admin can change forms.'],
  ['SLUG_CONFLICT', 'Another form already uses that link.'],
  ['CONFIG_ERROR', 'This form can’t go live yet.'],
  ['INVALID_RECIPIENT', 'Someone this form goes to has left the practice or has no Kivo on a computer or phone yet.'],
  ['BAA_SUSPENDED', 'Secure intake is off while your BAA is suspended.'],
  ['ORIGIN_NOT_ALLOWED', 'Add this website to the form first.'],
  ['ORIGIN_NOT_APPROVED', 'That website isn’t one of your approved websites.'],
  ['INVALID_ORIGIN', 'Use the website address, like https://www.example.com.'],
  ['EMBED_DISABLED', 'Website embedding is off for this form.'],
  ['DOMAIN_EXISTS', 'That website is already approved.'],
  ['VALIDATION_ERROR', 'Something in this form isn’t valid. Check the questions and try again.'],
])

export function formsError({ status, data }: ServiceAnswer, ownText: string): Error {
  const [code, message] = [errorCodeIn(data) ?? '', errorMessageIn(data)]
  // The service's own sentence is more exact than the general one in this case. The replacement
  // makes it end in one full stop, whether or not it had one.
  if (code === 'CONFIG_ERROR' && message?.startsWith('Nobody')) return new Error(message.replace(/\.?$/, '.'))
  // Used only when the code is unknown, so a 404 with a known code keeps that code's sentence.
  const byStatus = {
    404: 'This needs a newer Kivo server, or the form was deleted.',
    401: 'Sign in again to change forms.',
  }[status]
  return new Error(FORMS_MESSAGES.get(code) ?? byStatus ?? ownText)
}
