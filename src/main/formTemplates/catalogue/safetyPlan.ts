/*
 * Builds the safety plan that a client and clinician write together, in eight steps from warning
 * signs to what could get in the way, followed by signatures. Small helpers produce the repeated
 * blocks, and the export spreads their results into one flat element list. Ids are made of a
 * prefix and a number, such as coping_3 or support_1_phone, so prefixes must differ between
 * blocks. What the plan can't do without is REQUIRED, such as the first entry of each group of
 * five, the first helper and the nearest emergency room; the other slots leave room without
 * forcing an answer.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { divider, heading, note, paragraph, subheading } from '#main/formTemplates/kit/content.ts'
import {
  addressField,
  checkboxGroupField,
  choices,
  consentField,
  dateField,
  nameField,
  OPTIONAL,
  phoneField,
  radioField,
  REQUIRED,
  signatureField,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'

/**
 * One radio answer says why the plan is being written or reviewed. It is REQUIRED, as the same
 * form serves a first plan and later updates, and the dates for creation and review further down
 * are separate fields for the same reason.
 */
const reviewTypes = choices({
  initial: 'Initial plan',
  routine: 'Routine update',
  post_crisis: 'Update after a crisis',
  pre_discharge: 'Before discharge',
  termination: 'Review at the end of treatment',
})

/**
 * The three lists of steps feed separate checkbox groups in step 6, so a client can combine
 * measures, for example a trigger lock with ammunition stored apart. None of the groups is
 * REQUIRED, because a client may have no firearms, medications or sharps at all.
 */
const firearmSteps = choices({
  store_outside: 'Store them outside my home',
  trigger_lock: 'Use a trigger lock',
  transfer: 'Hand them over to someone I trust',
  ammo_separate: 'Store the ammunition apart',
})

/**
 * Keys have to be unique within one list, not across lists. give_trusted appears here and again
 * under sharps, with a label of its own in each; the field ids medications and sharps keep the two
 * answers apart.
 */
const medicationSteps = choices({
  give_trusted: 'Have someone I trust keep them',
  reduce_quantity: 'Get smaller quantities at a time',
  lock_box: 'Use a lock box',
})

const sharpSteps = choices({
  remove_home: 'Take them out of my home',
  store_away: 'Store them out of reach',
  give_trusted: 'Give them to someone I trust',
})

/** Five boxes, of which only the first must be filled in. */
const five = (id: string, label: string): FormElement[] =>
  [1, 2, 3, 4, 5].map((number) => ({
    ...textareaField(`${id}_${number}`, `${label} ${number}`, number === 1),
    rows: 2,
  }))

/** An answer is also read without the headings around its question, so each label says whose it is. */
const person = (id: string, who: string, number: number, required = OPTIONAL): FormElement[] => [
  nameField(`${id}_${number}_name`, `${who} ${number}: name`, required),
  textField(`${id}_${number}_relationship`, `${who} ${number}: relationship to me`),
  phoneField(`${id}_${number}_phone`, `${who} ${number}: phone`, required),
]

/**
 * Shares its id prefix with person('support', …): number 1 gives support_1_knows next to
 * support_1_name and support_1_phone, so a helper's answers stay recognizable as a set. The label
 * names the helper by number, because the answer must make sense on its own. The element list puts
 * the call right after the helper it asks about, and the number passed must match that helper's.
 * It returns one element and not an array, so it is placed in the list without a spread, unlike
 * five and person.
 */
const knowsPlan = (number: number) =>
  radioField(`support_${number}_knows`, `Does helper ${number} know about this plan?`, yesNoOptions)

/** Takes short numbers as well, such as 988. */
const crisisPhone: FormElement = {
  ...phoneField('local_crisis_phone', 'Phone of the local crisis line'),
  format: { kind: 'phone', country: 'US', mask: '##########', allow_incomplete: true },
}

