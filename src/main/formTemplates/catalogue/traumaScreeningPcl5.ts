/*
 * Builds one form that two people fill in: the client reports experiences, rates the 20 PCL-5
 * items and signs, then the clinician scores and interprets the answers below that signature. The
 * constants are the answer lists for the radio and checkbox fields. Nothing here adds up scores or
 * links one answer to another; the clinician enters totals, clusters and bands by hand. The item
 * numbers, the scale, the cluster ranges and the bands therefore have to be kept in step by
 * whoever edits them. The scoring fields carry no REQUIRED mark, because the client submits the
 * form with them empty.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, paragraph, subheading } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  dateField,
  nameField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { clientSigns, clinicianAttests, FOR_CLINICIAN } from '#main/formTemplates/kit/screening.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * All 20 items share this scale, which gives the stated maximum of 20 × 4 = 80. By cluster the
 * highest scores are 20 for B (5 items), 8 for C (2), 28 for D (7) and 24 for E (6). The labels
 * repeat the number so that the clinician can add up the answers as they read. An answer of 2 or
 * more counts as a symptom that is present. JavaScript lists whole-number keys in ascending order,
 * so reordering these lines would not reorder the object's keys.
 */
const pclScaleOptions = choices({
  0: '0 - Not at all',
  1: '1 - A little bit',
  2: '2 - Moderately',
  3: '3 - Quite a bit',
  4: '4 - Extremely',
})

/**
 * Answered in the clinician's part, as the reason for this round of screening. It is a radio
 * field, so a routine round that was also prompted by a concern has to be recorded under one of
 * the two.
 */
const administrations = choices({
  initial: 'First screening',
  monitoring: 'Routine monitoring',
  clinical_concern: 'Prompted by a clinical concern',
  post_disclosure: 'After a disclosure',
  discharge: 'Discharge',
})

/**
 * Shown as checkboxes, so several can apply, and the question may be skipped. The last two entries
 * let a client respond without naming an event. No field asks what happened, which keeps the
 * promise in the form's description that details aren't needed.
 */
const experiences = choices({
  accident: 'Serious accident, fire or disaster',
  physical_assault: 'Physical assault',
  sexual_assault: 'Sexual assault',
  childhood_abuse: 'Abuse in childhood',
  childhood_neglect: 'Neglect in childhood',
  dv_ipv: 'Domestic or intimate-partner violence',
  witnessed_violence: 'Seeing violence against someone else',
  traumatic_death: 'Sudden or violent death of someone close',
  medical_trauma: 'Frightening medical experience',
  combat: 'Combat or war',
  stalking: 'Stalking',
  discrimination: 'Discrimination or hate',
  immigration: 'Danger or loss during migration',
  trafficking: 'Trafficking or exploitation',
  life_threatening: 'Life-threatening illness of my own',
  other: 'Something else',
  discuss: 'I’d rather talk about it',
})

/**
 * The label for “yes” itself says that no description is expected, because the client reads it at
 * the moment of choosing. The question is optional.
 */
const oneBothersMost = choices({
  yes: 'Yes (no need to describe it)',
  no: 'No',
  discuss: 'I’d rather talk about it with my clinician',
})

/**
 * The question that uses this list is required, unlike the two before it. “Sometimes” and
 * “discuss” let a client get past it without being forced into a plain yes or no.
 */
const affects = choices({ yes: 'Yes', no: 'No', sometimes: 'Sometimes', discuss: 'I’d rather talk about it' })

/**
 * The bands cover every whole number from 0 to 80 without gap or overlap: 32 is still subclinical
 * and 33 is probable PTSD. A 2 on all 20 items gives 40, which falls in the third band. The band
 * doesn't replace the cluster check: top scores in B and D alone give 20 + 28 = 48, also the third
 * band, though clusters C and E are not met. A change to the scale or to the number of items would
 * need new bands.
 */
const interpretations = choices({
  below_threshold: '0 to 20: below the threshold',
  subclinical: '21 to 32: subclinical or subthreshold PTSD (31 and more can point to PTSD)',
  probable_ptsd: '33 to 49: probable PTSD',
  severe: '50 to 80: severe symptoms',
})

