// What the clinical screenings share.
import type { FormElement } from '#shared/formspec/formSpec.ts'

import { divider, paragraph } from './content.ts'
import {
  choices,
  dateField,
  nameField,
  OPTIONAL,
  radioField,
  REQUIRED,
  signatureField,
  textField,
  timeField,
} from './fields.ts'

export const FOR_CLINICIAN = 'For your clinician'

/**
 * The keys become the option values. None is a whole number, so the options are listed in the
 * order written here.
 */
const administrations = choices({
  initial: 'Initial screening',
  monitoring: 'Routine monitoring',
  followup: 'Follow-up to an earlier score',
  discharge: 'Discharge',
})

/** For the clinician's part: clients don't know it. */
export const administrationKind = radioField('administration', 'Kind of administration', administrations)

/**
 * This is one array built when the module loads, not a function. Forms that spread it share the
 * same element objects, so copy an element before changing it for one form. The date of birth is
 * optional because `dateField` is by default, while the name is required by the default of
 * `nameField`.
 */
export const aboutScreening: FormElement[] = [
  nameField('client_name', 'Client’s name'),
  dateField('birth_date', 'Date of birth'),
  dateField('screened_on', 'Date of the screening', REQUIRED),
]

/**
 * The values are words, unlike the 0 to 3 of `symptomScaleOptions`, so an answer here carries no
 * number that could be added to a score.
 */
const difficulties = choices({
  not_difficult: 'Not difficult at all',
  somewhat: 'Somewhat difficult',
  very: 'Very difficult',
  extremely: 'Extremely difficult',
})

/** The closing question of the PHQ-9 and the GAD-7, as published. */
export const difficultyQuestion = radioField(
  'difficulty',
  'If you checked off any problems, how difficult have these problems made it for you to do your work, take care of things at home, or get along with other people?',
  difficulties,
  REQUIRED,
)

/**
 * The statement stands directly above the signature it applies to. Both field ids are fixed, so
 * using this twice in one form would give two fields the same id.
 */
export const clientSigns = (statement: string): FormElement[] => [
  divider(),
  paragraph(statement),
  signatureField('client_signature', 'Client’s signature'),
  dateField('client_signed_on', 'Date of the client’s signature', REQUIRED),
]

/** Optional in forms that a client sends, since the client can't know the answers. */
export const clinicianAttests = (
  statement: string,
  { required = OPTIONAL, time = false }: { required?: boolean; time?: boolean } = {},
): FormElement[] => [
  paragraph(statement),
  divider(),
  textField('clinician_name', 'Clinician’s name and credentials', required),
  textField('clinician_license', 'License type and number', required),
  dateField('clinician_signed_on', 'Date of the clinician’s signature', required),
  ...(time ? [timeField('clinician_signed_at', 'Time of the clinician’s signature', required)] : []),
  textField('supervisor', 'Supervising clinician (if any)'),
  dateField('supervisor_signed_on', 'Supervisor’s date'),
]