// The steps follow the published intervention. Its authors' own template may not be reproduced, so all words are ours.
export const safetyPlan = buildDocument({
  template_id: 'safety-plan',
  template_name: 'Safety Plan',
  category: 'Ongoing Treatment',
  best_for:
    'Based on the Stanley-Brown Safety Planning Intervention: warning signs, coping on one’s own, social contacts, people to ask for help, crisis resources, safer surroundings, reasons for living, barriers and reviews.',
  title: 'Safety Plan',
  description:
    'This plan is yours. You made it with your clinician, to recognize a crisis and get through it safely. Keep it at hand and review it regularly.',
  submitLabel: 'Submit Safety Plan',
  // oxfmt-ignore
  elements: [
    heading('About this plan'),
    radioField('review_type', 'Type of review', reviewTypes, REQUIRED),
    nameField('client_name', 'Your name'),
    dateField('birth_date', 'Date of birth'),
    textField('client_id', 'Client ID or chart number'),
    textField('diagnoses', 'Current diagnoses'),
    textField('phq9_score', 'Current PHQ-9 score'),
    textField('pcl5_score', 'Current PCL-5 score'),
    textField('risk_level', 'Risk level at the last assessment'),
    dateField('created_on', 'Date created', REQUIRED),
    dateField('reviewed_on', 'Date last reviewed or updated'),
    heading('Step 1: My warning signs'),
    paragraph('These thoughts, feelings, situations and habits tell me that a crisis may be coming.'),
    ...five('warning_sign', 'Warning sign'),
    heading('Step 2: What I can do on my own'),
    paragraph('I can do these things by myself to take my mind off my problems.'),
    ...five('coping', 'Coping strategy'),
    heading('Step 3: People and places that distract me'),
    paragraph('If that isn’t enough, I spend time with these people or go to these places. I don’t have to talk about the crisis.'),
    ...person('social', 'Person', 1),
    ...person('social', 'Person', 2),
    ...person('social', 'Person', 3),
    textareaField('places', 'Places where I can be among people'),
    heading('Step 4: People I can ask for help'),
    paragraph('If I still feel unsafe, I tell one of these people that I am in a crisis.'),
    ...person('support', 'Helper', 1, REQUIRED),
    knowsPlan(1),
    ...person('support', 'Helper', 2),
    knowsPlan(2),
    ...person('support', 'Helper', 3),
    textareaField('asking_words', 'What I can say to ask for help, in my own words'),
    heading('Step 5: Professionals and crisis services'),
    paragraph('If the people around me can’t help, or I am in danger, I contact a professional or a crisis line. I can do this at any time.'),
    subheading('My clinician'),
    textField('contact_clinician', 'My clinician’s name'),
    phoneField('contact_phone', 'My clinician’s phone'),
    textField('contact_portal', 'Secure portal or messages'),
    textField('contact_hours', 'My clinician’s available hours'),
    textField('contact_after_hours', 'What to do outside my clinician’s hours'),
    subheading('Crisis lines'),
    note('warning', '988 Suicide & Crisis Lifeline: call or text 988, 24 hours a day\nCrisis Text Line: text HOME to 741741, 24 hours a day\nVeterans Crisis Line: call 988 and press 1, or text 838255\nThe Trevor Project, for LGBTQ+ youth: 1-866-488-7386\nTrans Lifeline, limited hours: 1-877-565-8860\nEmergency: 911'),
    textField('local_crisis_line', 'Local crisis line'),
    crisisPhone,
    subheading('Emergency care near me'),
    textField('emergency_room', 'Nearest emergency room', REQUIRED),
    addressField('emergency_room_address', 'Address of the emergency room'),
    phoneField('emergency_room_phone', 'Phone of the emergency room'),
    textField('urgent_care', 'Psychiatric urgent care or crisis stabilization (if available)'),
    heading('Step 6: Making my surroundings safer'),
    paragraph('The most intense part of a crisis often passes quickly. Distance from lethal means gives it time to pass, and saves lives.'),
    textareaField('means', 'Means that could be a risk for me'),
    subheading('My plan to keep them out of reach'),
    checkboxGroupField('firearms', 'Firearms', firearmSteps),
    checkboxGroupField('medications', 'Medications', medicationSteps),
    checkboxGroupField('sharps', 'Sharps or other implements', sharpSteps),
    textField('means_other', 'Other means, and what I will do about them'),
    nameField('means_holder_name', 'Person who holds or secures the means: name', OPTIONAL),
    textField('means_holder_relationship', 'Person who holds or secures the means: relationship to me'),
    phoneField('means_holder_phone', 'Person who holds or secures the means: their phone'),
    dateField('means_by', 'I will secure the means by'),
    heading('Step 7: My reasons for living'),
    paragraph('These people, plans and beliefs matter to me, even when it is hard to feel it.'),
    ...five('reason', 'Reason'),
    textareaField('reason_person', 'Someone who would be devastated to lose me'),
    textareaField('reason_future', 'Something I look forward to'),
    textareaField('reason_value', 'A value or belief that matters deeply to me'),
    heading('Step 8: One thing that makes this plan hard to follow'),
    textareaField('barrier', 'What could get in the way of this plan most?'),
    textareaField('barrier_answer', 'What can I do in advance about what could get in the way?'),
    heading('Signatures'),
    consentField('confirms_part', 'I took part in making this plan.'),
    consentField('confirms_steps', 'I understand its steps.'),
    consentField('confirms_follow', 'I will follow it when I notice warning signs or feel in danger.'),
    consentField('confirms_means', 'I will take the steps that I chose in step 6.'),
    consentField('confirms_update', 'I may update this plan with my clinician at any time.'),
    consentField('confirms_copy', 'My clinician gives me a copy of this plan.'),
    divider(),
    nameField('signer_name', 'Your printed name'),
    dateField('signed_on', 'Date of the signature', REQUIRED),
    signatureField('signature', 'Your signature'),
    divider(),
    subheading('Parent or guardian (if the client is a minor)'),
    nameField('guardian_name', 'Name of the parent or guardian', OPTIONAL),
    textField('guardian_relationship', 'Parent’s or guardian’s relationship to the client'),
    dateField('guardian_signed_on', 'Date of the parent’s or guardian’s signature'),
    signatureField('guardian_signature', 'Signature of the parent or guardian', OPTIONAL),
    divider(),
    subheading('For your clinician'),
    paragraph('By entering their name, the clinician confirms that the plan was made together and reviewed with the client, and that the client gets a copy.'),
    textField('clinician_name', 'Clinician’s name and credentials'),
    dateField('clinician_signed_on', 'Date of the clinician’s signature'),
  ],
})
