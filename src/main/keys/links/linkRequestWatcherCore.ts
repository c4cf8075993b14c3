/*
 * Polls for pending link requests and turns each new one into a desktop notice that leads to the
 * screen where it can be approved. A first check runs 15 s after the start, then one every 120 s,
 * and another when the legal hold is released. The checks share a set of request ids, which keeps
 * a request from being announced again while the watcher runs.
 */
import { oneRun } from '#main/core/async/oneRun.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'

const FIRST_CHECK_MS = 15_000
const CHECK_MS = 120_000

export interface LinkRequestWatcherDeps {
  signedIn: () => Promise<boolean>
  listPending: () => Promise<PendingLinkRequest[]>
  notify: (notice: NotifyRequest) => void
  legalHold: { isHeld: () => boolean; onRelease: (listener: () => void) => () => void }
  desktopPlatform: string
  warn: LogEvent
}

export function noticeOf(request: PendingLinkRequest, desktopPlatform: string): NotifyRequest {
  // A platform that is absent or not listed here falls through to "device".
  const kinds: Record<string, string> = { ios: 'phone', android: 'phone', [desktopPlatform]: 'computer' }
  const kind = kinds[request.platform ?? ''] ?? 'device'
  const name = request.requester_name ?? request.device_name
  const notice = { kind: 'link_requests' as const, key: request.request_id }
  const shows = `The ${kind} shows code ${request.verification_code}.`
  return request.scope_type === 'practice' || request.scope_type === 'inbox'
    ? {
        ...notice,
        title: name ? `${name} wants to use Kivo on a new ${kind}` : `A ${kind} is asking to use Kivo`,
        body: `Open Settings, then Security, to approve it. ${shows}`,
        routeTo: '/settings',
      }
    : {
        ...notice,
        title: name ? `${name} wants a line on their ${kind}` : `A ${kind} is asking for a line`,
        body: `Open Numbers, choose the line, then Phone. ${shows}`,
        routeTo: '/numbers',
      }
}

/** Shows one notice for each computer or phone that asks for approval. */
export function createLinkRequestWatcher(deps: LinkRequestWatcherDeps) {
  const { legalHold, warn } = deps
  const seen = new Set<string>()
  let stopWatching: (() => void) | null = null

  const check = oneRun(async () => {
    // Returns before anything is marked as seen, so the check on release still announces what
    // arrived during the hold.
    if (legalHold.isHeld()) return
    try {
      if (!(await deps.signedIn())) return
      const pending = await deps.listPending()
      const telling = pending.filter((one) => one.scope_type !== 'practice' || one.can_approve === true)
      const fresh = telling.filter((one) => !seen.has(one.request_id))
      // A practice request that can't be approved here is left unmarked, so a later check
      // announces it once can_approve is true. Marking comes before notifying, so a notice that
      // throws isn't repeated.
      for (const one of telling) seen.add(one.request_id)
      for (const one of fresh) deps.notify(noticeOf(one, deps.desktopPlatform))
    } catch (error) {
      warn('link_request_watch_failed', { error: String(error) })
    }
  })

  return {
    start(): void {
      // A second start would otherwise leave a set of timers that stop can't reach.
      if (stopWatching) return
      const off = legalHold.onRelease(() => void check())
      const first = setTimeout(() => void check(), FIRST_CHECK_MS)
      const interval = setInterval(() => void check(), CHECK_MS)
      stopWatching = () => {
        off()
        clearTimeout(first)
        clearInterval(interval)
      }
    },
    stop(): void {
      stopWatching?.()
      stopWatching = null
      // After a stop and a new start, requests that are still pending are announced again.
      seen.clear()
    },
    reset: () => seen.clear(),
  }
}
