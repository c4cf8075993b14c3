/*
 * Holds the wording of the terms dialog. The fixed texts are constants, while legalWords builds
 * the title, text and agreement from the documents shown.
 */
import type { LegalDocument } from '#shared/account/legal.ts'

export const LEGAL_TITLES: Record<LegalDocument, string> = {
  terms: 'Terms of Service',
  privacy: 'Privacy Policy',
  baa: 'Business Associate Agreement',
}

export const LEGAL_COPY = {
  accept: 'Accept and continue',
  decline: 'Decline and sign out',
  notNow: 'Not now',
  acceptFailed: 'Couldn’t record your acceptance. Check your connection and try again.',
  openFailed: 'Couldn’t open the agreement. Check your connection and try again.',
}

/** The BAA concerns only owners and admins. */
export function legalWords(documents: readonly LegalDocument[]) {
  // Only the agreement on its own gets the practice wording. Beside the terms, the general wording
  // is used.
  const forPractice = documents.length === 1 && documents[0] === 'baa'
  const titles = documents.map((document) => LEGAL_TITLES[document])
  // Two titles become "Terms of Service and the Privacy Policy"; three get ", the " between them
  // throughout. An empty list leaves a gap in the sentence, but the dialog is closed then.
  const named = titles.join(titles.length === 2 ? ' and the ' : ', the ')
  return {
    title: forPractice ? 'The Business Associate Agreement has been updated' : "We've updated our terms",
    text: forPractice
      ? 'You are an administrator of this practice, so the practice needs you to accept the updated agreement before Kivo continues. Your team keeps working meanwhile.'
      : 'Please review and accept the updated documents to keep using Kivo.',
    agreement: `I have read and agree to the ${named}${forPractice ? ' on behalf of my practice' : ''}.`,
  }
}
