import {
  crisisDraftChanged,
  validateCrisisDraft,
  type CrisisCheck,
  type CrisisConfig,
  type CrisisDraft,
  type OnCallContact,
} from '#shared/calls/crisis.ts'

export interface DraftContact extends OnCallContact {
  /** Identifies the contact while the list is edited. */
  row: number
}

export interface Draft extends CrisisDraft {
  oncall: DraftContact[]
}

export interface CrisisState {
  /** Each change is sent at once. Otherwise the draft waits for `save`, which checks it. */
  live: boolean
  /** The line's own number, in E.164. */
  lineNumber: string | null
  /** The service's record; null while it isn't known. Only this tells what happens to a caller. */
  stored: CrisisConfig | null
  /** This environment rings a test number in place of 988. */
  testNumber: boolean
  /** Nothing may be edited before this opening's own read. */
  opening: boolean
  /** The read whose answer counts, or "due" while it waits for a save. */
  reading: number | 'due' | null
  reads: number
  readError: string | null
  /** What is edited and not stored yet. */
  draft: Draft | null
  /** The record that the draft was made from. */
  base: CrisisConfig | null
  sending: { draft: Draft; config: CrisisConfig } | null
  /** Was sent without a good answer. The next read tells whether it was stored. */
  missed: { draft: Draft; config: CrisisConfig; error: string } | null
  error: string | null
  showErrors: boolean
  saved: boolean
  /** The last save took the last person off the list. */
  nobodyLeft: boolean
}

export type CrisisEvent =
  | { type: 'open' | 'leave' | 'reread' | 'save' }
  | { type: 'read'; read: number; config: CrisisConfig; testNumber: boolean }
  | { type: 'unread'; read: number; error: string }
  | { type: 'change'; fields: Partial<Draft> }
  | { type: 'saved'; config: CrisisConfig }
  /**
   * `error` is shown until it is known whether the settings were stored, `refusal` once they weren't. `sent` is the record
   * with a colleague's changes.
   */
  | { type: 'refused'; error: string; refusal: string; sent?: CrisisConfig | undefined }

export type CrisisEffect =
  | { type: 'read'; read: number }
  /** The change from `before` to `config`, to be made in what is stored by then. */
  | { type: 'send'; before: CrisisConfig; config: CrisisConfig }

export interface CrisisStep {
  state: CrisisState
  effects: CrisisEffect[]
}

export const crisisStart = (live: boolean, lineNumber: string | null): CrisisState => ({
  live,
  lineNumber,
  stored: null,
  testNumber: false,
  opening: true,
  reading: null,
  reads: 0,
  readError: null,
  draft: null,
  base: null,
  sending: null,
  missed: null,
  error: null,
  showErrors: false,
  saved: false,
  nobodyLeft: false,
})

const draftOf = (config: CrisisConfig): Draft => ({
  ...config,
  oncall: config.oncall.map((contact, row) => ({ ...contact, row })),
})

const withoutRows = (draft: Draft): CrisisDraft => ({
  ...draft,
  oncall: draft.oncall.map(({ row: _row, ...contact }) => contact),
})

/** What the service does with a caller, as far as it is known. */
export const knownCrisis = ({ opening, stored }: CrisisState): CrisisConfig | null => (opening ? null : stored)

/** What the editor shows; null while there is nothing to edit. */
export const shownDraft = ({ opening, draft, stored }: CrisisState): Draft | null =>
  opening ? null : (draft ?? (stored && draftOf(stored)))

/** On-call people are to come first, but nobody is listed. The service can't store that choice. */
export const isNotOnYet = ({ mode, oncall }: Draft): boolean => mode === 'oncall_then_988' && oncall.length === 0

export const isUnsaved = ({ stored, draft }: CrisisState): boolean =>
  !!draft && (!stored || crisisDraftChanged(stored, withoutRows(draft)))

export const checkDraft = (draft: Draft, lineNumber: string | null): CrisisCheck =>
  validateCrisisDraft(withoutRows(draft), lineNumber)

export const withContact = (list: readonly DraftContact[], contact: OnCallContact): DraftContact[] => [
  ...list,
  { ...contact, row: Math.max(-1, ...list.map(({ row }) => row)) + 1 },
]

/** Swaps the contact with its neighbour. */
export function moved(list: readonly DraftContact[], place: number, by: 1 | -1): DraftContact[] {
  const [contact, neighbour] = [list[place], list[place + by]]
  if (!contact || !neighbour) return [...list]
  return list.with(place, neighbour).with(place + by, contact)
}

