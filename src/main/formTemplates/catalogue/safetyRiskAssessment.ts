/*
 * Builds a long assessment that a clinician fills in about a client. The option lists come first
 * and the export binds them to questions, in the order of clinical reasoning: facts and sources,
 * suicidal thoughts and history, risk to others, risk and protective factors, access to means,
 * overall level, intervention, and consultation. Radio lists ask for one answer, checkbox lists
 * allow several. The form works nothing out: levels and dispositions are the clinician's choice,
 * and the REQUIRED narrative fields ask for the reasoning behind them.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, note, paragraph, subheading } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  dateField,
  nameField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  timeField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { clinicianAttests } from '#main/formTemplates/kit/screening.ts'

/**
 * The occasion for the assessment, one answer. What prompted it in detail is asked separately
 * through the next list, where several answers can hold.
 */
const kinds = choices({
  initial: 'Initial',
  routine: 'Routine',
  crisis: 'Prompted by a crisis',
  post_hospitalization: 'After a hospital stay',
  discharge: 'At discharge',
})

/**
 * Two entries separate how suicidal thoughts came to light: told to the clinician, or marked on
 * item 9 of the PHQ-9. Both may be ticked, and the phq9_item9 text field then takes the score.
 */
const reasons = choices({
  routine: 'Routine intake screening',
  si_disclosed: 'Suicidal thoughts disclosed to the clinician',
  phq9_item9: 'Suicidal thoughts disclosed on PHQ-9 item 9',
  self_harm: 'Self-harm disclosed',
  collateral: 'Concern raised by someone else',
  clinical_change: 'Change in clinical presentation',
  post_hospital: 'Recent psychiatric hospitalization',
  stressor: 'Recent significant stressor',
  post_crisis: 'Follow-up after a crisis',
  pre_discharge: 'Safety review before discharge or termination',
})

/**
 * At least one source is asked for, because the weight of a denial depends on who reported it.
 * Self-report has a follow-up field for the names of the instruments.
 */
const sources = choices({
  clinical_interview: 'Direct clinical interview',
  self_report: 'Self-report instruments',
  collateral_family: 'Family or a significant other',
  collateral_provider: 'Another provider',
  records: 'Prior records',
  observation: 'Observation',
})

/**
 * Serves both the question on suicidal thoughts and the one on harming others. The third choice
 * keeps an unclear answer from being recorded as a denial, and the basis field after each question
 * takes the explanation.
 */
const deniedOrNot = choices({ no: 'No, the client denies it', yes: 'Yes', ambivalent: 'Ambivalent or unclear' })

/**
 * The quotations show the difference: a wish not to wake up is passive, a wish to kill oneself is
 * active. Harm to others has its own list, with matching keys but other examples.
 */
const ideationTypes = choices({
  passive: 'Passive (“I wish I wouldn’t wake up”)',
  active: 'Active (“I want to kill myself”)',
})

/**
 * How often the thoughts come, from least to most. It says nothing about their strength, which has
 * a scale of its own.
 */
const frequencies = choices({
  rare: 'Rare',
  intermittent: 'Now and then',
  frequent: 'Frequent',
  persistent: 'Persistent',
})

/**
 * How strong the thoughts are when they come. Rare thoughts can be overwhelming, so this answer
 * can't be derived from the frequency.
 */
const intensities = choices({
  mild: 'Mild',
  moderate: 'Moderate',
  severe: 'Severe',
  overwhelming: 'Overwhelming',
})

/**
 * How long one episode lasts, not how long ago the thoughts began; that goes into the si_began
 * text field.
 */
const durations = choices({
  seconds: 'Seconds',
  minutes: 'Minutes',
  hours: 'Hours',
  sustained: 'Sustained through the day',
})

/**
 * Ordered from most to least control, so here too the later choices are the more serious ones.
 */
const controllability = choices({
  can_dismiss: 'Can dismiss the thoughts',
  difficulty: 'Has difficulty dismissing them',
  unable: 'Can’t dismiss them',
})

