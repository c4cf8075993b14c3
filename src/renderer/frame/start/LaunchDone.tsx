/*
 * Lays the finished launch screen over the app for a short time when the app state makes the right
 * change, then removes it by a timer.
 */
import './launchDone.css'
import { useEffect, useState } from 'react'

import { showsLaunchDone, type AppState } from '#renderer/frame/appState.ts'
import { prefersReduced } from '#ui/theme/useReducedMotion.ts'

import { launchDoneHoldMs, LaunchScreen } from './LaunchScreen.tsx'

/** For a moment after the keys were opened, while the shell loads beneath. */
export function LaunchDone({ state }: { state: AppState }) {
  const [last, setLast] = useState(state)
  const [shown, setShown] = useState(false)
  // Comparing during render lets React start over with the new state before it paints, so the
  // shell doesn't flash first. The state at mounting never counts as a change.
  if (state !== last) {
    setLast(state)
    setShown(showsLaunchDone(last, state))
  }

  useEffect(() => {
    if (!shown) return
    const timer = window.setTimeout(() => setShown(false), launchDoneHoldMs(prefersReduced()))
    return () => window.clearTimeout(timer)
  }, [shown])

  return shown ? (
    <div className="kivo-launch-done">
      <LaunchScreen done />
    </div>
  ) : null
}
