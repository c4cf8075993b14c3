/*
 * Gathers server lines, practice hours, people and dismissed reminders into the rows, 911 rows and
 * reminder that the screens show. Hours and people matter only once a line is closed without an
 * end time, so their hooks are told whether there is one. Reopening and dismissing change the
 * shared data, from which the next render works out everything anew.
 */
import { useEffect, useEffectEvent } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { e911Rows, type E911Row } from '#renderer/lines/emergency/e911State.ts'
import { useAiOff } from '#renderer/lines/useAiOff.ts'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { textsIn } from '#shared/values/read.ts'
import { useNow } from '#ui/useNow.ts'

import { closedLineRows, reminderToShow, type ClosedLineRow } from './closedLineRows.ts'

/**
 * The newest keys sit at the end, so the 51st dismissal pushes out the oldest one.
 */
const DISMISSED_KEPT = 50
const dismissedKeys = storedValue('kivo.closedLineReminders', textsIn)

export interface ClosedLinesState {
  rows: ClosedLineRow[]
  e911: E911Row[]
  reminder: ClosedLineRow | null
  /** Rejects when the line couldn't be opened. */
  reopen: (lineId: string) => Promise<void>
  keepClosed: (key: string) => void
}

/**
 * Sorted, so two lists with the same lines in another order give the same text: b, a and a, b both
 * become "a,b".
 */
const idsOf = (lines: readonly { id: string }[]) => String(lines.map(({ id }) => id).toSorted())

/** The lines that someone may have forgotten: still closed, or without working 911. All callers share one state. */
export function useClosedLines({
  session,
  lines: shellLines,
}: Pick<ShellProps, 'session' | 'lines'>): ClosedLinesState {
  const { data: lines = [], loading, reload, set } = useServerLines()
  const anyClosed = lines.some(({ closure }) => closure && !closure.until)
  const hours = usePracticeHours(anyClosed)
  const { data: users = [] } = usePracticeUsers(anyClosed)
  const dismissed = useStore(dismissedKeys)
  const now = useNow().getTime()
  const ai = useAiOff(lines.flatMap(({ id, closure }) => (closure?.mode === 'ai' && !closure.until ? [id] : [])))

  const lineKey = idsOf(shellLines)
  // Reads the latest lines and loading state without making the effect depend on them. Only a
  // change in the shell's ids triggers the check, and a reload follows only if the two sets
  // differ.
  const followShell = useEffectEvent(() => !loading && lineKey !== idsOf(lines) && void reload())
  useEffect(() => void followShell(), [lineKey])

  // Stays null until the people have loaded; no closure counts as one's own until then.
  const me = users.find(({ email }) => email.toLowerCase() === session.user_email.toLowerCase())?.user_id ?? null
  function nameOf(userId: string | null) {
    const user = users.find(({ user_id }) => user_id === userId)
    return user?.name || user?.email || ''
  }
  // Until the hours have answered, a reminder could flash up in the middle of the night.
  const rows = hours.loading
    ? []
    : closedLineRows(lines, hours.data?.hours ?? null, now, { me, nameOf, isAiOff: ai.isOff })

  return {
    rows,
    e911: e911Rows(lines, now),
    reminder: reminderToShow(rows, dismissed),
    // The closure is cleared locally only after the server agreed, so the row goes at once and the
    // reload merely confirms it. A rejection skips both steps and reaches the caller.
    reopen: async (lineId) => {
      await window.kivo.lineControls.reopen(lineId)
      set((all) => all.map((line) => (line.id === lineId ? { ...line, closure: null } : line)))
      void reload()
    },
    keepClosed: (key) => dismissedKeys.set((keys) => [...keys, key].slice(-DISMISSED_KEPT)),
  }
}