/**
 * “Unclear” and “declined” stay apart because they call for different things: one is an open
 * clinical question, the other is the client's choice not to tell. The event itself goes into the
 * separate text field after this one.
 */
const criterionA = choices({
  yes: 'Yes, a qualifying event is confirmed',
  no: 'No (the symptoms may have another cause)',
  unclear: 'Unclear, to be explored further',
  declined: 'The client declined to disclose for now',
})

/**
 * Checkboxes, since several conditions can be under consideration at once. Some keys, such as asd,
 * adjustment and cptsd, return in the impressions list, where they stand for a conclusion and not
 * for a possibility. The code in the cptsd label is from ICD-11, while the code field further down
 * asks for ICD-10.
 */
const differentials = choices({
  asd: 'Acute stress disorder',
  adjustment: 'Adjustment disorder',
  mdd: 'Major depression',
  gad: 'Generalized anxiety disorder',
  bpd: 'Borderline personality disorder',
  dissociative: 'Dissociative disorders',
  cptsd: 'Complex PTSD (ICD-11 6B41)',
  somatic: 'Somatic symptom disorder',
  substance: 'Substance use as a factor',
  medical: 'A medical condition',
})

/**
 * Used for the history of prolonged trauma, which the clinician may not be able to settle. The
 * cluster questions use the plain yes/no list instead, because they follow from counting item
 * scores.
 */
const yesNoUnclear = choices({ yes: 'Yes', no: 'No', unclear: 'Unclear' })

/**
 * Any combination can be ticked. Ticking all three doesn't answer the next question, whether
 * further assessment for complex PTSD is indicated; the clinician decides that separately.
 */
const selfOrganization = choices({
  affect: 'Lasting difficulty regulating emotions',
  self_concept: 'Negative self-concept or shame',
  relational: 'Difficulties in relationships',
})

/**
 * A radio field takes one of these, so the list also has to cover results that aren't a trauma
 * diagnosis: none, another primary diagnosis, or no conclusion yet. Without the last, an
 * unfinished assessment could only be left blank.
 */
const impressions = choices({
  no_ptsd: 'No PTSD',
  subthreshold: 'Subthreshold PTSD',
  ptsd: 'PTSD',
  asd: 'Acute stress disorder',
  adjustment: 'Adjustment disorder',
  cptsd: 'Complex PTSD',
  other_primary: 'Trauma history present, another primary diagnosis',
  further: 'Further assessment required',
})

/**
 * Several treatments can be considered together, so these are checkboxes. The stabilization entry
 * here proposes a phase of treatment; the list of the same name below records what has already
 * been checked.
 */
const treatments = choices({
  pe: 'Prolonged exposure (PE)',
  cpt: 'Cognitive processing therapy (CPT)',
  emdr: 'EMDR',
  tf_cbt: 'Trauma-focused CBT',
  net: 'Narrative exposure therapy (NET)',
  cbt_ptsd: 'CBT for PTSD',
  pct: 'Present-centered therapy (PCT)',
  stabilization: 'A stabilization phase first',
  psych_consult: 'Psychiatric consultation for medication',
  higher_care: 'A higher level of care',
})

/**
 * Tick what has been assessed; whether stabilization is required is a separate answer and doesn't
 * follow from the number of ticks. The word “Suicidal” in one label is enough to make the
 * catalogue test demand that 988 appears somewhere in this form's elements, so the crisis text
 * near the top can't be dropped lightly.
 */
const stabilization = choices({
  safety: 'Current safety established',
  substance: 'Substance use assessed and stabilized',
  si_assessed: 'Suicidal thoughts assessed',
  emotion_reg: 'Enough capacity to regulate emotions',
  basic_needs: 'Basic needs met',
  alliance: 'Therapeutic alliance established',
})

/**
 * Both answers begin with “Yes” because the question is whether the assessment was completed; an
 * unanswered field is how an open assessment shows. The agency, date and number fields that follow
 * belong to the second answer and stay optional, since the first leaves nothing to enter. Their
 * labels each begin with “Mandatory report”, so that an answer makes sense when it is read without
 * its neighbors.
 */
const reporting = choices({
  yes_not_triggered: 'Yes, no report needed',
  yes_report_made: 'Yes, a report was made',
})

