/*
 * Holds the state of connecting one domain, as a pure reducer that gets the time from its actions.
 * It starts in `claiming`, and the first check that counts leads to `choose`. Opening a template
 * other than `dmarc` leads to `checking`, and a ready check leads to `connected` from whatever
 * phase it finds. A check for another domain changes nothing once the id is known.
 */
import type { ConnectTemplate, DomainCheck, DomainsCode } from '#shared/email/emailDomains.ts'

import { POLL_FAST_FOR_MS } from './nextPollDelay.ts'

export type ConnectChoice = 'automatic' | 'guided' | 'send'

export interface ConnectState {
  phase: 'claiming' | 'error' | 'choose' | 'checking' | 'connected'
  domain: string
  domainId: string | null
  check: DomainCheck | null
  choice: ConnectChoice
  /** An automatic connection is being started. */
  busy: boolean
  error: DomainsCode | null
  /** The DNS host reported an error, so nothing was changed there. */
  cancelled: boolean
  /** When the DNS host's page was opened. */
  checkingSince: number | null
  /**
   * Becomes true when checking has lasted `POLL_FAST_FOR_MS` or the attempt's state is `returned`,
   * and stays true through later checks until the domain is ready or the checking stops or starts
   * afresh.
   */
  notYet: boolean
  dmarcAvailable: boolean
  dmarcOpened: boolean
}

export type ConnectAction =
  | { type: 'claimed'; domain_id: string; domain: string }
  | { type: 'checked'; check: DomainCheck; now: number }
  | { type: 'choose'; choice: ConnectChoice }
  | { type: 'busy' }
  | { type: 'failed'; code: DomainsCode }
  | { type: 'opened'; template: ConnectTemplate; now: number; dmarcAvailable: boolean }
  | { type: 'retry' }
  | { type: 'stop_checking' }

/**
 * Spread wherever checking ends or begins, so that no start time or flag from an earlier round
 * reaches the next one.
 */
const NOT_CHECKING = { checkingSince: null, notYet: false, dmarcAvailable: false, dmarcOpened: false }

export const initialConnect = (domain: string): ConnectState => ({
  phase: 'claiming',
  domain,
  domainId: null,
  check: null,
  choice: 'guided',
  busy: false,
  error: null,
  cancelled: false,
  ...NOT_CHECKING,
})

/** After these, connecting automatically won't work. */
const GUIDED_AFTER: DomainsCode[] = ['DOMAIN_CONNECT_NOT_OFFERED', 'DOMAIN_CONNECT_UNAVAILABLE', 'not_found', 'blocked']

function checked(state: ConnectState, check: DomainCheck, now: number): ConnectState {
  const next = { ...state, check }
  // A host error on a `dmarc` attempt is ignored, so it can't cancel the checking.
  const attempt = check.attempt?.template === 'sending' ? check.attempt : null
  // Tested before the phases, so a ready domain wins even over a host error in the same answer.
  if (check.ready) return { ...next, phase: 'connected', busy: false, error: null, cancelled: false, notYet: false }
  if (state.phase === 'claiming' || state.phase === 'error') {
    // The first check sets the choice, also after an error. Later ones leave it alone, except for
    // the case below.
    const choice = check.connect_automatically ? 'automatic' : 'guided'
    return { ...next, phase: 'choose', busy: false, error: null, choice }
  }
  if (state.phase !== 'checking') {
    // An automatic choice falls back to `guided` when it's no longer offered, but its return
    // doesn't override what the person chose.
    const lost = state.choice === 'automatic' && !check.connect_automatically
    return lost ? { ...next, choice: 'guided' } : next
  }
  if (attempt?.host_error) return { ...next, ...NOT_CHECKING, phase: 'choose', cancelled: true }
  // Opened at 1,000, the wait counts as long from a check at 121,000 on.
  const waited = state.checkingSince !== null && now - state.checkingSince >= POLL_FAST_FOR_MS
  return { ...next, notYet: state.notYet || waited || attempt?.state === 'returned' }
}

export function connectReducer(state: ConnectState, action: ConnectAction): ConnectState {
  const choosing = state.phase === 'choose'
  switch (action.type) {
    case 'claimed':
      // The phase stays `claiming`, because the choices depend on the check that follows.
      return { ...state, domainId: action.domain_id, domain: action.domain, error: null }
    case 'checked': {
      const ofAnother = state.domainId !== null && action.check.domain_id !== state.domainId
      return ofAnother ? state : checked(state, action.check, action.now)
    }
    case 'choose': {
      const offered = action.choice !== 'automatic' || state.check?.connect_automatically
      if (!choosing || state.busy || !offered) return state
      return { ...state, choice: action.choice, error: null, cancelled: false }
    }
    case 'busy':
      return { ...state, busy: true, error: null }
    case 'failed': {
      const failed = { ...state, busy: false, error: action.code }
      if (state.phase === 'claiming') return { ...failed, phase: 'error' }
      // The choice moves only while it's on screen. A failure in `checking` keeps the phase and
      // just sets the error.
      return choosing && GUIDED_AFTER.includes(action.code) ? { ...failed, choice: 'guided' } : failed
    }
    case 'opened':
      // The phase and `checkingSince` stay as they are, so opening this template doesn't restart
      // the wait.
      if (action.template === 'dmarc') return { ...state, busy: false, dmarcOpened: true, error: null }
      return {
        ...state,
        ...NOT_CHECKING,
        phase: 'checking',
        busy: false,
        error: null,
        cancelled: false,
        checkingSince: action.now,
        dmarcAvailable: action.dmarcAvailable,
      }
    case 'retry':
      return state.phase === 'error' ? { ...state, phase: 'claiming', error: null } : state
    case 'stop_checking':
      return state.phase === 'checking' && !state.busy ? { ...state, ...NOT_CHECKING, phase: 'choose' } : state
  }
}

/** After these, the checking goes on without a word. */
export const transientCheckFailure = (code: DomainsCode): boolean =>
  ['offline', 'failed', 'malformed', 'RATE_LIMITED', 'PRACTICE_CHECK_UNAVAILABLE'].includes(code)