/** What a change has to store at once. */
function wantedNow({ live, stored, draft }: CrisisState): CrisisConfig | null {
  if (!live || !stored || !draft) return null
  const config = { ...withoutRows(draft), ring_secs: draft.ring_secs ?? stored.ring_secs }
  // Whoever was taken off the list must not go on being called.
  if (isNotOnYet(draft)) return stored.oncall.length > 0 ? { ...config, mode: '988_only' } : null
  return crisisDraftChanged(stored, config) ? config : null
}

function send(state: CrisisState, draft: Draft, config: CrisisConfig): CrisisStep {
  // A read that is under way may answer with the record from before this save.
  const reading = state.reading === null ? null : 'due'
  return {
    state: { ...state, reading, sending: { draft, config } },
    effects: [{ type: 'send', before: state.base ?? config, config }],
  }
}

/** One request at a time: the newest change, then a read that is due. */
function proceed(state: CrisisState): CrisisStep {
  if (state.sending) return { state, effects: [] }
  const wanted = wantedNow(state)
  if (wanted && state.draft) return send(state, state.draft, wanted)
  if (state.reading !== 'due') return { state, effects: [] }
  const read = state.reads + 1
  return { state: { ...state, reads: read, reading: read }, effects: [{ type: 'read', read }] }
}

function afterRead(state: CrisisState, stored: CrisisConfig, testNumber: boolean): CrisisState {
  const { live, missed } = state
  const wasStored = !!missed && !crisisDraftChanged(stored, missed.config)
  // The choice was open because nobody was listed. Sent now, it would remove the people whom a colleague has added.
  const isOutdated = (live && stored.oncall.length > 0) || (wasStored && state.draft === missed.draft)
  return {
    ...state,
    stored,
    testNumber,
    opening: false,
    reading: null,
    readError: null,
    missed: null,
    draft: isUnsaved({ ...state, stored }) && !isOutdated ? state.draft : null,
    nobodyLeft: stored.oncall.length === 0 && (state.nobodyLeft || (live && wasStored)),
    error: missed?.error ?? state.error,
    ...(wasStored && { error: null, showErrors: false, saved: true }),
  }
}

function afterSave(state: CrisisState, stored: CrisisConfig): CrisisState {
  const { live, draft, sending } = state
  const nobodyLeft = live && stored.oncall.length === 0 && !!state.stored?.oncall.length
  const isOpenChoice = live && !!draft && isNotOnYet(draft) && stored.oncall.length === 0
  return {
    ...state,
    stored,
    sending: null,
    draft: draft === sending?.draft && !isOpenChoice ? null : draft,
    base: sending?.config ?? null,
    error: null,
    showErrors: false,
    saved: true,
    nobodyLeft,
  }
}

/** The person left the list: a choice that can't be stored yet goes, and a removal that still waits is kept. */
function withoutOpenChoice(state: CrisisState): CrisisState {
  const { draft, sending } = state
  if (!state.live || !draft || !isNotOnYet(draft)) return { ...state, nobodyLeft: false }
  return { ...state, nobodyLeft: false, draft: sending ? { ...draft, mode: '988_only' } : null }
}

/** Edits a line's crisis settings, for both builds. The effects are requests, whose answers come back as events. */
export function crisisStep(state: CrisisState, event: CrisisEvent): CrisisStep {
  const same = { state, effects: [] }
  switch (event.type) {
    case 'open':
      return proceed({
        ...withoutOpenChoice(state),
        ...(!state.sending && { draft: null }),
        opening: true,
        reading: 'due',
        readError: null,
        error: null,
        showErrors: false,
        saved: false,
      })
    case 'reread':
      return proceed({ ...state, reading: 'due', readError: null })
    case 'read':
      return event.read === state.reading ? proceed(afterRead(state, event.config, event.testNumber)) : same
    case 'unread':
      if (event.read !== state.reading) return same
      return { state: { ...state, stored: null, reading: null, readError: event.error }, effects: [] }
    case 'change': {
      const shown = shownDraft(state)
      if (!shown) return same
      const draft = { ...shown, ...event.fields }
      const base = state.draft ? state.base : state.stored
      return proceed({ ...state, draft, base, error: null, saved: false, nobodyLeft: false })
    }
    case 'save': {
      if (!state.draft || state.sending || !isUnsaved(state)) return same
      const { config } = checkDraft(state.draft, state.lineNumber)
      const checked = { ...state, error: null, showErrors: true }
      return config ? send(checked, state.draft, config) : { state: checked, effects: [] }
    }
    case 'saved':
      return proceed(afterSave(state, event.config))
    case 'refused':
      return proceed({
        ...state,
        stored: null,
        reading: 'due',
        sending: null,
        missed: state.sending && { ...state.sending, ...(event.sent && { config: event.sent }), error: event.refusal },
        error: event.error,
        ...(state.live && { draft: null }),
      })
    case 'leave':
      return proceed({ ...withoutOpenChoice(state), error: null })
  }
}
