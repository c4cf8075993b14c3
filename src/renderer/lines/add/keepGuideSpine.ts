/*
 * Turns a request to bring a number in into rows for the steps column. Each row gets a state from
 * the progress flags and its position, and a summary from the request's own data. When the carrier
 * has sent the request back, the corrections decide instead of the position, and their words
 * replace the usual summary.
 */
import { formatLineNumber } from '#shared/clients/phone.ts'
import { formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

import type { StepRow } from './addLineSteps.ts'

/** What the steps column shows of a request to bring a number in. */
export interface GuidedPort {
  phone_number: string
  wireless: boolean
  toll_free: boolean
  details: { account_number_last4?: string | null; entity_name?: string | null }
  loa: { signed: boolean; stale: boolean; typed_name: string | null; signed_at: string | null } | null
  bill: { filename: string | null } | null
  corrections: { code: string; step: string | null; no_action: boolean }[]
}

export interface GuideProgress {
  sent: boolean
  /** The carrier sent the request back. */
  fixing: boolean
  sourceName: string | null
}

/**
 * Several codes share a word on purpose, since fixWords merges equal words into one.
 */
const FIX_WORD = new Map([
  ['PASSCODE_PIN_INVALID', 'Transfer PIN'],
  ['ACCOUNT_NUMBER_MISMATCH', 'Account number'],
  ['ACCOUNT_NUMBER_REQUIRED', 'Account number'],
  ['ACCOUNT_NUMBER_MISMATCH_OR_MISSING', 'Account number'],
  ['BTN_ATN_MISMATCH', 'Billing number'],
  ['LOCATION_MISMATCH', 'Service address'],
  ['POSTAL_CODE_MISMATCH', 'ZIP code'],
  ['ENTITY_NAME_MISMATCH', 'Name on the account'],
  ['AUTH_PERSON_MISMATCH', 'Signer'],
  ['UNAUTHORIZED_PERSON_SIGNATURE', 'Signer'],
  ['INVALID_OR_MISSING_INVOICE', 'Proof'],
  ['DOCUMENT_BLOCKED', 'Proof'],
  ['INVALID_OR_MISSING_LOA', 'Sign again'],
  ['INVALID_SIGNATURE_ON_THE_LOA', 'Sign again'],
])

/**
 * Gives an empty string when the step needs nothing, which the caller reads as no fix. Corrections
 * marked no_action are left out.
 */
function fixWords(key: string, { corrections, loa }: GuidedPort): string {
  const words = corrections
    .filter(({ step, no_action }) => step === key && !no_action)
    .map(({ code }) => FIX_WORD.get(code) ?? 'Details')
  // A stale signature counts only if no correction already names this step.
  return [...new Set(words)].join(', ') || (key === 'loa' && loa?.stale ? 'Sign again' : '')
}

function summaryOf(key: string, port: GuidedPort, { sent, fixing, sourceName }: GuideProgress): string | null {
  const { details, loa } = port
  switch (key) {
    case 'number':
      // A mobile number in the guide reads "(512) 555-0196 · mobile · can move"; the last part is
      // dropped once the carrier has sent the request back.
      return dots(
        formatLineNumber(port.phone_number),
        port.wireless ? 'mobile' : port.toll_free && 'toll-free',
        !fixing && 'can move',
      )
    case 'where':
      return sourceName
    case 'account':
      return details.account_number_last4 ? `Account ending ${details.account_number_last4}` : null
    case 'address':
      return details.entity_name ?? null
    case 'loa':
      if (!loa?.signed) return null
      // The trim removes the trailing space if the date comes out empty.
      if (fixing) return `Signed ${formatDate(Date.parse(loa.signed_at ?? ''), 'monthDay')}`.trim()
      return loa.typed_name ? `Signed by ${loa.typed_name}` : 'Signed'
    case 'bill':
      return port.bill?.filename ?? null
    // Covers the review step and any key without data of its own.
    default:
      return sent ? 'Sent' : null
  }
}

/** The steps column of the guide that brings a number in. `current` is -1 in the view of corrections. */
export function keepGuideSpine(
  steps: readonly { key: string; title: string }[],
  current: number,
  port: GuidedPort | null,
  progress: GuideProgress,
): StepRow[] {
  const { sent, fixing } = progress
  return steps.map(({ key, title }, index) => {
    const fix = fixing && port ? fixWords(key, port) : ''
    // With corrections current is -1, so comparing positions would pass no step. The number and
    // its source count as done instead.
    const passed = fixing ? key === 'number' || key === 'where' : index < current
    // The order sets priority: a sent request is done throughout, then a fix outranks a passed
    // step. Nothing is current while fixing.
    const state = sent ? 'done' : fix ? 'fix' : passed ? 'done' : !fixing && index === current ? 'current' : 'next'
    // Steps still ahead stay blank, even if the request already holds data for them.
    const shown = port && (fixing || sent || passed) ? summaryOf(key, port, progress) : null
    return { key, title, state, summary: fix ? `${fix} · fix` : shown }
  })
}
