/*
 * Gathers the state behind the Blocked tab. Loaded records and screened calls become events, day
 * groups and counts; the page's own unblocks and marks join the loaded list in the context; and
 * the contact note is derived from both. Dismissals are read from localStorage at mount and
 * written back as they happen.
 */
import { useMemo, useState } from 'react'

import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { recordOf } from '#shared/values/read.ts'

import {
  blockedPerDay,
  buildBlockedEvents,
  groupBlocked,
  type BlockedContext,
  type BlockedEvent,
} from './blockedModel.ts'
import { contactNote, type DismissedNotes } from './blockedViews.ts'
import { useBlockedActions } from './useBlockedActions.ts'
import type { BlockedLoads } from './useBlockedCalls.ts'

const NOTE_KEY = 'kivo.calls.blockedNoteDismissed'

interface BlockedTabInput extends BlockedLoads, Pick<BlockedContext, 'names' | 'lineName'> {
  items: readonly CallItem[]
  admin: boolean
  now: number
  reloadCalls: () => Promise<void>
}

function readDismissed(): DismissedNotes {
  // Storage access and parsing can both throw; then no note counts as dismissed.
  try {
    return recordOf(JSON.parse(localStorage.getItem(NOTE_KEY) ?? '{}'))
  } catch {
    return {}
  }
}

/** Everything that the Blocked tab shows. It lives with the page, since the other tabs show its dot and its counts. */
export function useBlockedTab({ log, list, items, names, lineName, admin, now, reloadCalls }: BlockedTabInput) {
  const actions = useBlockedActions(list, reloadCalls)
  const [dismissed, setDismissed] = useState(readDismissed)

  const { events, days, perDay } = useMemo(() => {
    const all = buildBlockedEvents(log.data ?? [], items, now)
    return { events: all, days: groupBlocked(all, now), perDay: blockedPerDay(all) }
  }, [log.data, items, now])

  const { unblocked, allowed } = actions
  const numbers = list.data ?? null
  // Once the list has loaded its can_edit wins, even when false, because ?? falls back to `admin`
  // only on null or undefined.
  const context: BlockedContext = { names, lineName, numbers, unblocked, allowed, canEdit: numbers?.can_edit ?? admin }

  function dismissNote({ phone, at }: BlockedEvent) {
    // Holds one time per number, so a later dismissal replaces the earlier one.
    const next = { ...dismissed, [phoneKey(phone)]: at }
    setDismissed(next)
    try {
      localStorage.setItem(NOTE_KEY, JSON.stringify(next))
    } catch {
      // The dismissal still holds while the page is open.
    }
  }

  return {
    log,
    events,
    days,
    perDay,
    context,
    now,
    note: contactNote(events, context, now, dismissed),
    dismissNote,
    actions,
  }
}

export type BlockedTab = ReturnType<typeof useBlockedTab>
