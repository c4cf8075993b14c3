/*
 * Builds a substance use screening in two parts. The client answers the four CAGE-AID questions
 * and signs; from there on the clinician scores the answers, goes through the diagnostic criteria,
 * withdrawal and overdose risk, and recommends a level of care. The choice sets and the criterion
 * helper come first because the element list uses them while the module loads. Nothing here
 * calculates: totals, severity and results are entered by the clinician, and the labels carry the
 * thresholds to go by.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, note, paragraph, subheading } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  consentField,
  dateField,
  nameField,
  OPTIONAL,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { clientSigns, clinicianAttests, FOR_CLINICIAN } from '#main/formTemplates/kit/screening.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * Says why the screening took place, so that a score at discharge isn’t mistaken for a first one.
 * It belongs to the clinician’s part and isn’t REQUIRED.
 */
const administrations = choices({
  initial: 'Initial screening',
  monitoring: 'Routine monitoring',
  clinical_concern: 'Prompted by a clinical concern',
  discharge: 'Discharge',
})

/**
 * The bands cover the whole range of 0 to 4 without overlap. A client who answers “Yes” to C and G
 * and “No” to A and E scores 2, which is positive. The clinician types the total into total_score
 * and picks the band here by hand. A score of 1 already calls for the expanded assessment, as the
 * paragraph above that part says, so the two texts must change together.
 */
const results = choices({
  negative: '0: negative (routine monitoring)',
  borderline: '1: borderline positive (further inquiry warranted)',
  positive: '2 or more: positive (a full substance use assessment is required)',
})

/**
 * Counts the ticked criteria, of which there are eleven, so severe runs from 6 to 11 and a single
 * criterion still means no disorder. Tolerance and withdrawal don’t count for medicine taken as
 * prescribed. If criteria 1, 4 and 8 are met and the only tolerance is to such a medicine, the
 * count is 3 and the severity mild; counting the tolerance would give 4 and moderate.
 */
const severities = choices({
  no_sud: 'No substance use disorder (criteria not met)',
  mild: 'Mild (2 to 3 criteria)',
  moderate: 'Moderate (4 to 5 criteria)',
  severe: 'Severe (6 or more criteria)',
})

/**
 * Used for prior alcohol withdrawal, where the label is a noun and “None” reads better than “No”.
 * After yes, the symptoms go into the text field that follows.
 */
const noneOrYes = choices({ none: 'None', yes: 'Yes' })
/**
 * The clinician’s own judgment: the ticked risk factors aren’t added up into one of these levels.
 * It is also separate from risk_level, which takes over the finding of the Safety & Risk
 * Assessment.
 */
const overdoseRisks = choices({ low: 'Low', moderate: 'Moderate', high: 'High' })

/**
 * Abstinence may look like good news but belongs here: tolerance falls during a break, so an
 * amount that was once usual can kill. Using alone counts because nobody is there to give naloxone
 * or call for help. Several can be ticked at once.
 */
const overdoseFactors = choices({
  fentanyl: 'Fentanyl in the supply',
  abstinence: 'Recent period of abstinence',
  alone: 'Using alone',
  iv: 'Intravenous use',
  polysubstance: 'Several substances',
  unknown_supply: 'Supply of unclear source',
})

/**
 * The choice already_has is kept apart from no, so that a client who is supplied doesn’t look like
 * one who goes without.
 */
const naloxone = choices({ yes: 'Yes', no: 'No', already_has: 'Client already has it' })
/**
 * Spelled out instead of using yesNoOptions because a third answer is needed: no means the
 * education is still owed, na that it doesn’t apply to this client.
 */
const education = choices({ yes: 'Yes', no: 'No', na: 'Not applicable' })

/**
 * One scale for the seven questions on daily life, from work to housing, so that their answers can
 * be compared. A changed key or label changes all seven. The words mild, moderate and severe have
 * nothing to do with the criteria counts in severities.
 */
const impairments = choices({
  not_impaired: 'Not impaired',
  mild: 'Mild',
  moderate: 'Moderate',
  severe: 'Severe',
})

// An object would list the whole numbers first.
const careLevels = [
  { value: '0.5', label: '0.5 — Early intervention: education and monitoring' },
  { value: '1', label: '1 — Outpatient treatment: under 9 hours a week' },
  { value: '2.1', label: '2.1 — Intensive outpatient treatment: 9 or more hours a week' },
  { value: '2.5', label: '2.5 — Partial hospitalization: 20 or more hours a week' },
  { value: '3', label: '3.1 to 3.7 — Residential treatment of varying intensity' },
  { value: '4', label: '4 — Medically managed inpatient care or detox' },
]