/**
 * Shared by si_intent and hi_intent. The labels must stay neutral about who would be harmed, and a
 * change of wording here shows up in both questions.
 */
const intents = choices({
  no_intent: 'No intent',
  ambivalent: 'Ambivalent',
  some_intent: 'Some intent',
  clear_intent: 'Clear intent',
})

/**
 * The degree of detail in a suicide plan. "Detailed and rehearsed" goes beyond "specific", as
 * rehearsal is already a step toward acting; the overall risk list counts it as a mark of high
 * risk.
 */
const suicidePlans = choices({
  no_plan: 'No plan',
  vague: 'Vague or nonspecific',
  specific: 'Specific',
  detailed: 'Detailed and rehearsed',
})

/**
 * Asked apart from the plan itself, since a specific method can go with no set time, and the
 * reverse.
 */
const timelines = choices({ none: 'No timeline', vague: 'Vague', specific: 'A specific timeframe' })

/**
 * A checkbox group, because someone may acquire means and say goodbye as well. "None" lets the
 * clinician record that the matter was asked about, which an empty group wouldn't show.
 */
const preparations = choices({
  none: 'None',
  researching: 'Researching methods',
  acquiring_means: 'Acquiring means',
  giving_away: 'Giving away belongings',
  saying_goodbye: 'Saying goodbye',
})

/**
 * The distinction bears on the duty to protect, which concerns identifiable people. A specific
 * target is then named in hi_target_name.
 */
const targets = choices({ nonspecific: 'Nobody in particular', specific: 'A specific, identifiable person' })

/**
 * Uses the same two keys as ideationTypes, with examples about another person. The two can't be
 * merged without losing the examples.
 */
const harmTypes = choices({
  passive: 'Passive (“I wish something would happen to him”)',
  active: 'Active (“I want to hurt him”)',
})

/**
 * Has no step for a detailed, rehearsed plan, unlike suicidePlans, so the two lists are not
 * interchangeable.
 */
const harmPlans = choices({ no_plan: 'No plan', vague: 'Vague', specific: 'Specific' })

/**
 * Rates the client's access to the person at risk. Whether the means are at hand is a question of
 * its own, hi_means.
 */
const victimAccess = choices({ none: 'No access', some: 'Some access', regular: 'Regular or direct access' })

/**
 * Keeps past and current domestic violence apart, which a plain yes or no would blur.
 */
const violenceHistory = choices({ none: 'None', historical: 'In the past', current: 'Current' })

/**
 * One of the two must be chosen, so that "not triggered" is a recorded decision and not a gap. The
 * second label says "below", so protect_actions has to stay after this question.
 */
const protectDuties = choices({
  not_triggered: 'Not triggered',
  triggered: 'Triggered (actions documented below)',
})

/**
 * Several actions can be combined, such as warning the victim and notifying the police. The group
 * isn't REQUIRED, because it is left empty when the duty wasn't triggered.
 */
const protectActions = choices({
  warned_victim: 'Warned the identifiable victim',
  notified_law: 'Notified law enforcement',
  hospitalization: 'Started or facilitated hospitalization',
  consultation: 'Obtained consultation',
})

/**
 * Facts of the past or lasting traits that treatment can't undo. Past hospitalization belongs
 * here; a recent one has its own entry among the dynamic factors, and a client can have both.
 */
const staticFactors = choices({
  prior_attempt: 'Prior attempts',
  family_suicide: 'Family history of suicide or attempts',
  childhood_trauma: 'Childhood abuse or trauma',
  prior_hospitalization: 'Past psychiatric hospitalization',
  chronic_illness: 'Chronic illness or pain',
  tbi: 'Traumatic brain injury',
  male_sex: 'Male sex (statistically more likely to die by suicide)',
})

/**
 * Factors that can change, and so can be worked on or watched. Some repeat answers from earlier
 * sections, such as giving away belongings, which is also a choice in preparations: here it is
 * weighed as a risk, there it is recorded as a behavior.
 */
