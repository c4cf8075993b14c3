/*
 * Turns one correction from a carrier into help: what to do, where to do it and why. `fixHelp`
 * sorts the correction by its code and prefers the advice in the carrier's `fixes`, falling back
 * to general wording or the service's own `fix`. The result either offers a field to type in on
 * the spot or points to a step of the form. `fixRows` calls it once per correction and uses the
 * named fields to tell whether the practice has already acted.
 */
import type { PortCorrection } from '#shared/lines/porting.ts'

import { carrierOf, itemForField } from './guideFor.ts'
import type { GuideField, GuideItem, PortingGuide } from './guideParts.ts'
import type { GuideStepKey } from './guideSteps.ts'

/** A field whose corrected value is typed beside the correction. */
export type FixField = 'pin' | 'account_number' | 'btn'

export interface FixHelp {
  how: string
  /** Its pictures stand beside the advice. */
  item: GuideItem | null
  /**
   * Set only where a single value puts things right. In what `fixHelp` returns, `inline` and
   * `goTo` are never both set, though both can be null.
   */
  inline: { field: FixField; label: string; placeholder: string } | null
  goTo: {
    step: GuideStepKey
    label: string
    /** The request's fields that it is about. */
    fields: readonly string[]
  } | null
  /** Why it needs the practice. */
  reason: string
}

export interface FixOptions {
  /** As `carrierLabel` names it. */
  carrier: string
  /** The day on which the carrier sent the request back. */
  repliedOn: string | null
  /**
   * When null, the advice leaves out the clause on when the PIN was made.
   */
  pinSavedAt: string | null
  fmtDate: (iso: string) => string
}

// The carriers' rejection codes.
const PIN_CODES = new Set(['PASSCODE_PIN_INVALID'])
const ACCOUNT_CODES = new Set([
  'ACCOUNT_NUMBER_MISMATCH',
  'ACCOUNT_NUMBER_REQUIRED',
  'ACCOUNT_NUMBER_MISMATCH_OR_MISSING',
])
const ADDRESS_CODES = new Set(['LOCATION_MISMATCH', 'POSTAL_CODE_MISMATCH'])
const SIGNER_CODES = new Set(['AUTH_PERSON_MISMATCH', 'UNAUTHORIZED_PERSON_SIGNATURE'])
const PROOF_CODES = new Set(['INVALID_OR_MISSING_INVOICE', 'DOCUMENT_BLOCKED'])
const LOA_CODES = new Set(['INVALID_OR_MISSING_LOA', 'INVALID_SIGNATURE_ON_THE_LOA'])

/**
 * `fields` has to use the names that appear in `changes_since_exception`, because `fixRows`
 * compares the two to mark a row as changed. `satisfies` checks the shape but keeps the literal
 * keys, so `GO_TO[step]` stays typed.
 */
const GO_TO = {
  account: {
    step: 'account',
    label: 'Change the account details',
    fields: ['account_number', 'pin', 'btn', 'carrier_name'],
  },
  name: { step: 'address', label: 'Change the name', fields: ['entity_name'] },
  address: { step: 'address', label: 'Change the address', fields: ['service_address'] },
  signer: { step: 'address', label: 'Change the signer', fields: ['auth_person_name', 'auth_person_title'] },
  loa: { step: 'loa', label: 'Sign the letter again', fields: ['loa'] },
  bill: { step: 'bill', label: 'Upload new proof', fields: ['bill'] },
} as const satisfies Record<string, FixHelp['goTo']>

export const SIGN_AGAIN = GO_TO.loa

/**
 * Begins with a comma because it continues a sentence on how long PINs last; without a date the
 * sentence simply ends.
 */
const madeOn = (iso: string | null, fmtDate: FixOptions['fmtDate']): string =>
  iso ? `, and yours was made on ${fmtDate(iso)}` : ''

/**
 * For codes that have no branch of their own. Any step other than the three named ones, not just
 * "bill", leads to the upload of proof.
 */
function goToStep(step: string | null): FixHelp['goTo'] {
  if (!step) return null
  return step === 'account' || step === 'address' || step === 'loa' ? GO_TO[step] : GO_TO.bill
}