/**
 * Makes one tick box per diagnostic criterion. The number goes into both the id and the label:
 * criterion(4, 'Felt cravings') gets the id criterion_4 and the label “4. Felt cravings”.
 * Renumbering therefore changes ids too. OPTIONAL is needed because an empty box is a valid
 * finding, namely that the criterion isn’t met.
 */
const criterion = (number: number, text: string) => consentField(`criterion_${number}`, `${number}. ${text}`, OPTIONAL)

/**
 * The order matters: a paragraph after the client’s signature says that the clinician completes
 * everything from there on, so a new question for the client belongs above clientSigns. The four
 * cage_ answers are REQUIRED, since a missing one would make the score meaningless. The
 * clinician’s fields listed here aren’t, because the client has to be able to submit without them.
 * careLevels goes to radioField without choices, as it is already a list of values and labels; its
 * value 3 covers the whole span of 3.1 to 3.7.
 */
export const cageAidSubstanceUseScreening = buildDocument({
  template_id: 'cage-aid-substance-use-screening',
  template_name: 'Substance Use Screening (CAGE-AID)',
  category: 'Clinical Screening (Structure)',
  best_for:
    'CAGE-AID screening with an expanded clinical assessment: DSM-5-TR substance use disorder criteria, withdrawal and overdose risk, ASAM level of care, treatment history and compliance with 42 CFR Part 2.',
  title: 'Substance Use Screening: CAGE-AID and Clinical Assessment',
  description:
    'This screening helps us understand whether alcohol or drugs affect your health. Your answers are confidential and protected under HIPAA and 42 CFR Part 2.',
  submitLabel: 'Submit Screening',
  // oxfmt-ignore
  elements: [
    heading('About this screening'),
    note('info', 'A documented diagnosis, treatment history or referral for a substance use disorder falls under the confidentiality rules of 42 CFR Part 2 as well as HIPAA.'),
    nameField('client_name', 'Client’s name'),
    dateField('birth_date', 'Date of birth', REQUIRED),
    textField('age', 'Age'),
    textField('client_id', 'Client ID or chart number'),
    textField('diagnoses', 'Current diagnoses'),
    dateField('screened_on', 'Date of the screening', REQUIRED),
    heading('Your answers'),
    paragraph('These questions are about alcohol and all other drugs, including prescription drugs that you use in other ways than prescribed.'),
    radioField('cage_c', 'C – Have you ever thought that you should cut down on drinking or using drugs?', yesNoOptions, REQUIRED),
    radioField('cage_a', 'A – Has it ever annoyed you when others criticized your drinking or drug use?', yesNoOptions, REQUIRED),
    radioField('cage_g', 'G – Have you ever felt guilty about drinking or using drugs?', yesNoOptions, REQUIRED),
    radioField('cage_e', 'E – Have you ever needed a drink or a drug first thing in the morning, to calm yourself or to get over the night before (eye-opener)?', yesNoOptions, REQUIRED),
    ...clientSigns(`By signing, I confirm that I completed this screening myself.\n\n${CRISIS_HELP}`),
    heading(`${FOR_CLINICIAN}: scoring and interpretation`),
    paragraph('The clinician completes everything from here on. Each “Yes” counts one point. The questions follow the CAGE-AID of R. L. Brown and L. A. Rounds (1995) in other words.'),
    radioField('administration', 'Kind of administration', administrations),
    textField('total_score', 'Total CAGE-AID score (0 to 4)'),
    radioField('result', 'Screen result', results),
    textField('notes_c', 'Notes on item C'),
    textField('notes_a', 'Notes on item A'),
    textField('notes_g', 'Notes on item G'),
    textField('notes_e', 'Notes on item E'),
    heading(`${FOR_CLINICIAN}: expanded substance use assessment`),
    paragraph('Complete this part after a total of 1 or more, or when clinical suspicion remains despite a negative result.'),
    textareaField('use_history', 'History for each substance: ever used, age at first use, current use, frequency, amount, last use, history of dependence'),
    textField('primary_substance', 'Primary substance of concern'),
    subheading('DSM-5-TR criteria for substance use disorder'),
    paragraph('Tick what applied during the past 12 months, in relation to the primary substance.'),
    textField('assessed_substance', 'Substance being assessed'),
    criterion(1, 'Used more, or for longer, than intended'),
    criterion(2, 'Wanted to cut down, or tried and failed'),
    criterion(3, 'Spent much time getting it, using it or recovering from it'),
    criterion(4, 'Felt cravings'),
    criterion(5, 'Failed at duties at work, school or home because of it'),
    criterion(6, 'Kept using despite trouble with other people'),
    criterion(7, 'Gave up important activities for it'),
    criterion(8, 'Used it repeatedly where that is dangerous'),
    criterion(9, 'Kept using despite a physical or psychological problem that it causes or worsens'),
    criterion(10, 'Tolerance: needs more for the same effect (doesn’t count for medicine taken as prescribed)'),
    criterion(11, 'Withdrawal: has symptoms without it, or uses to avoid them (doesn’t count for medicine taken as prescribed)'),
    textField('criteria_met', 'Number of criteria met'),
    radioField('sud_severity', 'Provisional severity', severities),
    textField('sud_diagnosis', 'Provisional DSM-5-TR diagnosis'),
    textField('icd10_code', 'ICD-10-CM code'),
    subheading('Withdrawal risk'),
    note('warning', 'Withdrawal from alcohol or benzodiazepines can be fatal and may need medical care. Opioid withdrawal drives relapse and overdose.'),
    paragraph('Alcohol withdrawal risk'),
    textField('alcohol_last', 'Alcohol: last drink'),
    textField('alcohol_amount', 'Alcohol: amount and frequency of use'),
    radioField('alcohol_withdrawal', 'Alcohol: prior withdrawal', noneOrYes),
    textField('alcohol_symptoms', 'Alcohol: prior withdrawal symptoms'),
    radioField('alcohol_seizure', 'Alcohol: ever had a seizure in withdrawal?', yesNoOptions),
    paragraph('Opioid withdrawal risk'),
    textField('opioid_last', 'Opioids: last use'),
    radioField('opioid_dependence', 'Opioids: physical dependence suspected?', yesNoOptions),
    radioField('opioid_mat', 'Opioids: medication treatment (MAT) current or indicated?', yesNoOptions),
    textField('opioid_referral', 'Opioids: referred for MAT to'),
    paragraph('Benzodiazepine withdrawal risk'),
    textField('benzo_last', 'Benzodiazepines: last use'),
    radioField('benzo_dependence', 'Benzodiazepines: physical dependence suspected?', yesNoOptions),
    radioField('benzo_taper', 'Benzodiazepines: medically supervised taper indicated?', yesNoOptions),
    textField('benzo_referral', 'Benzodiazepines: referred for a taper to'),
    subheading('Overdose risk'),
    radioField('overdose_risk', 'Current overdose risk', overdoseRisks),
    checkboxGroupField('overdose_factors', 'Overdose risk factors present', overdoseFactors),
    radioField('naloxone', 'Naloxone prescribed or recommended?', naloxone),
    radioField('overdose_education', 'Overdose prevention education given?', education),
    subheading('Effect of substance use on daily life'),
    radioField('impact_work', 'Effect on work or school', impairments),
    radioField('impact_social', 'Effect on social life and relationships', impairments),
    radioField('impact_money', 'Effect on finances', impairments),
    radioField('impact_physical', 'Effect on physical health', impairments),
    radioField('impact_mental', 'Effect on mental health', impairments),
    radioField('impact_legal', 'Effect on the legal situation', impairments),
    radioField('impact_housing', 'Effect on housing', impairments),
    subheading('Substance use and suicide risk'),
    radioField('uses_to_cope', 'Does the client use substances to manage suicidal thoughts or emotional pain?', yesNoOptions),
    textField('uses_to_cope_details', 'Substances used to manage suicidal thoughts or pain: details'),
    radioField('impulsive_risk', 'Higher risk of impulsive suicidal behavior while intoxicated?', yesNoOptions),
    textField('risk_plan', 'Risk management plan'),
    radioField('risk_assessed', 'Has a Safety & Risk Assessment been completed?', yesNoOptions),
    dateField('risk_assessed_on', 'Date of the Safety & Risk Assessment'),
    textField('risk_level', 'Risk level found in the Safety & Risk Assessment'),
    heading(`${FOR_CLINICIAN}: substance use treatment history`),
    textareaField('treatment_history', 'Each treatment: type, provider or service, dates, completion and outcome'),
    textareaField('treatment_helped', 'What helped most in earlier treatment?'),
    textareaField('treatment_relapse', 'What led to relapse or to stopping treatment?'),
    heading(`${FOR_CLINICIAN}: recommended level of care`),
    paragraph('The recommendation rests on the clinical assessment and on the criteria of the American Society of Addiction Medicine (ASAM), numbered as in their third edition.'),
    radioField('care_level', 'Recommended level of care', careLevels),
    textareaField('care_rationale', 'Rationale for this level of care'),
    radioField('referral_made', 'Referral made?', yesNoOptions),
    textField('referred_to', 'Referred to'),
    dateField('referred_on', 'Referral date'),
    textField('no_referral_reason', 'No referral made: why?'),
    heading(`${FOR_CLINICIAN}: attestation`),
    ...clinicianAttests('I attest that this assessment rests on a direct clinical interview on the date shown and on my independent judgment, and that I considered the duties under 42 CFR Part 2 in documenting and handling this record.'),
  ],
})
