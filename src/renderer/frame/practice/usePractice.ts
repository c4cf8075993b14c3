/*
 * Hooks that read single parts of the shared practice context store, and the rule for when a
 * practice badge appears. Caller ID and memberships are also requested by effects, so a component
 * that reads them sets off their loading and renders again when the store changes. The badge
 * itself comes from a plain function, which the last hook feeds from the store.
 */
import { useEffect } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import type { Membership } from '#shared/ipcChannels/core.ts'

import { practiceInitials } from './nameWords.ts'
import { practiceContext, reloadCallerId, type CallerIdState, type PracticeContextState } from './practiceContext.ts'

const useContextPart = <Part>(part: (state: PracticeContextState) => Part): Part => useStore(practiceContext, part)

export const usePracticeName = (): string => useContextPart((state) => state.practiceName)

export function usePracticeCallerId(): CallerIdState {
  const callerId = useContextPart((state) => state.callerId)
  useEffect(() => {
    // Does nothing once the caller ID is loaded; when `loaded` turns false again, the effect runs
    // anew and fetches it.
    if (!callerId.loaded) void reloadCallerId()
  }, [callerId.loaded])
  return callerId
}

function useMemberships(): Membership[] | null {
  const practiceId = useContextPart((state) => state.practiceId)
  // Asks on mount and after a switch of practice. `void` keeps the call's result from being taken
  // for the effect's cleanup.
  useEffect(() => void practiceContext.loadMemberships(), [practiceId])
  return useContextPart((state) => state.memberships)
}

/** Whether the person has to know which practice a row belongs to. */
export const useMultiPractice = (): boolean => (useMemberships()?.length ?? 0) > 1

/** False also while that isn't known. */
export const useHasOnePractice = (): boolean => useMemberships()?.length === 1

export interface Badge {
  initials: string
  color: string | null
  name: string
}

/** The mark of the practice in use, for people with several. */
export function badgeFor(
  memberships: Membership[] | null,
  practiceId: string | null,
  practiceName: string,
): Badge | null {
  if (!memberships || memberships.length < 2) return null
  const own = memberships.find((membership) => membership.practice_id === practiceId)
  // `||` rather than `??`, so an empty practice name also falls back to the one in the membership.
  const name = practiceName || own?.name
  if (!name) return null
  // Compared by object, so when no membership matches the id, all names count as others.
  const others = memberships.filter((membership) => membership !== own).map((membership) => membership.name)
  return { initials: practiceInitials(name, others), color: own?.brand_color ?? null, name }
}

export function usePracticeBadge() {
  const memberships = useMemberships()
  const practiceId = useContextPart((state) => state.practiceId)
  return badgeFor(memberships, practiceId, usePracticeName())
}