/** How to put right what a carrier sent back, in the words of that carrier. Without a guide, the service's advice stands. */
export function fixHelp(guide: PortingGuide | null, correction: PortCorrection, options: FixOptions): FixHelp {
  const { code, fix } = correction
  const { carrier, repliedOn, pinSavedAt, fmtDate } = options
  // Empty both without a guide and for a carrier that has no `fixes`, so the branches below can
  // read its keys without checking.
  const fixes = (guide && carrierOf(guide).fixes) ?? {}
  const itemFor = (field: GuideField) => (guide && itemForField(guide, field)?.item) ?? null
  // The base that each branch spreads and then overrides. A branch that leaves out `how` or
  // `reason` therefore keeps the service's advice and the plain "replied" reason.
  const help: FixHelp = {
    how: fix,
    item: null,
    inline: null,
    goTo: null,
    reason: `${carrier} replied${repliedOn ? ` ${repliedOn}` : ''}`,
  }

  if (PIN_CODES.has(code)) {
    // Each part falls back by itself: a carrier may give only `how`, as Vonage does, and still get
    // "PIN" as label and placeholder.
    const { label = 'PIN', placeholder = 'PIN', how } = fixes.pin ?? {}
    return {
      ...help,
      how: how?.(madeOn(pinSavedAt, fmtDate)) ?? fix,
      item: itemFor('pin'),
      inline: { field: 'pin', label, placeholder },
    }
  }
  if (ACCOUNT_CODES.has(code)) {
    const inline = { field: 'account_number', label: 'Account number', placeholder: 'Account number' } as const
    return { ...help, how: fixes.accountNumber ?? fix, item: itemFor('account_number'), inline }
  }
  if (code === 'BTN_ATN_MISMATCH') {
    const inline = { field: 'btn', label: 'Billing telephone number', placeholder: '(512) 555-0199' } as const
    return { ...help, item: itemFor('btn'), inline }
  }
  if (code === 'ENTITY_NAME_MISMATCH') {
    // A carrier can have `onFile` with an address but no name, so the name is looked up separately
    // and otherwise has to be asked for. Changing it also means signing again, which `fromCarrier`
    // adds.
    return {
      ...help,
      how: fromCarrier(fixes.onFile?.name ?? askFor('name', carrier)),
      goTo: GO_TO.name,
      reason: `${carrier} has a different name on the account`,
    }
  }
  if (ADDRESS_CODES.has(code)) {
    return {
      ...help,
      how: fromCarrier(fixes.onFile?.address ?? askFor('service address', carrier)),
      goTo: GO_TO.address,
      reason: `${carrier} has a different address for this number`,
    }
  }
  if (SIGNER_CODES.has(code)) {
    return { ...help, how: fixes.signer ?? fix, item: itemFor('signer'), goTo: GO_TO.signer }
  }
  if (PROOF_CODES.has(code)) {
    // Picks the article by first letter: "an AT&T bill", "a Verizon bill". U is left out of the
    // pattern, so such names get "a".
    const bill = `Upload ${/^[aeio]/i.test(carrier) ? 'an' : 'a'} ${carrier} bill from the last 30 days that shows this number, or a screenshot of your online account showing it.`
    return { ...help, how: fixes.proof ?? bill, item: itemFor('proof'), goTo: GO_TO.bill }
  }
  if (LOA_CODES.has(code)) return { ...help, goTo: GO_TO.loa }

  const call = `Needs a call to ${carrier}`
  if (code === 'PHONE_NUMBER_HAS_SPECIAL_FEATURE') {
    // The advice on DSL, alarms and faxes is for landlines only. The local phone company counts as
    // one whatever its variant; other sources need the variant "landline".
    const isLandline = guide?.source === 'local_phone_company' || guide?.variant === 'landline'
    const features = `Ask ${carrier} about DSL, an alarm or a fax on the line: they have to come off before the number can move. Then tell the transfer team below.`
    return { ...help, how: isLandline ? features : fix, reason: call }
  }
  // An unknown code still gives usable help: the service's advice, plus a link if the correction
  // names a step. `carrier_action` changes only the reason.
  return { ...help, goTo: goToStep(correction.step), reason: correction.carrier_action ? call : help.reason }
}

/**
 * Has no full stop, because `fromCarrier` carries the sentence on with ", then change it…". The
 * `onFile` texts have to end the same way.
 */
const askFor = (what: string, carrier: string) =>
  `Ask ${carrier} for the ${what} on the account (they may call it the customer service record)`

const fromCarrier = (source: string) => `${source}, then change it in Address and signer. You’ll sign the letter again.`
