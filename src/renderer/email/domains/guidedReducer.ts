import type { DomainCheck, DomainRecord } from '#shared/email/emailDomains.ts'

export interface GuidedState {
  domainId: string
  check: DomainCheck | null
  /** Whether the DMARC record is part of the steps. The first check decides. */
  withDmarc: boolean | null
  /** The key of the setting on screen. */
  current: string | null
  /** When each setting was first on screen. */
  shownAt: Readonly<Record<string, number>>
  error: string | null
}

export type GuidedAction =
  | { type: 'checked'; check: DomainCheck; now: number }
  | { type: 'next'; now: number }
  | { type: 'back'; now: number }
  | { type: 'go'; key: string; now: number }
  | { type: 'failed'; error: string }

export const initialGuided = (domainId: string): GuidedState => ({
  domainId,
  check: null,
  withDmarc: null,
  current: null,
  shownAt: {},
  error: null,
})

export const settingKey = ({ purpose, name }: DomainRecord): string => `${purpose}:${name}`

/** The practice has a DMARC record of its own, which may do more than ours. */
const hasOwnDmarc = ({ purpose, existing, state }: DomainRecord) => purpose === 'dmarc' && existing && state !== 'found'

const dmarcWanted = ({ records }: DomainCheck): boolean =>
  records.some(({ purpose, existing, state }) => purpose === 'dmarc' && !existing && state !== 'found')

/** The settings to add. An optional DMARC record that turns up later isn't offered for replacement either. */
export function guidedSettings({ check, withDmarc }: Pick<GuidedState, 'check' | 'withDmarc'>): DomainRecord[] {
  const wanted = (record: DomainRecord) =>
    record.purpose !== 'dmarc' || (withDmarc === true && (record.required || !hasOwnDmarc(record)))
  return check?.records.filter(wanted) ?? []
}

/** Email can be ready before an optional setting is there, and the person who adds that one waits for it too. */
export const isComplete = (state: GuidedState): boolean =>
  state.check?.ready === true && guidedSettings(state).every((record) => record.state === 'found')

const firstMissing = (settings: readonly DomainRecord[]) =>
  Math.max(
    settings.findIndex(({ state }) => state !== 'found'),
    0,
  )

export function currentIndex(state: GuidedState): number {
  const settings = guidedSettings(state)
  const at = settings.findIndex((record) => settingKey(record) === state.current)
  return at < 0 ? firstMissing(settings) : at
}

function show(state: GuidedState, record: DomainRecord | undefined, now: number): GuidedState {
  if (!record) return { ...state, current: null }
  const key = settingKey(record)
  return { ...state, current: key, shownAt: { [key]: now, ...state.shownAt } }
}

export function guidedReducer(state: GuidedState, action: GuidedAction): GuidedState {
  const settings = guidedSettings(state)
  switch (action.type) {
    case 'checked': {
      const { check, now } = action
      if (check.domain_id !== state.domainId) return state
      const next = { ...state, check, withDmarc: state.withDmarc ?? dmarcWanted(check), error: null }
      return show(next, guidedSettings(next)[currentIndex(next)], now)
    }
    case 'next':
      return settings.length > 0
        ? show(state, settings[(currentIndex(state) + 1) % settings.length], action.now)
        : state
    case 'back':
      return settings.length > 0 ? show(state, settings[Math.max(currentIndex(state) - 1, 0)], action.now) : state
    case 'go': {
      const record = settings.find((one) => settingKey(one) === action.key)
      return record ? show(state, record, action.now) : state
    }
    case 'failed':
      return { ...state, error: action.error }
  }
}