const dynamicFactors = choices({
  si_plan_intent: 'Current suicidal thoughts with a plan or intent',
  hopelessness: 'Hopelessness',
  depression: 'Depression',
  anxiety: 'Anxiety',
  substance: 'Substance use or intoxication',
  psychosis: 'Psychosis or paranoia',
  recent_hospitalization: 'Recent psychiatric hospitalization or discharge',
  recent_loss: 'Recent significant loss',
  humiliation: 'Recent humiliation, legal or disciplinary event',
  isolation: 'Social isolation or withdrawal',
  med_discontinuation: 'Recently stopped medication',
  access_means: 'Access to lethal means',
  intent_to_die: 'Expressed intent to die',
  giving_away: 'Giving away belongings or saying goodbye',
  preparatory: 'Recent preparatory behavior',
})

/**
 * What speaks against an attempt. no_means is the counterpart of access_means among the dynamic
 * factors. Ticks on both sides aren't offset against each other; the REQUIRED factors_narrative
 * asks the clinician to explain how they interact.
 */
const protectiveFactors = choices({
  reasons_living: 'States reasons for living',
  future: 'Looks to the future',
  social_support: 'Strong social support',
  engaged_treatment: 'Engaged in treatment and responding to it',
  spiritual: 'Religious, spiritual or moral objections to suicide',
  dependents: 'Responsibility for children or other dependents',
  fear_death: 'Fear of death, pain or disfigurement',
  problem_solving: 'Intact problem solving',
  no_means: 'No access to lethal means',
  safety_plan: 'Safety plan in place that the client can state',
  therapeutic_alliance: 'Good therapeutic alliance',
  stable_housing: 'Stable housing',
  employment: 'Employment or a sense of purpose',
  symptom_improvement: 'Recent improvement of symptoms',
})

/**
 * For the questions on firearms, prescriptions, other medicines and sharps. "Unknown" matters
 * because two of them are REQUIRED: without it, a clinician who couldn't find out would have to
 * guess.
 */
const yesNoUnknown = choices({ yes: 'Yes', no: 'No', unknown: 'Unknown' })

/**
 * Three outcomes, because a client may agree to lock up medicines and yet keep a firearm. After a
 * refusal, means_declined takes the reason.
 */
const restrictionAgreements = choices({ yes: 'Yes', partial: 'In part', declined: 'Declined' })

/**
 * The labels carry the criteria, so that the choice can be made without a manual. Thoughts without
 * a plan are low; add a plan but no intent or preparation, and they are moderate. A past attempt
 * rules out minimal even when there are no thoughts now. Change a criterion only with its
 * neighbours in view, or a case may fit two levels or none.
 */
const suicideRisks = choices({
  minimal: 'Minimal — no current thoughts of suicide and no history of attempts; protective factors present',
  low: 'Low — thoughts of suicide, but no plan, intent or preparatory behavior; protective factors present',
  moderate: 'Moderate — thoughts with a plan, or a history of attempts, but no intent or preparatory behavior',
  high: 'High — strong intent, rehearsal, preparatory behavior or a recent attempt; few protective factors',
  imminent: 'Imminent — about to act, with a specific plan and the means at hand',
})

/**
 * Has "Not assessed", which suicideRisks lacks: the question is REQUIRED, and this choice lets it
 * be answered truthfully when the risk wasn't examined. violence_not_assessed then takes the
 * reason.
 */
const violenceRisks = choices({
  minimal: 'Minimal',
  low: 'Low',
  moderate: 'Moderate',
  high: 'High',
  imminent: 'Imminent',
  not_assessed: 'Not assessed',
})

/**
 * Runs roughly from the lightest step to the most drastic. Several can be ticked, for example more
 * frequent visits together with an updated safety plan, and at least one is asked for. Hospital
 * stays that were started or recommended are recorded here.
 */
