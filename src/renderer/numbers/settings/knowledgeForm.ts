/*
 * Turns stored practice knowledge into a form whose picked fields are all present, and helps edit
 * its clinician rows. knowledgeForm passes each field through a reader for its kind and the two
 * record lists through clinicianOf or answerOf. The remaining helpers split typed specialties and
 * work out which member names a row may offer.
 */
import type { PracticeAnswer, PracticeKnowledge } from '#shared/practice/receptionist.ts'
// The practice's knowledge as the form edits it.
import { isRecordObject, listOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'

export type Clinician = NonNullable<PracticeKnowledge['therapist_bios']>[number]

export type KnowledgeForm = Required<
  Pick<
    PracticeKnowledge,
    | 'practice_name'
    | 'phone'
    | 'website'
    | 'address'
    | 'services'
    | 'insurance_accepted'
    | 'therapist_bios'
    | 'system_prompt'
    | 'faqs'
    | 'custom_info'
  >
>

/** An answer keeps what else is stored of it, such as its mark for the website chat. */
const answerOf = (entry: Record<string, unknown>): PracticeAnswer => ({
  ...entry,
  question: textOf(entry.question),
  answer: textOf(entry.answer),
})

/**
 * The spread must come first: the values read below then replace the stored ones, while other
 * stored keys survive.
 */
const clinicianOf = (entry: Record<string, unknown>): Clinician => ({
  ...entry,
  name: textOf(entry.name),
  title: textOf(entry.title),
  specialties: textsIn(entry.specialties),
})

export function knowledgeForm(stored: PracticeKnowledge): KnowledgeForm {
  // Entries that are not records are dropped before mapping, so a position in the form can differ
  // from the stored one.
  const records = (value: unknown) => listOf(value).filter(isRecordObject).map(recordOf)
  return {
    practice_name: textOf(stored.practice_name),
    phone: textOf(stored.phone),
    website: textOf(stored.website),
    address: textOf(stored.address),
    services: textsIn(stored.services),
    insurance_accepted: textsIn(stored.insurance_accepted),
    therapist_bios: records(stored.therapist_bios).map(clinicianOf),
    system_prompt: textOf(stored.system_prompt),
    faqs: records(stored.faqs).map(answerOf),
    custom_info: textOf(stored.custom_info),
  }
}

/**
 * Blank pieces are dropped: "anxiety, , trauma," gives two specialties.
 */
export const specialtiesIn = (text: string): string[] =>
  text
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean)

/** The members' names that no other entry uses, and the entry's own. */
export function nameOptions(members: readonly string[], clinicians: readonly Clinician[], own: number): string[] {
  // The entry's own name is left out of the taken ones. With members Ann and Ben used by rows 0
  // and 1, row 0 is offered Ann but not Ben.
  const taken = clinicians.flatMap(({ name }, index) => (index === own ? [] : name))
  const free = members.filter((name) => !taken.includes(name))
  const name = clinicians[own]?.name
  // A name that is no member's is appended, so that the row's current value remains among its
  // options.
  return name && !members.includes(name) ? [...free, name] : free
}
