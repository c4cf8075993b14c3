/*
 * Defines one form that two people complete in turn. The client answers seven required items and
 * the difficulty question, then signs; after that the clinician scores, weighs other conditions
 * and attests. The FOR_CLINICIAN prefix marks the headings of the second part. Questions written
 * out in that part aren’t marked REQUIRED, because clients are told to leave it empty and couldn’t
 * complete the form otherwise. Shared pieces from the screening kit are placed among the elements,
 * and those that are lists are spread so that the elements stay one flat list.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, divider, heading, paragraph, richText, subheading } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  radioField,
  REQUIRED,
  symptomScaleOptions,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import {
  aboutScreening,
  administrationKind,
  clientSigns,
  clinicianAttests,
  difficultyQuestion,
  FOR_CLINICIAN,
} from '#main/formTemplates/kit/screening.ts'

/**
 * The bands meet without gap or overlap and cover the whole range: seven items worth 0 to 3 points
 * each give 0 to 21. Answers of 2, 2, 1, 1, 1, 2 and 1 add up to 10, which is “Moderate”, while 9
 * is still “Mild”. The total is a text field and the severity a separate radio question, so the
 * clinician enters both and has to keep them in agreement. The limits stand only in the labels; a
 * key such as “mild” doesn’t carry them.
 */
const severities = choices({
  minimal: 'Minimal (0 to 4)',
  mild: 'Mild (5 to 9)',
  moderate: 'Moderate (10 to 14)',
  severe: 'Severe (15 to 21)',
})

/**
 * The outcome of the clinician’s criteria check, kept apart from the severity because a score
 * alone is no diagnosis. A client can score 12, “Moderate”, and still end up as “not_met” or
 * “subthreshold”. “further” covers the case in which the clinician can’t decide yet, for example
 * when it isn’t known whether the worry has lasted six months.
 */
const criteria = choices({
  met: 'Criteria met; full diagnostic assessment done',
  not_met: 'Criteria not met',
  subthreshold: 'Subthreshold anxiety: clinically significant, but short of the full criteria',
  further: 'Further assessment needed',
})

/**
 * Offered as checkboxes, since several anxiety disorders can be present together and the clinician
 * is listing what to consider rather than settling on one. Leaving all of them empty is possible,
 * as the group isn’t marked REQUIRED. Ticking “panic” doesn’t open the panic supplement: that
 * section is part of the fixed list of elements, with a paragraph that says when to use it.
 */
const anxietyDisorders = choices({
  gad: 'Generalized anxiety disorder',
  panic: 'Panic disorder',
  social_anxiety: 'Social anxiety disorder',
  specific_phobia: 'Specific phobia',
  agoraphobia: 'Agoraphobia',
  separation_anxiety: 'Separation anxiety disorder',
})

/**
 * Each label joins a condition with a hint on what to ask, give or rule out, so the clinician sees
 * the next step while ticking. The hint on major depression points to the PHQ-9, whose results
 * have their own section further down. As checkboxes these can be combined with each other and
 * with the anxiety disorders listed before them.
 */
const otherConditions = choices({
  ptsd: 'PTSD: PCL-5 screening is indicated',
  ocd: 'OCD: ask about obsessions and compulsions',
  mdd: 'Major depression: often comorbid; give the PHQ-9 as well',
  bipolar: 'Bipolar disorder: ask about past mania or hypomania',
  adhd: 'ADHD: restlessness and poor concentration overlap',
  substance: 'Substance use: consider caffeine, stimulants and withdrawal',
  medical: 'A medical condition: consider thyroid, heart and lungs',
})

/**
 * The usual yes and no options would leave no answer for a client whose medical evaluation has
 * been done already, so this question has a list of its own with a third choice.
 */
const evaluations = choices({ yes: 'Yes', no: 'No', completed: 'Already completed' })

/**
 * Belongs to the combined summary and makes sense only when the PHQ-9 was given in the same
 * session. A radio question uses it, so one priority is recorded; “equal” is there so that the
 * clinician needn’t rank the two conditions.
 */
const priorities = choices({
  depression: 'Depression first',
  anxiety: 'Anxiety first',
  equal: 'Both equally',
  further: 'Further assessment needed',
})

