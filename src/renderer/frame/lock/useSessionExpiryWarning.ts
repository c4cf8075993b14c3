/*
 * Schedules two warnings and the lock for one expiry time, and checks the clock regularly in case
 * the timers came late. The effect is set up anew when `expiresAt` or `locked` changes, and its
 * cleanup removes the timers and the notice. While locked or without an expiry, nothing runs.
 */
import { App } from 'antd'
import { useEffect } from 'react'

import { MINUTE_MS } from '#shared/time/day.ts'

const WARN_BEFORE_MS = 600_000
const FINAL_BEFORE_MS = 60_000
/**
 * A longer `setTimeout` delay overflows and fires almost at once, which would lock far too early.
 */
const MAX_TIMER_MS = 2_147_483_647
const NOTICE_KEY = 'session-expiry'

/** Warns before the sign-in ends and locks Kivo when it has, with everything typed still there. */
export function useSessionExpiryWarning(expiresAt: number | null, locked: boolean): void {
  const { notification } = App.useApp()
  useEffect(() => {
    if (expiresAt === null || locked) return
    const warn = (minutes: number) =>
      notification.warning({
        key: NOTICE_KEY,
        duration: false,
        placement: 'bottomRight',
        title: minutes > 1 ? `Your sign-in ends in ${minutes} minutes` : 'Your sign-in ends in about a minute',
        description:
          'For security, Kivo asks you to sign in again every 12 hours. Finish what you are doing. Anything you are typing is kept on this computer and comes back after you sign in.',
      })
    const lock = () => {
      notification.destroy(NOTICE_KEY)
      // If this fails, the regular check below calls it again until `locked` turns true.
      void window.kivo.session.lockNow().catch(() => {})
    }
    const steps: [at: number, run: () => void][] = [
      [expiresAt - WARN_BEFORE_MS, () => warn(Math.max(1, Math.round((expiresAt - Date.now()) / 60_000)))],
      [expiresAt - FINAL_BEFORE_MS, () => warn(1)],
      [expiresAt, lock],
    ]
    const timers = steps.flatMap(([at, run]) => {
      const wait = at - Date.now()
      // Overdue steps run at once and in order. With five minutes left, the first warns with 5 and
      // the others get timers of four and five minutes.
      if (wait <= 0) run()
      return wait > 0 && wait <= MAX_TIMER_MS ? [window.setTimeout(run, wait)] : []
    })
    // A computer's sleep stops its timers, but not the sign-in's time. Without a session, every page fails to load.
    const afterSleep = window.setInterval(() => Date.now() >= expiresAt && lock(), MINUTE_MS)
    return () => {
      window.clearInterval(afterSleep)
      for (const timer of timers) window.clearTimeout(timer)
      notification.destroy(NOTICE_KEY)
    }
  }, [expiresAt, locked, notification])
}
