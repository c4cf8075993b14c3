/*
 * Builds a depression questionnaire in two parts: the client answers and signs, then the clinician
 * scores and interprets. The shared screening pieces frame both parts, and the option lists below
 * serve the clinician's questions. Nothing here adds up the answers: the clinician types the total
 * and picks the severity band. The clinician's own questions carry no REQUIRED, because the client
 * is told to leave them empty.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { divider, heading, note, paragraph, subheading } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  radioField,
  REQUIRED,
  symptomScaleOptions,
  textareaField,
  textField,
} from '#main/formTemplates/kit/fields.ts'
import {
  aboutScreening,
  administrationKind,
  clientSigns,
  clinicianAttests,
  difficultyQuestion,
  FOR_CLINICIAN,
} from '#main/formTemplates/kit/screening.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * The bands join without gap or overlap over 0 to 27, the range of nine items scored 0 to 3.
 * Answers of 2, 2, 2 and six times 1 add up to 12, which is moderate; 9 is still mild and 10
 * already moderate.
 */
const severities = choices({
  none_minimal: 'None to minimal (0 to 4)',
  mild: 'Mild (5 to 9)',
  moderate: 'Moderate (10 to 14)',
  moderately_severe: 'Moderately severe (15 to 19)',
  severe: 'Severe (20 to 27)',
})

/**
 * The clinician copies the client's answer to question 9 here, with the score in front of the
 * words. The keys are integers, which JavaScript lists in ascending order wherever they are
 * written, so the scale can't be reordered by moving lines.
 */
const item9Answers = choices({
  0: '0 — Not at all',
  1: '1 — Several days',
  2: '2 — More than half the days',
  3: '3 — Nearly every day',
})

/**
 * Offered as a checkbox group, since several of these steps can be taken for one client. They
 * apply from a score of 1: a client with a total of 3 and a 1 on item 9 falls in the lowest
 * severity band and still needs follow-up.
 */
const item9Actions = choices({
  risk_assessment: 'Full suicide risk assessment',
  safety_plan: 'Safety plan reviewed or begun',
  crisis_resources: 'Crisis resources given to the client',
  emergency_contacted: 'Emergency services contacted',
})

/**
 * The clinician's own judgment of the risk, kept apart from the severity bands: a low total can go
 * with a high risk.
 */
const riskLevels = choices({ low: 'Low', moderate: 'Moderate', high: 'High', imminent: 'Imminent' })

/**
 * One provisional conclusion, chosen as a radio answer. It is separate from the score, which alone
 * makes no diagnosis.
 */
const criteria = choices({
  met: 'Criteria met; full diagnostic assessment done',
  not_met: 'Criteria not met',
  subthreshold: 'Subthreshold depression: clinically significant, but short of the full criteria',
  further: 'Further assessment needed',
})

/**
 * A checkbox group, because several of these can hold at once, such as grief together with
 * substance use.
 */
const differentials = choices({
  medical: 'A medical condition that causes depressive symptoms',
  substance: 'Substance use as a contributing factor',
  grief: 'Bereavement as the main cause',
  bipolar: 'Bipolar spectrum (the PHQ-9 doesn’t screen for it)',
  ptsd: 'Trauma as the main driver',
  psychotic: 'Psychotic features',
})

// The items are free to reproduce and keep their published wording: reworded, the scores would mean nothing.
export const phq9DepressionScreening = buildDocument({
  template_id: 'phq9-depression-screening',
  template_name: 'PHQ-9 Depression Screening',
  category: 'Clinical Screening (Structure)',
  best_for:
    'The validated PHQ-9, to screen for depression and measure its severity, with clinician scoring, an item 9 follow-up and tracking over time.',
  title: 'PHQ-9 Patient Health Questionnaire — Depression Screening',
  description:
    'The PHQ-9 is a validated screening tool. It doesn’t make a diagnosis. A qualified clinician interprets the results as part of a full clinical assessment.',
  submitLabel: 'Submit Screening',
  // oxfmt-ignore
  elements: [
    heading('About this screening'),
    ...aboutScreening,
    heading('Your answers'),
    paragraph(`Over the last 2 weeks, how often have you been bothered by any of the following problems?\n\n${CRISIS_HELP}`),
    radioField('phq9_1', '1. Little interest or pleasure in doing things', symptomScaleOptions, REQUIRED),
    radioField('phq9_2', '2. Feeling down, depressed, or hopeless', symptomScaleOptions, REQUIRED),
    radioField('phq9_3', '3. Trouble falling or staying asleep, or sleeping too much', symptomScaleOptions, REQUIRED),
    radioField('phq9_4', '4. Feeling tired or having little energy', symptomScaleOptions, REQUIRED),
    radioField('phq9_5', '5. Poor appetite or overeating', symptomScaleOptions, REQUIRED),
    radioField('phq9_6', '6. Feeling bad about yourself — or that you are a failure or have let yourself or your family down', symptomScaleOptions, REQUIRED),
    radioField('phq9_7', '7. Trouble concentrating on things, such as reading the newspaper or watching television', symptomScaleOptions, REQUIRED),
    radioField('phq9_8', '8. Moving or speaking so slowly that other people could have noticed? Or the opposite — being so fidgety or restless that you have been moving around a lot more than usual', symptomScaleOptions, REQUIRED),
    radioField('phq9_9', '9. Thoughts that you would be better off dead or of hurting yourself in some way', symptomScaleOptions, REQUIRED),
    divider(),
    difficultyQuestion,
    ...clientSigns(`By signing, I confirm that I completed this questionnaire myself.\n\n${CRISIS_HELP}`),
    heading(`${FOR_CLINICIAN}: scoring and interpretation`),
    paragraph('The clinician completes everything from here on. Clients leave it empty.'),
    administrationKind,
    textField('total_score', 'Total score (0 to 27)'),
    radioField('severity', 'Depression severity', severities),
    heading(`${FOR_CLINICIAN}: item 9 follow-up on suicidal thoughts`),
    note('warning', 'Any item 9 answer of 1 or more needs immediate clinical follow-up, whatever the total score.'),
    radioField('item9_answer', 'Answer to item 9', item9Answers),
    subheading('If the item 9 score is 1 or more'),
    checkboxGroupField('item9_actions', 'Actions taken', item9Actions),
    radioField('item9_risk', 'Risk level, in the clinician’s judgment', riskLevels),
    textareaField('item9_notes', 'Clinician’s notes on the item 9 answer'),
    heading(`${FOR_CLINICIAN}: major depressive disorder criteria (optional)`),
    radioField('mdd_criteria', 'Provisional assessment', criteria),
    heading(`${FOR_CLINICIAN}: differential considerations`),
    checkboxGroupField('differentials', 'Conditions to consider', differentials),
    heading(`${FOR_CLINICIAN}: attestation`),
    ...clinicianAttests('I attest that I administered, scored and interpreted this PHQ-9, or supervised it, and that I documented the follow-up that was indicated.'),
  ],
})
