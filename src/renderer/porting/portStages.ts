/*
 * Turns the record of a number being transferred to Kivo into what the screens show: labels,
 * wizard steps, sentences, list rows and error texts. Most of it branches on the request's
 * `stage`; `missing` decides what a draft still needs, and `corrections` what a returned request
 * needs. Carrier names pass through `carrierLabel`, so the sentence and the row name the carrier
 * alike. The functions keep no state and change no record.
 */
import { routeE911Gate } from '#renderer/data/reading/apiErrorMessage.ts'
import { FAILURE_COPY, failureOf } from '#renderer/data/reading/failure.ts'
import { isPortFinished, type PortCorrection, type PortRecord, type PortStage } from '#shared/lines/porting.ts'
import { DAY_MS, formatDate } from '#shared/time/day.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { oneOf } from '#shared/values/read.ts'
import { dots, lowerFirst } from '#shared/values/words.ts'

export interface StageInfo {
  label: string
  tone: 'neutral' | 'progress' | 'attention' | 'success' | 'closed'
  /** The current step of `TRACK_STEPS`; -1 for a request that isn't moving. */
  track: number
}

/**
 * Being a `Record` over `PortStage`, this fails to compile when a stage has no entry. A returned
 * request keeps track 0, as it is still with the carrier.
 */
export const STAGE_INFO: Readonly<Record<PortStage, StageInfo>> = {
  draft: { label: 'Not sent yet', tone: 'neutral', track: -1 },
  with_carrier: { label: 'With your carrier', tone: 'progress', track: 0 },
  needs_corrections: { label: 'Needs your attention', tone: 'attention', track: 0 },
  corrections_sent: { label: 'Corrections sent', tone: 'progress', track: 0 },
  date_set: { label: 'Transfer date set', tone: 'progress', track: 1 },
  finishing: { label: 'Setting up your line', tone: 'progress', track: 2 },
  done: { label: 'Live on Kivo', tone: 'success', track: 3 },
  cancelling: { label: 'Cancelling', tone: 'closed', track: -1 },
  cancelled: { label: 'Cancelled', tone: 'closed', track: -1 },
  expired: { label: 'Expired', tone: 'closed', track: -1 },
}

/**
 * `track` in `STAGE_INFO` is an index into this list, so adding or reordering steps means changing
 * those numbers too.
 */
export const TRACK_STEPS = ['Sent to carrier', 'Transfer date set', 'Number moves', 'Live'] as const

/** The steps of bringing a number in. */
export const WIZARD_STEPS = [
  { key: 'number', title: 'Your number', description: 'Can it move?' },
  { key: 'account', title: 'Carrier account', description: 'Account and PIN' },
  { key: 'address', title: 'Address and signer', description: 'As on your bill' },
  { key: 'loa', title: 'Authorization', description: 'Sign the letter' },
  { key: 'bill', title: 'Recent bill', description: 'Upload a copy' },
  { key: 'review', title: 'Review and send', description: 'Check everything' },
] as const

export type WizardStep = (typeof WIZARD_STEPS)[number]['key']

export const SAVED = 'Saved as you go. You can close this and come back.'
export const NOTE_UNSENT = 'Your note may not have reached the transfer team.'

/** What the service may miss, by the step that asks for it. */
const ASKED_AT: Readonly<Record<WizardStep, readonly string[]>> = {
  number: [],
  account: ['carrier_name', 'account_number', 'pin', 'btn', 'other_numbers_stay', 'new_billing_phone_number'],
  address: ['entity_name', 'auth_person_name', 'service_address'],
  loa: ['loa', 'loa_expired'],
  bill: ['bill'],
  review: [],
}

/**
 * One missing field is enough. `number` and `review` ask for nothing, so they are never missing
 * anything, and a field that `ASKED_AT` doesn't list belongs to no step.
 */
export const isMissingAt = (step: WizardStep, { missing }: Pick<PortRecord, 'missing'>): boolean =>
  ASKED_AT[step].some((field) => missing.includes(field))

/**
 * Null when the correction names no step or one that the wizard doesn't have.
 */
const stepKey = ({ step }: PortCorrection) =>
  oneOf(
    WIZARD_STEPS.map(({ key }) => key),
    step,
  )

/** The step at which a request is opened again. */
export function resumeStep(port: PortRecord): WizardStep {
  // Takes the first usable step in the order of the corrections, not of the wizard, and counts
  // those with `no_action` too. `missing` plays no part once the request was sent back.
  if (port.stage === 'needs_corrections') return port.corrections.map(stepKey).find((step) => step !== null) ?? 'review'
  // Here the wizard's order decides: with `bill` and `loa_expired` missing, the request opens at
  // `loa`.
  return WIZARD_STEPS.find(({ key }) => isMissingAt(key, port))?.key ?? 'review'
}

export function stepsNeedingFix(port: PortRecord | null): ReadonlySet<WizardStep> {
  // Also covers a null port. In other stages, old corrections or a stale letter mark no step.
  if (port?.stage !== 'needs_corrections') return new Set()
  const steps = port.corrections.flatMap((correction) => stepKey(correction) ?? [])
  // A stale letter needs signing again even if no correction mentions it. The set keeps `loa`
  // single when one does.
  return new Set([...steps, ...(port.loa?.stale ? (['loa'] as const) : [])])
}

