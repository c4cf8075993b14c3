// The legal paragraphs that belong to a template's id, and the notices that belong to its kind.
import { buildDefaultStates } from '#shared/formspec/formDefaults.ts'
import type { FormElement, FormKind } from '#shared/formspec/formSpec.ts'

/**
 * Each key becomes the id of a paragraph element, and the paragraphs appear in the order written
 * here. The `legal_` prefix matters: `withTermsFirst` recognizes the terms by it and moves them
 * above the questions. A key without it would stay among them.
 */
const intakeLegalParagraphs = {
  legal_intake_privacy:
    'You allow our practice to contact you with the details you give here. We use your answers to prepare your care and to schedule your visits, and our clinical and office staff may read them.',
  legal_intake_confidentiality:
    'What you share may become part of your clinical record. We keep it confidential, except where the law requires or allows us to share it: for example when someone is in serious danger, when abuse or neglect is suspected, or when a court orders it.',
}

const telehealthConsentParagraphs = {
  legal_telehealth_process:
    'Telehealth means that we meet by video or phone instead of in the same room. It doesn’t suit every condition. If it isn’t right for you, or you prefer to meet in person, tell us and we will arrange that or refer you to someone who can.',
  legal_telehealth_risks:
    'A connection can fail, and no technology is perfectly private. You agree to join from a place where nobody else can hear or see you, and we do the same.',
  legal_telehealth_emergency:
    'Telehealth is not for emergencies. In a crisis, call or text 988, the Suicide & Crisis Lifeline. In immediate danger, call 911 or go to the nearest emergency room.',
}

const informedConsentParagraphs = {
  legal_informed_scope:
    'In psychotherapy you talk with a trained clinician about what troubles you and work on changing it. Many people feel better and get along better with others. It can also stir up painful feelings or memories, and nobody can promise a result.',
  legal_informed_alternatives:
    'Therapy is your choice. There are alternatives, such as medication, support groups or no treatment at all. Ask us anything at any time. You may stop whenever you like.',
  legal_informed_confidentiality:
    'What you tell us stays confidential, with exceptions that the law makes: danger to you or others, suspected abuse or neglect, and court orders. We are glad to go through them with you.',
}

/**
 * The text carries its own fallback, one year after signing, so it still names an end when the
 * date is left empty.
 */
const roiParagraphs = {
  legal_roi_scope:
    'By signing, you allow us to share the information described here with the person or organization named here, and nothing beyond that. It holds only for the information, the purpose and the time that you choose.',
  legal_roi_expiration:
    'This authorization ends on the date you give, or one year after you sign if you give none. You can revoke it earlier by writing to us. What was shared before then can’t be taken back.',
}

const policiesParagraphs = {
  legal_policy_cancellation:
    'If you cancel less than [number] hours before an appointment, or miss it, we may charge you a fee of $[amount]. Insurance doesn’t cover this fee.',
  legal_policy_payment:
    'Payment is due at the time of service. You are responsible for whatever your insurance doesn’t pay, including deductibles and copayments.',
}

const cardOnFileParagraphs = {
  legal_card_on_file:
    'You allow us to charge the payment method on file for what you owe under our payment policies. You can withdraw this permission at any time by writing to us; charges already made stay valid.',
}

/**
 * The keys have to equal the template ids exactly, since a template that isn't found here gets no
 * legal paragraphs and no error. The three intake forms share one set of texts, so an edit to it
 * changes all of them.
 */
const legalBlocksByTemplate = new Map<string, Record<string, string>>([
  ['intake-short', intakeLegalParagraphs],
  ['intake-full', intakeLegalParagraphs],
  ['intake-minor', intakeLegalParagraphs],
  ['telehealth-consent', telehealthConsentParagraphs],
  ['informed-consent', informedConsentParagraphs],
  ['roi-authorization', roiParagraphs],
  ['policies-acknowledgement', policiesParagraphs],
  ['card-on-file-consent', cardOnFileParagraphs],
])

/**
 * An id without an entry gives an empty list, so this can be called for any template. For example,
 * 'card-on-file-consent' gives a single paragraph with the id 'legal_card_on_file'. The elements
 * are made anew on each call, so changing one doesn't touch the texts above.
 */
export const buildLegalBlocks = (templateId: string): FormElement[] =>
  Object.entries(legalBlocksByTemplate.get(templateId) ?? {}).map(([id, text]) => ({ id, type: 'paragraph', text }))

/**
 * A single object shared by the forms that get it, so it must not be changed in place.
 */
const PRIVACY_NOTICE: FormElement = {
  id: 'disclaimer_privacy_notice',
  type: 'callout',
  variant: 'info',
  text: 'This form may hold personal health information. Please fill it in where nobody can look over your shoulder.',
}

/**
 * The notices come from the default state of the form's kind, so their wording is kept there and
 * not here.
 */
export function buildDisclaimerElements(kind: FormKind): FormElement[] {
  // The prefix marks the elements as notices and keeps their ids apart from those of the
  // questions.
  const notices = buildDefaultStates(kind).default.disclaimers.map(({ id, variant, text }): FormElement => ({
    id: `disclaimer_${id}`,
    type: 'callout',
    variant,
    text,
  }))
  // The privacy notice goes in second place: notices a and b become a, privacy, b. If the kind has
  // no notices, it is the only one, because the position is cut back to the list's length. Contact
  // forms go without it.
  return kind === 'contact' ? notices : notices.toSpliced(1, 0, PRIVACY_NOTICE)
}
