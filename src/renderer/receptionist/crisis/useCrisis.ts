import { useEffect } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { onReset, sameSession } from '#renderer/data/kept/resets.ts'
import { forgetQueries, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { mergeCrisis, type CrisisConfig } from '#shared/calls/crisis.ts'
import { toE164Number } from '#shared/clients/phone.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import type { Newest } from '#shared/values/newest.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import { crisisErrorText } from './crisisErrorText.ts'
import {
  crisisStart,
  crisisStep,
  isUnsaved,
  type CrisisEffect,
  type CrisisEvent,
  type CrisisState,
} from './crisisStep.ts'

const LOAD_FAILED = 'Couldn’t load crisis settings. Check your connection and try again.'
const SAVE_FAILED = 'Couldn’t save crisis settings. Nothing was changed. Try again.'
const SAVE_UNKNOWN = 'Kivo can’t tell whether the crisis settings were saved. Check them before you try again.'

export interface CrisisLine {
  id: string
  telnyx_number: string
}

const storedKey = (lineId: string) => ['receptionist', 'crisis', lineId] as const

/** What the service does with a line's callers in crisis, for screens that only tell it. */
export const useStoredCrisis = (lineId: string) =>
  useLoad({
    key: storedKey(lineId),
    load: () => window.kivo.lines.getCrisis(lineId),
    live: { signals: ['line'], pollMs: 5 * MINUTE_MS },
  })

/** A save may end after its screen was left, so the screens that have read the settings follow the editor. */
function tellScreens(lineId: string, { stored: config, testNumber }: CrisisState) {
  if (config) setQuery(storedKey(lineId), { config, lifeline_stand_in: testNumber })
  else forgetQueries(storedKey(lineId))
}

type CrisisEditor = ReturnType<typeof createEditor>
export type Crisis = ReturnType<typeof useCrisis>

// An editor outlives its screen: a change that waits for another one is sent even if the screen was left meanwhile.
const editors = new Map<string, CrisisEditor>()
onReset(() => editors.clear())

function editorFor(line: CrisisLine, live: boolean): CrisisEditor {
  const key = `${line.id} ${live}`
  const editor = editors.get(key) ?? createEditor(line, live)
  editors.set(key, editor)
  return editor
}

function createEditor({ id, telnyx_number }: CrisisLine, live: boolean) {
  const isCurrent = sameSession()
  const store = createStore(crisisStart(live, toE164Number(telnyx_number)), { keep: true })
  let running: Promise<void> = Promise.resolve()
  /** Tells of a failure while no screen shows the editor. */
  let tell: ((error: string) => void) | null = null

  function dispatch(event: CrisisEvent) {
    // During a practice switch a request could reach the next practice.
    if (!isCurrent()) return
    const { stored } = store.get()
    const { state, effects } = crisisStep(store.get(), event)
    store.set(state)
    if (state.stored !== stored) tellScreens(id, state)
    for (const effect of effects) running = effect.type === 'read' ? read(effect.read) : send(effect)
    if (state.sending) finishBeforeLeaving(settled())
  }

  async function read(number: number) {
    try {
      const { config, lifeline_stand_in: testNumber } = await window.kivo.lines.getCrisis(id)
      dispatch({ type: 'read', read: number, config, testNumber })
    } catch (error) {
      dispatch({ type: 'unread', read: number, error: crisisErrorText(error, LOAD_FAILED) })
    }
  }

  async function send({ before, config }: Extract<CrisisEffect, { type: 'send' }>) {
    const { lines } = window.kivo
    let sent: Newest<CrisisConfig> | undefined
    try {
      sent = await changeNewest(
        () => lines.getCrisis(id),
        ({ config: newest }) => mergeCrisis(before, config, newest),
      )
      dispatch({ type: 'saved', config: await lines.updateCrisis(id, sent) })
    } catch (failure) {
      const error = crisisErrorText(failure, SAVE_FAILED, SAVE_UNKNOWN)
      if (isCurrent()) tell?.(error)
      dispatch({ type: 'refused', error, refusal: crisisErrorText(failure, SAVE_FAILED), sent })
    }
  }

  /** Resolves once every save is answered, and after a failed one, what the service holds is read. */
  async function settled(): Promise<void> {
    const { sending, missed, reading } = store.get()
    if (!isCurrent() || !(sending || (missed && reading !== null))) return
    await running
    await settled()
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    dispatch,
    /** Resolves whether everything is stored. */
    finish: async (): Promise<boolean> => {
      await settled()
      const state = store.get()
      return !state.error && !isUnsaved(state)
    },
    show(onUnseenFailure: (error: string) => void) {
      tell = null
      dispatch({ type: 'open' })
      return () => {
        tell = onUnseenFailure
        dispatch({ type: 'leave' })
      }
    },
  }
}

/** A line's crisis settings, read anew by each screen that opens them. `live` sends each change at once. */
export function useCrisis(line: CrisisLine, live: boolean) {
  const toast = useToast()
  const editor = editorFor(line, live)
  const state = useStore(editor)
  useEffect(() => editor.show((error) => toast.error(`Crisis calls: ${error}`, UNTIL_READ)), [editor, toast])
  const { dispatch, finish } = editor
  useLiveRefresh(() => dispatch({ type: 'reread' }), { signals: ['line'], pollMs: false }, live)
  function save(): Promise<boolean> {
    dispatch({ type: 'save' })
    return finish()
  }
  /** Whether the last save's outcome is still unknown. */
  const isUncertain = () => editor.get().missed !== null
  return { state, dispatch, finish, save, isUncertain }
}
