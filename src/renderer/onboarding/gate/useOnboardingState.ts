import { useEffect, useEffectEvent, useState } from 'react'

import type { SessionContext } from '#shared/account/session.ts'
import { createLatest } from '#ui/createLatest.ts'

import { assembleUserState, toMeData, toSessionData, type MeData } from './onboardingState.ts'

/** The last known answer stands in while the service can't be reached. */
async function readMe({ practice_id }: SessionContext): Promise<MeData | null> {
  const key = `me_cache::${practice_id || 'none'}`
  try {
    const answer = await window.kivo.settings.getMe()
    try {
      localStorage.setItem(key, JSON.stringify(answer))
    } catch {
      // A full storage only costs the copy.
    }
    return toMeData(answer)
  } catch {
    try {
      const copy = localStorage.getItem(key)
      return copy === null ? null : toMeData(JSON.parse(copy))
    } catch {
      return null
    }
  }
}

/** What the screens know about how far the person and the practice are through setting up. */
export function useOnboardingState(session: SessionContext | null) {
  const [meData, setMeData] = useState<MeData | null>(null)
  const [loading, setLoading] = useState(true)
  // A late answer about the practice just left must not replace the present one's.
  const [startLoad] = useState(createLatest)

  function refresh(): Promise<void> {
    const isLatest = startLoad()
    return Promise.resolve(session && readMe(session)).then((next) => {
      if (!isLatest()) return
      setMeData(next)
      setLoading(false)
    })
  }

  const load = useEffectEvent(refresh)
  const practice = session && session.practice_id
  useEffect(() => void load(), [practice])

  return { userState: assembleUserState(session && toSessionData(session), meData), meData, loading, refresh }
}