// The items are free to reproduce and keep their published wording: reworded, the scores would mean nothing.
export const gad7AnxietyScreening = buildDocument({
  template_id: 'gad7-anxiety-screening',
  template_name: 'GAD-7 Anxiety Screening',
  category: 'Clinical Screening (Structure)',
  best_for:
    'The validated GAD-7, with clinician scoring, differential and comorbidity considerations, a panic supplement, a combined PHQ-9 and GAD-7 summary and tracking over time.',
  title: 'GAD-7 Generalized Anxiety Disorder Scale — Anxiety Screening',
  description:
    'The GAD-7 is a validated screening tool for anxiety. It screens mainly for generalized anxiety disorder, and also picks up panic disorder, social anxiety disorder and PTSD. A qualified clinician interprets the results.',
  submitLabel: 'Submit Screening',
  // oxfmt-ignore
  elements: [
    heading('About this screening'),
    ...aboutScreening,
    heading('Your answers'),
    paragraph('Over the last 2 weeks, how often have you been bothered by the following problems?'),
    radioField('gad7_1', '1. Feeling nervous, anxious or on edge', symptomScaleOptions, REQUIRED),
    radioField('gad7_2', '2. Not being able to stop or control worrying', symptomScaleOptions, REQUIRED),
    radioField('gad7_3', '3. Worrying too much about different things', symptomScaleOptions, REQUIRED),
    radioField('gad7_4', '4. Trouble relaxing', symptomScaleOptions, REQUIRED),
    radioField('gad7_5', '5. Being so restless that it is hard to sit still', symptomScaleOptions, REQUIRED),
    radioField('gad7_6', '6. Becoming easily annoyed or irritable', symptomScaleOptions, REQUIRED),
    radioField('gad7_7', '7. Feeling afraid as if something awful might happen', symptomScaleOptions, REQUIRED),
    divider(),
    difficultyQuestion,
    ...clientSigns('By signing, I confirm that I completed this questionnaire myself.'),
    heading(`${FOR_CLINICIAN}: scoring and interpretation`),
    paragraph('The clinician completes everything from here on. Clients leave it empty.'),
    administrationKind,
    textField('total_score', 'Total score (0 to 21)'),
    radioField('severity', 'Anxiety severity', severities),
    heading(`${FOR_CLINICIAN}: generalized anxiety disorder criteria (optional)`),
    richText(`<p>A GAD-7 score is not a diagnosis. For a provisional one, assess:</p>${bulletList(
      'excessive worry on most days for <strong>at least six months</strong>',
      'difficulty controlling the worry',
      '<strong>three or more</strong> of these: restlessness, fatigue, trouble concentrating, irritability, muscle tension, poor sleep',
      'clinically significant distress or impairment',
      'no better explanation by substances, a medical condition or another disorder',
    )}`),
    radioField('gad_criteria', 'Provisional assessment', criteria),
    heading(`${FOR_CLINICIAN}: differential and comorbidity considerations`),
    subheading('Anxiety disorders'),
    checkboxGroupField('anxiety_disorders', 'Anxiety disorders to consider', anxietyDisorders),
    subheading('Adjacent and comorbid conditions'),
    checkboxGroupField('other_conditions', 'Adjacent and comorbid conditions to consider', otherConditions),
    heading(`${FOR_CLINICIAN}: panic supplement`),
    paragraph('Ask these questions when panic disorder is suspected.'),
    radioField('panic_episodes', 'Sudden episodes of intense fear or discomfort in the past month?', yesNoOptions),
    textField('panic_count', 'Number of panic episodes in the past month'),
    textField('panic_last', 'Most recent panic episode'),
    radioField('panic_worry', 'Worry about further attacks, or behavior changed because of them?', yesNoOptions),
    textField('panic_worry_details', 'Worry about further attacks, or changed behavior: details'),
    heading(`${FOR_CLINICIAN}: somatic symptoms`),
    paragraph('Anxiety often shows in the body: a racing heart, shortness of breath, stomach trouble, headaches, muscle tension, dizziness or sweating.'),
    textareaField('somatic_symptoms', 'Somatic symptoms noted'),
    radioField('medical_evaluation', 'Medical evaluation recommended?', evaluations),
    heading(`${FOR_CLINICIAN}: combined PHQ-9 and GAD-7 summary`),
    paragraph('Complete this section when both screenings are given in the same session.'),
    textField('phq9_score', 'PHQ-9 score'),
    textField('phq9_severity', 'PHQ-9 severity'),
    textField('phq9_item9', 'PHQ-9 item 9 score'),
    textareaField('combined_impression', 'Combined clinical impression'),
    radioField('priority', 'Treatment priority', priorities),
    heading(`${FOR_CLINICIAN}: attestation`),
    ...clinicianAttests('I attest that I administered, scored and interpreted this GAD-7, or supervised it, and that I documented the follow-up that was indicated.'),
  ],
})