/** What the practice itself has to correct. */
export const actionableCorrections = ({ corrections }: Pick<PortRecord, 'corrections'>): PortCorrection[] =>
  corrections.filter(({ no_action }) => !no_action)

/**
 * The first matching pattern wins, so order matters where a name could fit two. Keep the `g` flag
 * off: `test` would then remember its position between calls and miss matches.
 */
const CARRIER_NAMES: readonly [name: string, pattern: RegExp][] = [
  ['Verizon', /verizon|cellco/i],
  [
    'AT&T',
    /at&t|at & t|cingular|southwestern bell|pacific bell|bellsouth|(illinois|ohio|michigan|indiana|wisconsin|nevada) bell/i,
  ],
  ['T-Mobile', /t-mobile|tmobile|omnipoint|metropcs|metro pcs/i],
  ['Comcast (Xfinity)', /comcast|xfinity/i],
  ['Spectrum', /charter|spectrum/i],
  ['Cox', /\bcox\b/i],
  ['CenturyLink (Lumen)', /centurylink|lumen|qwest/i],
  ['Frontier', /frontier/i],
  ['Windstream', /windstream/i],
  ['Bandwidth', /bandwidth/i],
  ['Twilio', /twilio/i],
  ['Vonage', /vonage/i],
  ['Google Voice', /google/i],
  ['RingCentral', /ringcentral/i],
  ['US Cellular', /us cellular|united states cellular/i],
]

/** Offered where the practice names its carrier. */
export const COMMON_CARRIERS: readonly string[] = [
  'AT&T',
  'Verizon',
  'T-Mobile',
  'Comcast (Xfinity)',
  'Spectrum',
  'Cox',
  'CenturyLink (Lumen)',
  'Frontier',
  'Windstream',
  'Vonage',
  'RingCentral',
  'Google Voice',
  'Grasshopper',
  'OpenPhone',
  'Spruce Health',
  'US Cellular',
]

/** The number lookup's own name, such as "CELLCO PARTNERSHIP DBA VERIZON - OR", as people know the carrier. */
export function friendlyCarrier(detected: string | null | undefined): string {
  // A missing name becomes an empty string, which matches no pattern and comes back empty, so
  // `carrierLabel` can fall through to its default.
  const name = detected?.trim() ?? ''
  const known = CARRIER_NAMES.find(([, pattern]) => pattern.test(name))?.[0]
  // Only a dash and two capitals at the very end are cut: "ONVOY SPECTRE, LLC - OR" becomes "Onvoy
  // Spectre, Llc".
  return known ?? titleCase(name.replace(/\s*-\s*[A-Z]{2}$/, ''))
}

/**
 * Lowercases first, because the lookup's names can be all capitals and the replacement touches
 * only first letters.
 */
const titleCase = (text: string) => text.toLowerCase().replace(/\b[a-z]/g, (letter) => letter.toUpperCase())

/**
 * The name on the request comes before the detected one. `||` rather than `??` lets empty strings
 * fall through as well.
 */
export const carrierLabel = (port: Pick<PortRecord, 'carrier_name' | 'carrier_name_detected'> | null): string =>
  port?.carrier_name || friendlyCarrier(port?.carrier_name_detected) || 'your carrier'

/** "Nov 3". A move date is midnight UTC: read in local time, it would be a day early in the Americas. */
export const shortUtcDate = (iso: string | null): string => formatDate(Date.parse(iso ?? ''), 'monthDay', 'UTC')

/**
 * The caller chooses how a date reads; `formatted` is called only for `date_set` with a known
 * `foc_date`.
 */
export function stageSentence(port: PortRecord, formatted: (iso: string) => string): string {
  const carrier = carrierLabel(port)
  switch (port.stage) {
    case 'draft':
      return port.missing.length > 0
        ? 'Finish the remaining steps to send it.'
        : 'Everything is ready. Review and send it.'
    case 'with_carrier':
      return `We sent it to ${carrier}. They usually reply within a few business days. Keep your service with them active.`
    case 'needs_corrections': {
      // Corrections with `no_action` are left out, so a returned request can have a count of 0 and
      // ask nothing of the practice.
      const count = actionableCorrections(port).length
      if (count === 0) return 'The transfer team is sorting something out with the carrier. Nothing to do yet.'
      const needed = count === 1 ? 'one correction' : `${count} corrections`
      return `${carrier} needs ${needed}. If nothing is sent within 14 days, the request is closed.`
    }
    case 'corrections_sent':
      return 'Your corrections were sent. The transfer team will pass them to the carrier.'
    case 'date_set':
      return port.foc_date
        ? `Moves on ${formatted(port.foc_date)}. Don't cancel your service with ${carrier} before then.`
        : `${carrier} approved the transfer.`
    case 'finishing':
      return 'The number has moved. We are setting up your line; this usually takes a few minutes.'
    case 'done':
      return 'Calls to this number now ring in Kivo.'
    case 'cancelling':
      return 'Cancelling the transfer. Your number stays with your carrier.'
    case 'cancelled':
      return 'This transfer was cancelled. Your number stayed with your carrier.'
    case 'expired':
      return 'This request was never sent and has closed. Start again to transfer the number.'
  }
}

