/*
 * Keeps the whole state of an e-mail set-up run as plain data. `initialSetup` builds it from what
 * the practice has, a saved run and the link that opened the window; `setupReducer` then turns
 * each action into the next state. The `can…` functions decide when a button may act, and the
 * reducer itself uses `canConnect` to see whether it may move on. Requests are made elsewhere: a
 * screen sends `busy` first and the outcome afterwards, and answers that arrive too late are
 * ignored by checks on `step` and `phase`.
 */
import { cleanLocalPart, domainOf, domainProblem, localPartLooksRight } from '#renderer/email/domains/domainNames.ts'
import { oneLine } from '#shared/email/email.ts'
import { DOMAIN_ID_PATTERN } from '#shared/email/emailDomains.ts'
import type { EmailSetupCode, EmailSetupDone, EmailSetupInput, EmailTerms } from '#shared/email/emailSettings.ts'

/**
 * The most characters that an edit keeps, and through `SetupField` also the list of editable
 * fields. The limits only stop runaway input; whether a value is sound is decided by the `can…`
 * functions.
 */
export const FIELD_MAX = { name: 200, localPart: 64, ownLocal: 64, ownDomain: 253 }
/**
 * A proposal, not a choice: `useOwnAddress` settles for another address on the domain while this
 * one stands unchanged.
 */
export const OWN_LOCAL_DEFAULT = 'frontdesk'

export type SetupField = keyof typeof FIELD_MAX

export interface SetupState extends Record<SetupField, string> {
  /** 1: how clients see the practice; 2: connecting its own domain; 3: adding the DNS settings by hand. */
  step: 1 | 2 | 3
  /**
   * Steps count only within "form". Going back to the terms also resets `step` to 1.
   */
  phase: 'terms' | 'form' | 'done'
  /** Goes with every set-up request of this run, so that none makes a second address. */
  runKey: string
  terms: EmailTerms
  termsUpdated: boolean
  agreed: boolean
  sharedDomain: string
  busy: boolean
  error: EmailSetupCode | null
  /** What ended the run. */
  done: EmailSetupDone | null
  /** The practice has its Kivo address. */
  kivoReady: EmailSetupDone | null
  connectedDomain: string | null
  guidedDomainId: string | null
}

/** An unfinished run, which outlives the window and the application. */
export interface SavedSetup extends Record<SetupField, string> {
  /**
   * Step 3 can be saved but isn't restored as such, because the domain's id isn't part of a saved
   * run.
   */
  step: 1 | 2 | 3
  runKey: string
  savedAt: number
}

export type SetupAction =
  | { type: 'tick'; agreed: boolean }
  | { type: 'terms_accepted'; terms: EmailTerms }
  | { type: 'terms_again'; terms: EmailTerms | null }
  | { type: 'edit'; field: SetupField; value: string }
  | { type: 'busy' }
  | { type: 'failed'; code: EmailSetupCode }
  | { type: 'set_up'; result: EmailSetupDone }
  | { type: 'kivo_ready'; result: EmailSetupDone | null }
  | { type: 'guided'; domain_id: string }
  | { type: 'domain_connected'; domain: string }
  | { type: 'back' }

/** Where a practice that already has its Kivo address starts. */
export interface SetupRequest {
  /** "connect" asks for a domain, "continue" checks one that is being connected, "fix" shows its missing settings. */
  step: 'connect' | 'continue' | 'fix'
  domainId?: string
}

export interface SetupPrefill {
  /** The person may change the practice's e-mail. */
  full: boolean
  prefill: { name: string | null; website: string | null; suggestedLocalPart: string | null; sharedDomain: string }
  /** What the practice has already. */
  current: { setUp: boolean; address: string | null; domain: string | null }
}

/**
 * The result for a practice whose address this run didn't make, hence `created: false`.
 * `initialSetup` fills in the address when it is known.
 */
const SET_UP_BEFORE: EmailSetupDone = { address: null, name_held: false, created: false }

export interface SetupStart {
  prefill: SetupPrefill
  terms: EmailTerms
  newKey: string
  saved: SavedSetup | null
  request: SetupRequest | null
}

export function initialSetup({ prefill: { prefill, current }, terms, newKey, saved, request }: SetupStart): SetupState {
  const { setUp, address, domain } = current
  // Without a domain on record there is nothing to continue or fix, so such a request starts like
  // "connect".
  const isContinued = request !== null && request.step !== 'connect' && domain !== null
  const state: SetupState = {
    step: 1,
    phase: terms.accepted ? 'form' : 'terms',
    runKey: saved?.runKey ?? newKey,
    terms,
    termsUpdated: false,
    agreed: false,
    name: saved?.name ?? oneLine(prefill.name ?? '').trim(),
    localPart: address?.replace(/@.*/, '') ?? saved?.localPart ?? prefill.suggestedLocalPart ?? '',
    ownLocal: saved?.ownLocal ?? OWN_LOCAL_DEFAULT,
    ownDomain: (isContinued ? domain : saved?.ownDomain) ?? domainOf(prefill.website ?? '') ?? '',
    sharedDomain: prefill.sharedDomain,
    busy: false,
    error: null,
    done: null,
    kivoReady: setUp ? { ...SET_UP_BEFORE, address } : null,
    connectedDomain: null,
    guidedDomainId: null,
  }
  // Only the service knows whether the address was made in the meantime.
  if (!terms.accepted || !setUp || !ownDomainOf(state)) return state
  // Only this request brings the domain's id along, so only it can open the third step directly.
  // Without an id, "fix" ends up at step 2 like "continue".
  if (isContinued && request.step === 'fix' && request.domainId)
    return { ...state, step: 3, guidedDomainId: request.domainId }
  // The third step needs the domain's id, which the second finds out.
  return isContinued || (saved && saved.step > 1) ? { ...state, step: 2 } : state
}

