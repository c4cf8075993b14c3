/*
 * Keeps the state of the steps form as pure functions. Edits and the start of a sending are
 * ignored while one is under way or done, whereas a result is taken at any time. Errors come from
 * two sources: the last refusal, kept in error, and the rules, which fieldErrors applies afresh to
 * the current text.
 */
import type { SendStepsAnswer, StepsCode } from '#shared/email/emailDomains.ts'

import { noteProblem, stepsAddress } from './sendStepsRules.ts'

/**
 * Caps on what the state holds, in UTF-16 units. The note's cap lies well above the 280 that may
 * be sent, so a long paste stays visible and is reported instead of being cut silently.
 */
const FIELD_MAX = { to: 320, note: 1000 }

export type StepsField = keyof typeof FIELD_MAX

export interface StepsState {
  to: string
  note: string
  busy: boolean
  error: StepsCode | null
  sent: boolean
  /** From the first attempt on, the address is checked as it is typed. */
  tried: boolean
}

export type StepsAction =
  | { type: 'edit'; field: StepsField; value: string }
  | { type: 'tried' }
  | { type: 'busy' }
  | { type: 'result'; result: SendStepsAnswer }

export const initialSteps: StepsState = { to: '', note: '', busy: false, error: null, sent: false, tried: false }

/** The field that the code is about; null for the form as a whole. */
export function fieldOf(code: StepsCode | null): StepsField | null {
  if (code === 'INVALID_ADDRESS' || code === 'RECIPIENT_REFUSED') return 'to'
  return code === 'note_too_long' || code === 'note_link' || code === 'note_html' ? 'note' : null
}

export function stepsReducer(state: StepsState, action: StepsAction): StepsState {
  if (action.type === 'tried') return { ...state, tried: true }
  if (action.type === 'result') {
    const { result } = action
    // Success also empties both fields; a refusal keeps them for another try.
    return result.ok ? { ...initialSteps, sent: true } : { ...state, busy: false, error: result.code }
  }
  // Must stay below the result branch: a result arrives while busy is true, and would be dropped
  // here.
  if (state.busy || state.sent) return state
  if (action.type === 'busy') return { ...state, busy: true, tried: true, error: null }
  const { field, value } = action
  // An edit clears only an error about the same field: typing a note leaves RECIPIENT_REFUSED
  // standing.
  const error = fieldOf(state.error) === field ? null : state.error
  return { ...state, [field]: value.slice(0, FIELD_MAX[field]), error }
}

export const canSendSteps = ({ busy, sent, note }: StepsState): boolean => !busy && !sent && !noteProblem(note)

/** What is wrong with each field as it now stands. */
export function fieldErrors({ to, note, error, tried }: StepsState): Record<StepsField, StepsCode | null> {
  const refused = (field: StepsField) => (fieldOf(error) === field ? error : null)
  return {
    to: refused('to') ?? (tried && !stepsAddress(to) ? 'INVALID_ADDRESS' : null),
    note: noteProblem(note) ?? refused('note'),
  }
}