const interventions = choices({
  continue_outpatient: 'Outpatient treatment continued, with closer monitoring',
  increase_frequency: 'More frequent visits',
  safety_plan: 'Safety plan reviewed or updated',
  crisis_resources: 'Crisis resources reviewed with the client',
  means_counseling: 'Lethal means counseling given',
  collateral_contact: 'Contact made with family or others',
  consultation: 'Consultation obtained',
  psych_referral: 'Referred for psychiatric evaluation or medication management',
  higher_care: 'Referred to a higher level of care',
  voluntary_hospital: 'Voluntary hospitalization facilitated or recommended',
  involuntary_hold: 'Involuntary hospitalization or hold started',
  emergency_services: 'Emergency services contacted',
})

/**
 * Covers hospital care that did not happen. The second label points to a rationale "below", so
 * outpatient_rationale must stay after this question.
 */
const hospitalizations = choices({
  not_considered: 'Not considered',
  considered_declined: 'Considered but not pursued (rationale below)',
})

/**
 * "Unable" is kept apart from "resistant": a client who can't take part, for instance while
 * intoxicated, isn't refusing.
 */
const responses = choices({
  engaged: 'Engaged and cooperative',
  ambivalent: 'Ambivalent',
  resistant: 'Resistant',
  unable: 'Unable to engage',
})

/**
 * The "no" label includes its reason, so picking it is a statement that consultation wasn't
 * indicated. After "yes", the fields for the consultant, the date and the summary apply.
 */
const consultations = choices({ no: 'No, it was not clinically indicated', yes: 'Yes' })

/**
 * Follow-up fields are shown as plain optional questions, and their labels or subheadings say when
 * they apply, so marking one REQUIRED would demand an answer in cases where it makes no sense.
 * Labels repeat their subject, as in "Suicidal thoughts: type", since si_type and hi_type would
 * otherwise read alike. The prefixes si_, hi_ and nssi_ keep such ids distinct. Two questions
 * build their choices in place, as no other question uses them. The clinician completes the whole
 * form, so the attestation is passed required, and time as well, because its text refers to the
 * date and time shown.
 */
