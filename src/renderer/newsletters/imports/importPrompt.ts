/*
 * Builds the request that a practice gives to an AI to get an email design. Details that are
 * missing drop out of the first sentence or give way to general words, so null details still make
 * a complete request. The sentences are joined by spaces into one paragraph.
 */
import { oneLine } from '#shared/newsletters/designImports.ts'
import { SPECIALTY_LABELS, specialtyOf, type BusinessDetails } from '#shared/practice/businessDetails.ts'

/**
 * Goes into the request as it stands, brackets included, for the person to replace with their own
 * purpose.
 */
const IMPORT_PURPOSE_PLACEHOLDER = '[say what this email is for]'

type Details = Pick<BusinessDetails, 'display_name' | 'legal_name' | 'specialty' | 'city' | 'state'>

/**
 * A value with no known specialty and the 'custom' one both end as 'a practice', since neither
 * gives a label to name.
 */
function promptPracticeType(value: string | null | undefined): string {
  const specialty = specialtyOf(value)
  return specialty && specialty !== 'custom'
    ? `a ${SPECIALTY_LABELS[specialty].label.toLowerCase()} practice`
    : 'a practice'
}

/** What the practice asks an AI for. It names the practice and nothing about its clients. */
export function importPrompt(details: Partial<Details> | null): string {
  const name = oneLine(details?.display_name || details?.legal_name, 120) || 'our practice'
  // Austin and TX give 'Austin, TX', and TX alone gives 'TX'. With neither, place is empty and the
  // ' in …' part of the sentence goes too.
  const place = [oneLine(details?.city, 60), oneLine(details?.state, 30)].filter(Boolean).join(', ')
  return [
    `Design a marketing email for ${name}, ${promptPracticeType(details?.specialty)}${place && ` in ${place}`}.`,
    `Purpose: ${IMPORT_PURPOSE_PLACEHOLDER}.`,
    'Rules: a 600px-wide table layout with inline CSS only. No JavaScript, forms, iframes, video or web fonts (use Arial, Helvetica, sans-serif). Give every image alt text and use full https image addresses.',
    'Use these fields exactly where you need them: {{first_name}}, {{practice_name}}, {{booking_link}}.',
    'Mark every area the practice may change with data-kivo-edit="name", for example data-kivo-edit="headline" and data-kivo-edit="intro".',
    "Don't add a footer, an address or an unsubscribe link: put {{kivo_footer}} at the very bottom instead.",
    'Keep the file under 100 KB. Reply with the HTML only.',
  ].join(' ')
}