// The items are free to reproduce and keep their published wording: reworded, the scores would mean nothing.
export const traumaScreeningPcl5 = buildDocument({
  template_id: 'trauma-screening-pcl5',
  template_name: 'Trauma History Screening & PCL-5',
  category: 'Clinical Screening (Structure)',
  best_for:
    'Trauma history and the PCL-5 checklist, with DSM-5 cluster analysis, Criterion A, complex trauma, differential diagnosis, treatment considerations and the mandatory reporting assessment.',
  title: 'Trauma History Screening & PCL-5 PTSD Checklist',
  description:
    'This form asks about difficult or traumatic experiences. You don’t have to describe any event in detail. You may skip any question that has no star, and leave the form at any time. Your answers are confidential.',
  submitLabel: 'Submit Screening',
  // oxfmt-ignore
  elements: [
    heading('About this screening'),
    nameField('client_name', 'Client’s name'),
    dateField('birth_date', 'Date of birth', REQUIRED),
    textField('age', 'Age'),
    textField('client_id', 'Client ID or chart number'),
    textField('diagnoses', 'Current diagnoses'),
    dateField('screened_on', 'Date of the screening', REQUIRED),
    heading('Difficult experiences'),
    paragraph(`No details are needed: just tick what applies.\n\n${CRISIS_HELP}`),
    checkboxGroupField('experiences', 'Have you ever had or been exposed to any of these?', experiences),
    radioField('one_bothers_most', 'Does one experience bother you most, or feel most unresolved?', oneBothersMost),
    radioField('still_affects', 'Do past experiences still affect your daily life, your mood, your relationships or your sense of safety?', affects, REQUIRED),
    heading('PCL-5 checklist'),
    paragraph('Below is a list of problems that people sometimes have in response to a very stressful experience. Please read each problem carefully and then choose one of the numbers to indicate how much you have been bothered by that problem in the past month.\n\nIn the past month, how much were you bothered by:'),
    subheading('Intrusion (cluster B)'),
    radioField('pcl5_1', '1. Repeated, disturbing, and unwanted memories of the stressful experience?', pclScaleOptions, REQUIRED),
    radioField('pcl5_2', '2. Repeated, disturbing dreams of the stressful experience?', pclScaleOptions, REQUIRED),
    radioField('pcl5_3', '3. Suddenly feeling or acting as if the stressful experience were actually happening again (as if you were actually back there reliving it)?', pclScaleOptions, REQUIRED),
    radioField('pcl5_4', '4. Feeling very upset when something reminded you of the stressful experience?', pclScaleOptions, REQUIRED),
    radioField('pcl5_5', '5. Having strong physical reactions when something reminded you of the stressful experience (for example, heart pounding, trouble breathing, sweating)?', pclScaleOptions, REQUIRED),
    subheading('Avoidance (cluster C)'),
    radioField('pcl5_6', '6. Avoiding memories, thoughts, or feelings related to the stressful experience?', pclScaleOptions, REQUIRED),
    radioField('pcl5_7', '7. Avoiding external reminders of the stressful experience (for example, people, places, conversations, activities, objects, or situations)?', pclScaleOptions, REQUIRED),
    subheading('Thoughts and mood (cluster D)'),
    radioField('pcl5_8', '8. Trouble remembering important parts of the stressful experience?', pclScaleOptions, REQUIRED),
    radioField('pcl5_9', '9. Having strong negative beliefs about yourself, other people, or the world (for example, having thoughts such as: I am bad, there is something seriously wrong with me, no one can be trusted, the world is completely dangerous)?', pclScaleOptions, REQUIRED),
    radioField('pcl5_10', '10. Blaming yourself or someone else for the stressful experience or what happened after it?', pclScaleOptions, REQUIRED),
    radioField('pcl5_11', '11. Having strong negative feelings such as fear, horror, anger, guilt, or shame?', pclScaleOptions, REQUIRED),
    radioField('pcl5_12', '12. Loss of interest in activities that you used to enjoy?', pclScaleOptions, REQUIRED),
    radioField('pcl5_13', '13. Feeling distant or cut off from other people?', pclScaleOptions, REQUIRED),
    radioField('pcl5_14', '14. Trouble experiencing positive feelings (for example, being unable to feel happiness or have loving feelings for people close to you)?', pclScaleOptions, REQUIRED),
    subheading('Arousal and reactivity (cluster E)'),
    radioField('pcl5_15', '15. Irritable behavior, angry outbursts, or acting aggressively?', pclScaleOptions, REQUIRED),
    radioField('pcl5_16', '16. Taking too many risks or doing things that could cause you harm?', pclScaleOptions, REQUIRED),
    radioField('pcl5_17', '17. Being “superalert” or watchful or on guard?', pclScaleOptions, REQUIRED),
    radioField('pcl5_18', '18. Feeling jumpy or easily startled?', pclScaleOptions, REQUIRED),
    radioField('pcl5_19', '19. Having difficulty concentrating?', pclScaleOptions, REQUIRED),
    radioField('pcl5_20', '20. Trouble falling or staying asleep?', pclScaleOptions, REQUIRED),
    ...clientSigns('By signing, I confirm that I completed this screening myself.'),
    heading(`${FOR_CLINICIAN}: scoring and interpretation`),
    paragraph('The clinician completes everything from here on. Clients leave it empty. Every item scores 0 to 4; the highest total is 80. The bands below are a guide, not official cut-offs.'),
    radioField('administration', 'Kind of administration', administrations),
    textField('score_b', 'Criterion B score (items 1 to 5)'),
    textField('score_c', 'Criterion C score (items 6 and 7)'),
    textField('score_d', 'Criterion D score (items 8 to 14)'),
    textField('score_e', 'Criterion E score (items 15 to 20)'),
    textField('total_score', 'Total score (0 to 80)'),
    radioField('interpretation', 'Score interpretation', interpretations),
    subheading('DSM-5 cluster thresholds'),
    paragraph('An item that scores 2 or more counts as a symptom that is present.'),
    radioField('cluster_b', 'Cluster B met (at least 1 of items 1 to 5 scores 2 or more)', yesNoOptions),
    radioField('cluster_c', 'Cluster C met (at least 1 of items 6 and 7 scores 2 or more)', yesNoOptions),
    radioField('cluster_d', 'Cluster D met (at least 2 of items 8 to 14 score 2 or more)', yesNoOptions),
    radioField('cluster_e', 'Cluster E met (at least 2 of items 15 to 20 score 2 or more)', yesNoOptions),
    radioField('clusters_all', 'All four thresholds met', yesNoOptions),
    subheading('Criterion A'),
    radioField('criterion_a', 'Exposure to a qualifying Criterion A event', criterionA),
    textField('criterion_a_event', 'Criterion A event: which one?'),
    heading(`${FOR_CLINICIAN}: differential diagnosis`),
    checkboxGroupField('differentials', 'Conditions to consider', differentials),
    heading(`${FOR_CLINICIAN}: complex trauma`),
    radioField('prolonged_trauma', 'History of prolonged or repeated interpersonal trauma', yesNoUnclear),
    checkboxGroupField('self_organization', 'Disturbances in self-organization present', selfOrganization),
    radioField('cptsd_assessment', 'Further assessment for complex PTSD indicated?', yesNoOptions),
    heading(`${FOR_CLINICIAN}: provisional diagnostic impression`),
    radioField('impression', 'Impression', impressions),
    textField('icd10_code', 'ICD-10 code (if any)'),
    textareaField('diagnostic_rationale', 'Diagnostic rationale'),
    heading(`${FOR_CLINICIAN}: trauma-informed treatment`),
    checkboxGroupField('treatments', 'Evidence-based treatments to consider', treatments),
    subheading('Stabilization'),
    checkboxGroupField('stabilization', 'Stabilization: assessed before trauma processing', stabilization),
    radioField('stabilization_required', 'Stabilization required before trauma processing?', yesNoOptions),
    textField('stabilization_plan', 'Stabilization before trauma processing: the plan'),
    subheading('Mandatory reporting'),
    radioField('reporting', 'Mandatory reporting: assessment completed', reporting),
    textField('report_agency', 'Mandatory report: agency'),
    dateField('report_date', 'Mandatory report: date'),
    textField('report_number', 'Mandatory report: number'),
    heading(`${FOR_CLINICIAN}: attestation`),
    ...clinicianAttests('I attest that I administered, scored and interpreted this screening, or supervised it, and that I considered my reporting duties.'),
  ],
})
