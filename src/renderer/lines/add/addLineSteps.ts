/*
 * Defines the steps of adding a line and derives from a draft what the steps column, the heading
 * and the Next check need. The order of NEW_LINE_STEPS drives it: a step's index decides whether
 * it is passed, current or still to come, and gives its number in the heading. The functions are
 * pure, so callers pass the current step and a fresh draft each time.
 */
import { dots } from '#shared/values/words.ts'

export interface StepRow {
  key: string
  title: string
  summary: string | null
  /** "problem": the last failure points at this step. "fix": a carrier's correction does. */
  state: 'done' | 'current' | 'next' | 'problem' | 'fix'
}

export const NEW_LINE_STEPS = [
  {
    key: 'for',
    title: 'What it’s for',
    heading: 'What’s this line for?',
    intro: 'Give it a name only your team sees, say whose line it is, then choose how you want to get the number.',
  },
  {
    key: 'number',
    title: 'Pick a number',
    heading: 'Pick a number',
    intro: 'Calls you make and texts you send from this line show this number.',
  },
  {
    key: 'e911',
    title: '911 address',
    heading: '911 address',
    intro: 'Where this line’s phones are. 911 services send help here if someone calls 911 from it.',
  },
  { key: 'who', title: 'Who answers', heading: 'Who answers?', intro: 'Everyone you choose rings at the same time.' },
  { key: 'review', title: 'Review', heading: 'Review and add', intro: null },
] as const

/**
 * Derived from the list, so a new step also demands its entry in the summaries record below.
 */
export type StepKey = (typeof NEW_LINE_STEPS)[number]['key']

export const HOW_CHOICES = [
  { value: 'new', label: 'New number', description: 'Pick a number and start taking calls right away.' },
  {
    value: 'keep',
    label: 'Keep my number',
    description: 'Move the number your clients know from its carrier to Kivo. Usually takes 1–3 weeks.',
  },
  {
    value: 'forward',
    label: 'Forward my number',
    description: 'Your number stays with your phone company and forwards its calls to Kivo.',
  },
] as const

export type How = (typeof HOW_CHOICES)[number]['value']

const HOW_WORD: Record<How, string> = { new: 'new number', keep: 'keep my number', forward: 'forward my number' }

/**
 * Holds text for display, not ids or dialable numbers: number can read "(512) 555-0196 · Austin,
 * TX".
 */
export interface NewLineDraft {
  how: How
  name: string
  /** The owner's name; null for a shared line. */
  owner: string | null
  number: string | null
  forwardedFrom: string | null
  /** Null while no address is set; undefined while the practice's addresses aren't known. */
  e911: string | null | undefined
  tollFree: boolean
  who: string
  problem: StepKey | null
}

/**
 * Combines position with problems: the 911 step is flagged without any failed order if it was
 * passed with no address.
 */
export function newLineSpine(current: StepKey, draft: NewLineDraft): StepRow[] {
  const { name, number, forwardedFrom, e911, tollFree } = draft
  // A shared line named "Intake" with a new number reads "Intake · new number". A blank name gives
  // null, so the way of getting a number isn't shown alone.
  const summaries: Record<StepKey, string | null> = {
    for: name.trim() ? dots(name.trim(), draft.owner && 'direct line', HOW_WORD[draft.how]) : null,
    number: forwardedFrom ? `${number ?? 'No number yet'} · from ${forwardedFrom}` : number,
    e911: tollFree ? 'Uses your local number' : e911 === null ? 'Not set yet' : (e911 ?? null),
    who: draft.who,
    review: null,
  }
  const at = NEW_LINE_STEPS.findIndex(({ key }) => key === current)
  return NEW_LINE_STEPS.map(({ key, title }, index) => {
    const passed = index < at
    // Only null counts as missing. Undefined means that the addresses aren't known, which is no
    // reason to warn.
    const flagged = draft.problem === key || (key === 'e911' && passed && !tollFree && e911 === null)
    // Later steps are "next" even when flagged, and a flag outranks both done and current. At
    // "who" (index 3) with no address, "e911" (index 2) is a problem and "review" (index 4) is
    // next.
    const state = index > at ? 'next' : flagged ? 'problem' : passed ? 'done' : 'current'
    // The first step shows its summary even while current, so the name appears as it is typed.
    return { key, title, state, summary: passed || key === 'for' ? summaries[key] : null }
  })
}

export function newStepHead(step: StepKey, { how, tollFree }: NewLineDraft) {
  const index = NEW_LINE_STEPS.findIndex(({ key }) => key === step)
  const { heading, intro } = NEW_LINE_STEPS[index] ?? NEW_LINE_STEPS[0]
  // The index starts at 0, so "number" at index 1 reads "Step 2 of 5".
  return {
    eyebrow: `Step ${index + 1} of ${NEW_LINE_STEPS.length}`,
    heading: step === 'number' && how === 'forward' ? 'Your number and the new one' : heading,
    intro: step === 'e911' && tollFree ? null : intro,
  }
}

/**
 * Only the first two steps can hold the user back. A missing 911 address is flagged in the column
 * but doesn't block.
 */
export function newStepReady(step: StepKey, { how, name, number, forwardedFrom }: NewLineDraft): boolean {
  if (step === 'for') return name.trim().length >= 2
  // Forwarding needs both numbers, the new one and the old one that parsed.
  return step !== 'number' || (number !== null && (how !== 'forward' || forwardedFrom !== null))
}

/** The step at which a refusal with this code can be put right. */
export function problemStepForError(code: string | null): StepKey {
  if (code === 'NUMBER_UNAVAILABLE' || code === 'INVALID_FORWARDED_FROM') return 'number'
  // A null code, like an unrecognised one, falls to the review step, where any error is shown.
  return code?.startsWith('E911_') ? 'e911' : 'review'
}