/** Calls have moved, and texts haven't. */
export const isTextingHeldUp = (port: PortRecord): boolean => port.messaging_port_status === 'exception'

export const TEXTING_HELD_UP =
  'Texting is still switching over from your old carrier. The transfer team is on it; calls already work.'

/**
 * Applies to finished requests only, measured from `updated_at`. At exactly 14 days a request
 * drops out, as does one whose date can't be read, since a comparison with NaN is false.
 */
const FINISHED_SHOWN_MS = 14 * DAY_MS

/** Finished requests stay in the list for two weeks. */
export const visibleTransfers = (ports: readonly PortRecord[], now = Date.now()): PortRecord[] =>
  ports.filter((port) => !isPortFinished(port) || now - Date.parse(port.updated_at) < FINISHED_SHOWN_MS)

/**
 * Unlike `openTransfers`, this leaves drafts out and counts a request that already has a line,
 * such as one in `finishing`.
 */
export const hasOpenTransfer = (ports: readonly PortRecord[]): boolean =>
  ports.some((port) => !isPortFinished(port) && port.stage !== 'draft')

/** Those that have no line yet, drafts included. */
export const openTransfers = (ports: readonly PortRecord[]): PortRecord[] =>
  ports.filter((port) => !isPortFinished(port) && !port.line_id)

const FAILED = 'Something went wrong. Try again in a minute.'

/**
 * The service's own message is shown unless it is null or empty; a refusal for lack of rights gets
 * a fixed sentence whatever its message.
 */
function portErrorText(code: string | null, message: string | null): string {
  return code === 'ADMIN_REQUIRED' ? 'Only the practice owner or an admin can transfer a number.' : message || FAILED
}

/** The sentence for a failed operation. A missing 911 address also opens its setup. */
export function portFailureText(error: unknown): string {
  // Comes first, so a 911 refusal gets its own sentence before the general parsing can word it.
  const gate = routeE911Gate(error)
  if (gate) return gate
  const refusal = parseApiError(error)
  if (refusal?.code === 'UNKNOWN') return FAILURE_COPY.unknown
  // An error that doesn't parse as an API refusal is left to `failureOf`, with `FAILED` as its
  // wording for a failure.
  return refusal ? portErrorText(refusal.code, refusal.message) : failureOf(error, { failure: FAILED }).text
}

export interface TransferRow {
  text: string
  tone: 'neutral' | 'urgent' | 'tint'
  action: 'Finish' | 'Fix it' | 'Track'
}

/** An abbreviation such as "PIN" keeps its capitals. */
const midSentence = (title: string) => (/^\p{Lu}{2}/u.test(title) ? title : lowerFirst(title)).replace(/\.$/, '')

/** A request in the list of lines. */
export function transferRow(port: PortRecord): TransferRow {
  const carrier = carrierLabel(port)
  // For stages in which the number is still with the old carrier: the last part tells where calls
  // ring meanwhile.
  const moving = (state: string): TransferRow => ({
    text: dots(`Moving from ${carrier}`, state, `calls still ring at ${carrier} until then`),
    tone: 'neutral',
    action: 'Track',
  })
  switch (port.stage) {
    case 'draft': {
      const next = port.missing.length > 0 ? 'finish the steps to move it from' : 'ready to send to'
      return { text: dots('Not sent yet', `${next} ${carrier}`), tone: 'neutral', action: 'Finish' }
    }
    case 'needs_corrections': {
      // The row has room for one correction, so only the first that the practice can act on is
      // quoted. "The PIN or Passcode is wrong." becomes "Verizon says the PIN or Passcode is
      // wrong".
      const [first] = actionableCorrections(port)
      const says = first ? `says ${midSentence(first.title)}` : 'needs a correction'
      // Without anything to fix, the transfer team is on it, and the sheet says so.
      const action = first || port.loa?.stale ? 'Fix it' : 'Track'
      return { text: dots('Needs a fix', `${carrier} ${says}`), tone: 'urgent', action }
    }
    case 'date_set':
      // Read in UTC, so the row shows the same day everywhere.
      return moving(port.foc_date ? `expected ${shortUtcDate(port.foc_date)}` : 'date set')
    // Doesn't use `moving`, because calls no longer ring at the old carrier.
    case 'finishing':
      return { text: dots('The number has moved', 'setting up your line'), tone: 'tint', action: 'Track' }
    case 'corrections_sent':
      return moving('corrections sent')
    // Nor does this one: "until then" would announce a move that is being called off.
    case 'cancelling':
      return { text: dots('Cancelling the transfer', 'the number stays where it is'), tone: 'neutral', action: 'Track' }
    case 'with_carrier':
    case 'done':
    case 'cancelled':
    case 'expired':
      return moving(`waiting for ${carrier}`)
  }
}
