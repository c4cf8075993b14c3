/*
 * Defines the order of the wizard's steps and the rules for moving through them. The step names
 * are derived from the list, so its order drives both the position of a step and the progress
 * count, while the fields and the outcome of earlier steps decide whether a step may be left.
 */
import { hasSomebody, isLongEnough, NOBODY, type LinePeople } from '#renderer/onboarding/number/numberRules.ts'
import { BuildingIcon, PhoneIcon, PhoneLineIcon, SettingsIcon, TeamIcon } from '#ui/icons/icons.ts'

export const STEPS = [
  { key: 'business', title: 'Business Info', description: 'Verify your practice', Icon: BuildingIcon },
  { key: 'number', title: 'Find a Number', description: 'Pick your phone number', Icon: PhoneIcon },
  { key: 'members', title: 'Assign Members', description: 'Set up your team', Icon: TeamIcon },
  { key: 'provision', title: 'Provision', description: 'Review & activate', Icon: PhoneLineIcon },
  { key: 'configure', title: 'Configure', description: 'Set up features', Icon: SettingsIcon },
] as const

/**
 * Taken from the list's literal keys, which "as const" preserves; adding an entry there widens
 * this union.
 */
export type WizardStep = (typeof STEPS)[number]['key']

/**
 * Counts from zero, so 'members' gives 2, which is also the number of steps before it.
 */
export const indexOfStep = (step: WizardStep): number => STEPS.findIndex(({ key }) => key === step)

export interface WizardFields {
  country: 'US' | 'CA'
  areaCode: string
  displayName: string
  people: LinePeople
}

export const NO_FIELDS: WizardFields = { country: 'US', areaCode: '', displayName: '', people: NOBODY }

/** Whether "Continue" leads on from the step. */
export function stepDone(
  step: WizardStep,
  { displayName, people }: Pick<WizardFields, 'displayName' | 'people'>,
  { business, number }: { business: boolean; number: string | null },
): boolean {
  if (step === 'business') return business
  if (step === 'number') return number !== null && isLongEnough(displayName)
  // 'provision' and 'configure' end up here as false: "Continue" does not lead on from them.
  return step === 'members' && hasSomebody(people)
}

/** The last step counts as done as soon as it is reached: all of it is optional. */
export const stepsDone = (step: WizardStep): number => (step === 'configure' ? STEPS.length : indexOfStep(step))
