/*
 * Holds the newsletter editor's wording, the fields a newsletter may use, its blank starting
 * content and the key for locally kept words. The components take their text from here.
 */
import type { BlockField, EmailBlockSpec } from '#shared/email/email.ts'

export const FOOTER_LABEL = 'Footer, added by Kivo'
/**
 * The reason LockedFooter gives; the imported editor passes its own sentence to FooterSection
 * instead.
 */
export const FOOTER_WHY = 'The law asks for it, so it can’t be changed or removed here.'
export const FOOTER_ADD_ADDRESS = 'Add a mailing address'
/**
 * Follows the FOOTER_ADD_ADDRESS button on the same line, so "one" refers to the address named
 * there.
 */
export const FOOTER_NO_ADDRESS = 'Newsletters can’t go out without one.'
export const FOOTER_LOADING = 'Loading the footer…'
/**
 * Shown in place of FOOTER_LOADING when the load failed and there is no footer to show.
 */
export const FOOTER_UNKNOWN = 'The footer didn’t load. It comes back with the preview.'

export const EXCLUSION_CONFIRM_TITLE = 'Remove the line about Medicare and Medicaid?'
export const MEDICARE_MEDICAID_NOTE =
  'Federal rules don’t allow discounts and gifts that draw people whose care Medicare or Medicaid pays for. Without this line, the offer reads as if it were meant for them too.'
export const EXCLUSION_KEEP = 'Keep the line'
export const EXCLUSION_REMOVE = 'Remove it'
export const EXCLUSION_RAIL_NOTE =
  'This line keeps your offer within federal rules. Remove it only if the offer goes too.'
export const EXCLUSION_REASON = 'Keeps your offer within federal rules'

export const HOME_CARE_SWITCH = 'Use home care words'
/**
 * Title of the question in WordsSwitch, asked only when the words differ from the set being left.
 */
export const HOME_CARE_CONFIRM = 'Replace your words?'
export const NEWSLETTER_RAIL_NOTE =
  'Newsletters go to everyone on a list by regular email. Don’t write anything about a client, or about who gets care.'

/** A newsletter knows a first name and the practice, and nothing about anyone's visits. */
export const NEWSLETTER_FIELDS: readonly BlockField[] = [
  'first_name',
  'practice_name',
  'practice_phone',
  'practice_address',
]

/**
 * A function, so each call builds a new object and changing one newsletter can't alter another's
 * start. The greeting carries the fallback "there" for a missing first name: "Hi there,".
 */
export const blankNewsletterSpec = (): EmailBlockSpec => ({
  v: 1,
  style: { font: 'sans', logo: true },
  blocks: [
    { type: 'heading', level: 1, text: [{ t: 'text', value: 'News from our practice' }] },
    {
      type: 'text',
      text: [
        { t: 'text', value: 'Hi ' },
        { t: 'field', name: 'first_name', fallback: 'there' },
        { t: 'text', value: ',' },
      ],
    },
  ],
})

/** The key of the words on this computer until the service has them. */
export const newsletterDraftKey = (id: string): string => `nl_${id}`.slice(0, 128)
