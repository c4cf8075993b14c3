/*
 * Turns untyped answers into a payments capability and a consent script. The capability falls back
 * field by field to closed values, while a consent script that fails one check is dropped whole as
 * null.
 */
import { isWordingId } from '#shared/lines/textingConsent.ts'
import {
  PAYMENTS_ACTIONS,
  PAYMENTS_STATES,
  type ConsentScript,
  type PaymentsCapability,
} from '#shared/practice/payments.ts'
import { oneOf, recordOf } from '#shared/values/read.ts'

import { timeTextOrNull } from './paymentsReaders.ts'

const SCRIPT_LENGTH = 2000

export function capabilityOf(raw: unknown): PaymentsCapability {
  const record = recordOf(raw)
  const state = oneOf(PAYMENTS_STATES, record.state) ?? 'unavailable'
  // Only a literal true opens a flag, so "true" or 1 counts as false. An unrecognised state has
  // already become 'unavailable' here, which closes the actions and evidence_pdf whatever the
  // record says.
  const allowed = (flag: unknown) => flag === true && state !== 'unavailable'
  const actions = PAYMENTS_ACTIONS.map((action) => [action, allowed(recordOf(record.actions)[action])])
  return {
    state,
    actions: Object.fromEntries(actions) as PaymentsCapability['actions'],
    read_only_until: timeTextOrNull(record.read_only_until),
    ...(allowed(record.evidence_pdf) && { evidence_pdf: true }),
  }
}

export function consentScriptOf(raw: unknown): ConsentScript | null {
  const { version, text, covers_payments } = recordOf(raw)
  const readable = typeof text === 'string' && text !== '' && text.length <= SCRIPT_LENGTH
  return isWordingId(version) && readable && typeof covers_payments === 'boolean'
    ? { version, text, covers_payments }
    : null
}