export const safetyRiskAssessment = buildDocument({
  template_id: 'safety-risk-assessment',
  template_name: 'Safety & Risk Assessment',
  category: 'Clinical Screening (Structure)',
  best_for:
    'A comprehensive clinical safety and risk assessment: the dimensions of suicidal thoughts, suicide history, risk to others and the duty to protect, means, risk and protective factors, risk level, intervention and consultation.',
  title: 'Safety & Risk Assessment',
  description:
    'This assessment is completed by the treating clinician, not by the client. Your documentation must show a thorough assessment and the clinical reasoning behind the level of intervention you chose.',
  submitLabel: 'Submit Assessment',
  // oxfmt-ignore
  elements: [
    heading('Assessment information'),
    radioField('assessment_kind', 'Kind of assessment', kinds, REQUIRED),
    nameField('client_name', 'Client’s name'),
    dateField('birth_date', 'Date of birth', REQUIRED),
    textField('age', 'Age'),
    textField('client_id', 'Client ID or chart number'),
    dateField('assessed_on', 'Date of the assessment', REQUIRED),
    timeField('assessed_at', 'Time of the assessment', REQUIRED),
    textField('session_number', 'Session number'),
    textField('diagnoses', 'Current diagnoses'),
    heading('Reason for the assessment'),
    checkboxGroupField('reasons', 'Precipitant or context (tick all that apply)', reasons, REQUIRED),
    textField('reason_details', 'Further detail on the precipitant'),
    textField('phq9_item9', 'PHQ-9 item 9 score (if applicable)'),
    textField('collateral_person', 'Name and relationship of whoever raised a concern'),
    checkboxGroupField('sources', 'Sources of information (tick all that apply)', sources, REQUIRED),
    textField('instruments', 'Self-report instruments used'),
    heading('Suicidal thoughts'),
    note('warning', 'Assess each dimension separately: frequent thoughts without intent and rare thoughts with a plan call for different care. If the client is in danger now, call 911. The client can call or text 988, the Suicide & Crisis Lifeline, at any hour.'),
    radioField('si_current', 'Current suicidal thoughts', deniedOrNot, REQUIRED),
    textareaField('si_basis', 'Suicidal thoughts: basis for a denial or for ambivalence (always document this, whatever the answer)', REQUIRED),
    subheading('Nature and dimensions of the current thoughts'),
    paragraph('Complete this part when suicidal thoughts are present or suspected.'),
    radioField('si_type', 'Suicidal thoughts: type', ideationTypes),
    radioField('si_frequency', 'Suicidal thoughts: frequency', frequencies),
    radioField('si_intensity', 'Suicidal thoughts: intensity', intensities),
    radioField('si_duration', 'Suicidal thoughts: duration', durations),
    radioField('si_control', 'Suicidal thoughts: controllability', controllability),
    radioField('si_intent', 'Intent to act on suicidal thoughts', intents),
    radioField('si_plan', 'Suicide plan', suicidePlans),
    radioField('si_timeline', 'Suicide plan: timeline', timelines),
    checkboxGroupField('si_preparation', 'Preparatory behavior for suicide', preparations),
    textareaField('si_deterrents', 'Deterrents and reasons for living'),
    textareaField('si_plan_details', 'Suicide plan: details'),
    textField('si_began', 'When did the current suicidal thoughts begin?'),
    textareaField('si_precipitants', 'Precipitating factors of the suicidal thoughts'),
    heading('Suicide history'),
    radioField('attempts', 'Prior suicide attempts', yesNoOptions, REQUIRED),
    textareaField('attempts_details', 'Each attempt: date or age, method, medical severity, how it was interrupted or discovered, and intent at the time'),
    textField('attempts_most_lethal', 'Most lethal suicide attempt'),
    textField('attempts_view', 'How the client sees the attempts today'),
    subheading('Self-injury without intent to die'),
    radioField('nssi_current', 'Current self-injury', yesNoOptions, REQUIRED),
    textField('nssi_method', 'Self-injury: method'),
    textField('nssi_frequency', 'Self-injury: frequency'),
    textField('nssi_last', 'Self-injury: last occurrence'),
    radioField('nssi_past', 'Self-injury in the past', yesNoOptions),
    textField('nssi_function', 'Self-injury: what it does for the client, as the client reports it'),
    radioField('stopped_attempt', 'Has the client ever taken steps toward an attempt and then stopped?', yesNoOptions),
    textField('stopped_attempt_details', 'Steps toward an attempt that the client stopped: details'),
    heading('Risk to others'),
    note('warning', 'Clinicians have a legal duty to protect identifiable third parties. Its scope varies by state: know the law where you practice.'),
    radioField('hi_current', 'Current thoughts of harming another person', deniedOrNot, REQUIRED),
    textareaField('hi_basis', 'Thoughts of harming others: basis for a denial or for ambivalence'),
    subheading('If such thoughts are present'),
    radioField('hi_target', 'Thoughts of harming others: target', targets),
    textField('hi_target_name', 'Target’s name and relationship to the client'),
    radioField('hi_type', 'Thoughts of harming others: type', harmTypes),
    radioField('hi_plan', 'Plan to harm others', harmPlans),
    radioField('hi_intent', 'Intent to harm others', intents),
    radioField('hi_access', 'Access to the victim', victimAccess),
    radioField('hi_means', 'Means of harming others available', yesNoOptions),
    textField('hi_means_details', 'Means of harming others: details'),
    subheading('History of violence'),
    radioField('assaults', 'Prior assaultive behavior', yesNoOptions),
    textField('assaults_details', 'Prior assaultive behavior: details'),
    radioField('weapons', 'Prior use of weapons or threats', yesNoOptions),
    radioField('domestic_violence', 'Domestic violence history', violenceHistory),
    subheading('Duty to protect'),
    radioField('protect_duty', 'Duty to protect', protectDuties, REQUIRED),
    textField('protect_basis', 'Duty to protect: basis for this determination'),
    checkboxGroupField('protect_actions', 'Duty to protect, if triggered: actions taken', protectActions),
    textareaField('protect_reasoning', 'Clinician’s reasoning on the duty to protect'),
    heading('Risk factors and protective factors'),
    subheading('Static (historical) risk factors'),
    checkboxGroupField('static_factors', 'Static risk factors that apply now', staticFactors),
    subheading('Dynamic (current) risk factors'),
    checkboxGroupField('dynamic_factors', 'Dynamic risk factors that apply now', dynamicFactors),
    textField('means_within_reach', 'Kind of means within the client’s reach'),
    textField('phq9_score', 'Current PHQ-9 score (if available)'),
    textField('gad7_score', 'Current GAD-7 score (if available)'),
    checkboxGroupField('protective_factors', 'Protective factors present', protectiveFactors),
    textareaField('factors_narrative', 'How the risk and protective factors interact, and how they inform your judgment', REQUIRED),
    heading('Means assessment and lethal means counseling'),
    radioField('firearms', 'Access to firearms', yesNoUnknown, REQUIRED),
    textField('firearms_details', 'Where the firearms are, and other details'),
    radioField('prescriptions', 'Prescription medicines (risk of a stockpile)', yesNoUnknown, REQUIRED),
    radioField('otc_medicines', 'Over-the-counter medicines (in quantity)', yesNoUnknown),
    radioField('sharps', 'Sharps and cutting implements', yesNoUnknown),
    textField('other_means', 'Other potential means'),
    radioField('means_counseling', 'Lethal means counseling provided', yesNoOptions, REQUIRED),
    textareaField('means_recommendations', 'Lethal means counseling: recommendations made'),
    radioField('means_agreement', 'Client agrees to restrict means', restrictionAgreements),
    textField('means_declined', 'Client declines to restrict means: on what basis?'),
    textField('means_contact', 'Person contacted about restricting means (name and relationship)'),
    heading('Overall risk'),
    radioField('suicide_risk', 'Overall suicide risk level', suicideRisks, REQUIRED),
    radioField('violence_risk', 'Overall risk level of violence or homicide', violenceRisks, REQUIRED),
    textField('violence_not_assessed', 'Risk of violence not assessed: why?'),
    textareaField('risk_narrative', 'How you reached this level, what you weighed, and why the chosen intervention fits', REQUIRED),
    heading('Clinical intervention and disposition'),
    checkboxGroupField('interventions', 'Interventions chosen (tick all that apply)', interventions, REQUIRED),
    textField('interventions_details', 'Interventions chosen: further details'),
    textareaField('disposition_reason', 'Why the chosen disposition is clinically appropriate', REQUIRED),
    subheading('Hospitalization considered but not pursued'),
    radioField('hospitalization', 'Hospitalization', hospitalizations),
    textareaField('outpatient_rationale', 'Rationale for outpatient management'),
    subheading('The client’s response'),
    radioField('response', 'Response to the intervention', responses, REQUIRED),
    radioField('states_plan', 'Client can state the safety plan and crisis resources', choices({ yes: 'Yes', partial: 'In part', no: 'No' }), REQUIRED),
    radioField('agrees_contact', 'Client agrees to contact the clinician or crisis services if the thoughts get worse', choices({ yes: 'Yes', no: 'No', ambivalent: 'Ambivalent' }), REQUIRED),
    subheading('Follow-up plan'),
    dateField('next_appointment', 'Next scheduled appointment'),
    textField('next_with', 'Next scheduled appointment: with whom?'),
    textField('contact_plan', 'Contact plan until the next appointment'),
    textField('escalation_advice', 'What the client was told to do if things escalate'),
    heading('Consultation'),
    radioField('consulted', 'Consultation obtained for this assessment?', consultations, REQUIRED),
    textField('consultant_name', 'Consultant’s name'),
    textField('consultant_role', 'Consultant’s role or credentials'),
    dateField('consulted_on', 'Date of the consultation'),
    textareaField('consultation_summary', 'Summary of the consultation'),
    heading('Clinician attestation'),
    ...clinicianAttests('I attest that this assessment rests on a direct clinical interview at the date and time shown, and on my independent judgment within the scope of my license.', { required: true, time: true }),
  ],
})
