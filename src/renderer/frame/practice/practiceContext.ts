import { createStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import type { Membership } from '#shared/ipcChannels/core.ts'
import { practiceCallerId } from '#shared/values/placeText.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

export interface CallerIdState {
  /** A read has finished, successfully or not. */
  loaded: boolean
  /** What calls show: the chosen name, else the first suggestion. */
  name: string | null
  chosen: string | null
  suggestions: string[]
  updatedAt: string | null
  /** The practice got another name after this one was chosen. */
  renamed: { from: string; to: string } | null
}

export interface PracticeContextState {
  practiceId: string | null
  practiceName: string
  /** Null until they are known. */
  memberships: Membership[] | null
  callerId: CallerIdState
}

const NO_CALLER_ID: CallerIdState = {
  loaded: false,
  name: null,
  chosen: null,
  suggestions: [],
  updatedAt: null,
  renamed: null,
}

function callerIdFrom(snapshot: unknown): CallerIdState {
  const practice = recordOf(recordOf(snapshot).practice)
  const { from, to } = recordOf(practice.caller_id_renamed)
  return {
    loaded: true,
    name: practiceCallerId(practice),
    chosen: textOrNull(textOrNull(practice.caller_id_name)?.trim()),
    suggestions: listOf(practice.caller_id_suggestions).filter((name) => typeof name === 'string'),
    updatedAt: textOrNull(practice.caller_id_name_updated_at),
    renamed: typeof from === 'string' ? { from, to: textOrNull(to) ?? '' } : null,
  }
}

interface PracticeContextDeps {
  getSnapshot: () => Promise<unknown>
  memberships: () => Promise<Membership[]>
}

/** The practice in use, as every screen names it. */
export function createPracticeContext({ getSnapshot, memberships }: PracticeContextDeps) {
  const store = createStore<PracticeContextState>({
    practiceId: null,
    practiceName: '',
    memberships: null,
    callerId: NO_CALLER_ID,
  })
  let reloading: Promise<void> | null = null
  let loadingMemberships = false

  const publish = (change: Partial<PracticeContextState>) => store.set((state) => ({ ...state, ...change }))

  async function readCallerId() {
    const { practiceId } = store.get()
    const snapshot = await getSnapshot().catch(() => null)
    const state = store.get()
    if (practiceId !== state.practiceId) return
    publish({ callerId: snapshot ? callerIdFrom(snapshot) : { ...state.callerId, loaded: true } })
  }

  function reloadCallerId(): Promise<void> {
    const own = (reloading ??= readCallerId().finally(() => {
      if (reloading === own) reloading = null
    }))
    return own
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    /** The shell alone says which practice is in use. Nothing of another one stays. */
    setPracticeContext: (practiceId: string | null, practiceName: string) => {
      const state = store.get()
      if (practiceId === state.practiceId && practiceName === state.practiceName) return
      const other = practiceId !== state.practiceId
      if (other) reloading = null
      publish({ practiceId, practiceName, ...(other && { memberships: null, callerId: NO_CALLER_ID }) })
    },
    reloadCallerId,
    /** Shows a name that was just saved, or null for the suggestion. */
    applyCallerIdSaved: (chosen: string | null) => {
      const { callerId } = store.get()
      const name = chosen ?? callerId.suggestions[0] ?? null
      publish({ callerId: { ...callerId, chosen, name, updatedAt: new Date().toISOString(), renamed: null } })
    },
    loadMemberships: async () => {
      if (loadingMemberships || store.get().memberships) return
      const isCurrent = sameSession()
      loadingMemberships = true
      const answer = await memberships().catch(() => [])
      loadingMemberships = false
      // Everyone belongs to a practice, so an empty list means that the read failed, and the next page retries.
      if (answer.length > 0 && isCurrent()) publish({ memberships: answer })
    },
  }
}

export const practiceContext = createPracticeContext({
  getSnapshot: () => window.kivo.settings.getSnapshot(),
  memberships: () => window.kivo.settings.memberships(),
})

export const { setPracticeContext, reloadCallerId, applyCallerIdSaved } = practiceContext