/**
 * Null for a domain that can't be used, such as "w" or "gmail.com"; otherwise the domain in the
 * form that `domainOf` gives it.
 */
export const ownDomainOf = ({ ownDomain }: Pick<SetupState, 'ownDomain'>): string | null =>
  domainProblem(ownDomain) ? null : domainOf(ownDomain)

export const canAccept = ({ phase, agreed, busy }: SetupState): boolean => phase === 'terms' && agreed && !busy

/**
 * Both buttons of the first step need this. Because it includes `busy`, a second press can't start
 * another request.
 */
const atForm = ({ step, phase, busy }: SetupState) => step === 1 && phase === 'form' && !busy

/**
 * Once the practice has its Kivo address, the name and local part are no longer checked, as no
 * address has to be made from them.
 */
export const canUseKivo = (state: SetupState): boolean =>
  atForm(state) && (state.kivoReady !== null || (!!oneLine(state.name).trim() && localPartLooksRight(state.localPart)))

/**
 * Doesn't look at the name or the Kivo address. The reducer calls this as well, to decide whether
 * `kivo_ready` leads on to step 2.
 */
export const canConnect = (state: SetupState): boolean =>
  atForm(state) && ownDomainOf(state) !== null && localPartLooksRight(state.ownLocal)

/**
 * Tidies the values only for sending; the fields keep what was typed. The key must come from the
 * state and not be made here, or a second try would count as a new request.
 */
export const setupInput = ({ localPart, name, runKey }: SetupState): EmailSetupInput => ({
  local_part: cleanLocalPart(localPart),
  display_name: oneLine(name).trim(),
  request_key: runKey,
})

/** The field that a refusal is about. */
export function errorField(code: EmailSetupCode | null): 'local_part' | 'name' | null {
  // Goes by the start of the code, so a new `LOCAL_PART_` or `NAME_` code finds its field by
  // itself. `PART2_NAME_NOT_NEUTRAL` starts differently and has to be named. The rest belong to no
  // field and give null.
  if (code?.startsWith('LOCAL_PART_')) return 'local_part'
  return code?.startsWith('NAME_') || code === 'PART2_NAME_NOT_NEUTRAL' ? 'name' : null
}

const idle = { busy: false, error: null }

/**
 * Keeps the typed fields, `runKey` and `kivoReady`, so the run goes on where it can after
 * agreeing. The tick is taken away, because it was given for the earlier text. With null, as after
 * a refusal, the terms already held stay.
 */
function termsAgain(state: SetupState, terms: EmailTerms | null): SetupState {
  return {
    ...state,
    ...idle,
    step: 1,
    phase: 'terms',
    terms: terms ?? state.terms,
    termsUpdated: true,
    agreed: false,
  }
}

/**
 * Pure, and returns the same object when an action doesn't fit the current step, so a late answer
 * changes nothing.
 */
export function setupReducer(state: SetupState, action: SetupAction): SetupState {
  const { step, phase } = state
  switch (action.type) {
    case 'tick':
      return { ...state, agreed: action.agreed, error: null }
    case 'terms_accepted': {
      const next = { ...state, ...idle, terms: action.terms }
      // The request can succeed and still report terms that aren't accepted; the person then stays
      // there with an error instead of reaching a form that would be refused.
      return action.terms.accepted ? { ...next, phase: 'form' } : { ...next, phase: 'terms', error: 'failed' }
    }
    case 'terms_again':
      return termsAgain(state, action.terms)
    case 'edit': {
      // Line breaks are removed before the cut, so they don't use up any of the length. U+2028 and
      // U+2029 count as line breaks too.
      const value = action.value.replaceAll(/[\r\n\u2028\u2029]/g, '').slice(0, FIELD_MAX[action.field])
      return { ...state, [action.field]: value, error: null }
    }
    case 'busy':
      return { ...state, busy: true, error: null }
    case 'failed': {
      // These refusals are cured by agreeing, not by changing a field, so they lead to the terms
      // and show no error.
      const ofTerms = action.code === 'EMAIL_TERMS_REQUIRED' || action.code === 'EMAIL_TERMS_OUTDATED'
      return ofTerms ? termsAgain(state, null) : { ...state, busy: false, error: action.code }
    }
    case 'set_up':
      return { ...state, ...idle, phase: 'done', done: action.result }
    case 'kivo_ready': {
      // `busy` has to be cleared before `canConnect` looks at the state, since that refuses a busy
      // form. Without a result, an earlier one is kept.
      const next = { ...state, busy: false, kivoReady: action.result ?? state.kivoReady ?? SET_UP_BEFORE }
      return canConnect(next) ? { ...next, step: 2, error: null } : next
    }
    case 'guided': {
      if (step !== 2 || phase !== 'form') return state
      // An id that doesn't fit the pattern is dropped, not refused: step 3 still opens, only
      // without a domain to guide through.
      const guidedDomainId = DOMAIN_ID_PATTERN.test(action.domain_id) ? action.domain_id : null
      return { ...state, step: 3, error: null, guidedDomainId }
    }
    case 'domain_connected': {
      // After "Back" the person is at step 1 and may be changing the domain, so a check that
      // finishes then must not end the run.
      if (step === 1 || phase !== 'form') return state
      const done = state.done ?? state.kivoReady
      return { ...state, ...idle, phase: 'done', done, connectedDomain: action.domain }
    }
    case 'back': {
      // While a request runs, its answer still belongs to the current step, so leaving has to
      // wait.
      if (state.busy || step === 1) return state
      return { ...state, error: null, step: step === 3 ? 2 : 1, guidedDomainId: null }
    }
  }
}
