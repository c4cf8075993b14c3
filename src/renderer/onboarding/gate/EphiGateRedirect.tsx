/*
 * Opens the enrollment in the browser and asks at intervals whether it is finished. Pressing a
 * button runs start, which sets watched once the browser flow has opened; that starts the polling
 * effect, and the first positive answer stops it and calls onComplete. Reopening the browser ends
 * the current watch and begins a new one.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { createLatest } from '#ui/createLatest.ts'

import type { ScreenKit } from './gateScreenKit.tsx'

const CHECK_MS = 3000

export interface EphiGateRedirectProps {
  ui: ScreenKit
  onStartEnrollment: () => Promise<unknown>
  /** Resolves to true once the person has finished. */
  onCheckStatus: () => Promise<boolean>
  onComplete: () => void
}

/** Two-step sign-in is set up in the browser, while this waits. */
export function EphiGateRedirect({ ui, onStartEnrollment, onCheckStatus, onComplete }: EphiGateRedirectProps) {
  const [started, setStarted] = useState(false)
  const [checking, setChecking] = useState(false)
  /** The browser flow that is being watched; null while none is. */
  const [watched, setWatched] = useState<object | null>(null)
  const [startRun] = useState(createLatest)
  // A failed check counts as not finished, so a brief loss of connection only means waiting for
  // the next one.
  const isDone = useEffectEvent(() =>
    onCheckStatus().then(
      (done) => done,
      () => false,
    ),
  )
  const finish = useEffectEvent(onComplete)

  async function start() {
    // When the button is pressed again before the browser has opened, only the latest run may
    // begin a watch.
    const isLatest = startRun()
    setStarted(true)
    // Ends the earlier watch through the effect's cleanup while the browser is being opened again.
    setWatched(null)
    const opened = await onStartEnrollment().then(
      () => true,
      () => false,
    )
    // "Reopen browser" tries again.
    if (opened && isLatest()) setWatched({})
  }

  // Each successful start stores a new object, so the effect runs anew even after an earlier
  // watch. The first check comes after one full interval, not at once.
  useEffect(() => {
    if (!watched) return
    let over = false
    async function check() {
      setChecking(true)
      const done = await isDone()
      // A check may take longer than the interval, so several can be pending. Once one has
      // finished the watch, the answers of the others are dropped and onComplete runs once.
      if (over) return
      setChecking(false)
      if (!done) return
      stop()
      finish()
    }
    const timer = window.setInterval(() => void check(), CHECK_MS)
    function stop() {
      over = true
      window.clearInterval(timer)
    }
    return stop
  }, [watched])

  if (!started)
    return (
      <ui.ScreenLayout>
        <ui.Card>
          <ui.Icon name="shield" size={48} color="tint" />
          <ui.Title align="center">Secure your account</ui.Title>
          <ui.Text align="center">
            Two-factor authentication is required to access patient information. It takes about a minute with an
            authenticator app.
          </ui.Text>
          <ui.Spacer size={24} />
          <ui.Button primary block size="large" onClick={() => void start()}>
            Set up now
          </ui.Button>
        </ui.Card>
      </ui.ScreenLayout>
    )
  return (
    <ui.ScreenLayout>
      <ui.Card>
        <ui.Icon name="lock" size={48} color="tint" />
        <ui.Title align="center">Complete setup in your browser</ui.Title>
        <ui.Text align="center">
          A browser window has opened. Follow the steps there to set up your authenticator app.
        </ui.Text>
        <ui.Spacer />
        <ui.Text size="small" secondary align="center">
          {checking ? 'Checking...' : 'Waiting for you to finish in the browser...'}
        </ui.Text>
        <ui.Spacer />
        <ui.Button block onClick={() => void start()}>
          Reopen browser
        </ui.Button>
      </ui.Card>
    </ui.ScreenLayout>
  )
}
