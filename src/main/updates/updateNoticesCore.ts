import { shouldNotify } from '#main/core/desktop/noticeRules.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ComputerPrefs, NotificationPrefs } from '#shared/account/computerPrefs.ts'
import type { UpdateStatus } from '#shared/account/updates.ts'
import { describeInstallTime } from '#shared/account/updateTimes.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'
import type { Notice, NoticeEvent } from '#shell/api.ts'

import type { Updates } from './updatesCore.ts'

const REMIND_AFTER_MS = 3 * DAY_MS
const NOTICE_POLL_MS = 60_000

export interface NoticeRecord {
  version: string
  notifiedAt: number
  remindedAt?: number
}

type Kind = 'first' | 'reminder'
type Decision =
  | { kind: 'nothing' }
  | { kind: 'wait'; reason: 'on_call' | 'notifications_off' }
  | { kind: 'seen' | 'show'; notice: Kind }

function noticeRecordFrom(value: unknown): NoticeRecord | null {
  const { version, notifiedAt, remindedAt } = recordOf(value)
  const named = textOrNull(version)
  const reminded = numberOrNull(remindedAt)
  if (!named) return null
  return { version: named, notifiedAt: numberOrNull(notifiedAt) ?? 0, ...(reminded ? { remindedAt: reminded } : {}) }
}

/** Once for each version, and one reminder: in the morning that "later" promised, or after three days. */
function dueNotice({ version, plan }: UpdateStatus, record: NoticeRecord | null, now: number): Kind | null {
  if (record?.version !== version) return 'first'
  const { remindedAt = 0, notifiedAt } = record
  const promised = plan?.choice === 'later' ? plan.remindAt : null
  if (promised !== null && promised <= now && remindedAt < promised) return 'reminder'
  return !remindedAt && now - notifiedAt >= REMIND_AFTER_MS ? 'reminder' : null
}

function decideUpdateNotice(given: {
  status: UpdateStatus
  record: NoticeRecord | null
  prefs: NotificationPrefs
  onCall: boolean
  focused: boolean
  now: number
}): Decision {
  const { status, record, prefs, onCall, focused, now } = given
  const { plan } = status
  if (status.status !== 'downloaded' || !status.version || status.restartQueued) return { kind: 'nothing' }
  if (plan?.choice === 'tonight' && plan.installAt !== null) return { kind: 'nothing' }
  if (plan?.choice === 'later' && plan.remindAt !== null && plan.remindAt > now) return { kind: 'nothing' }
  const notice = dueNotice(status, record, now)
  if (!notice) return { kind: 'nothing' }
  if (onCall) return { kind: 'wait', reason: 'on_call' }
  if (!shouldNotify(prefs, { kind: 'other' }, new Date(now))) return { kind: 'wait', reason: 'notifications_off' }
  return { kind: focused ? 'seen' : 'show', notice }
}

export interface UpdateNoticesDeps {
  updates: Pick<Updates, 'getStatus' | 'onChange' | 'installUpdate' | 'revealBanner' | 'isOnCall'>
  isFocused: () => boolean
  showWindow: () => void
  prefs: () => ComputerPrefs
  isSupported: () => boolean
  notify: (notice: Notice, listener: (event: NoticeEvent) => void) => () => void
  /** Only macOS draws a notice's buttons reliably. */
  hasButtons: boolean
  record: { read: () => unknown; write: (record: NoticeRecord) => Promise<void> }
  info: LogEvent
  now: () => number
}

/** Tells the person that a downloaded update is ready. */
export function createUpdateNotices(deps: UpdateNoticesDeps) {
  const { updates, info, now } = deps
  let record: NoticeRecord | null | undefined
  let waitReason: string | null = null
  let toldUnsupported = false
  let close: (() => void) | null = null

  function remember(version: string, kind: Kind): void {
    record = kind === 'first' || !record ? { version, notifiedAt: now() } : { ...record, remindedAt: now() }
    void deps.record.write(record).catch(() => {})
  }

  function show(status: UpdateStatus, version: string, kind: Kind): void {
    const at = status.plan?.installAt ?? null
    const planned = at !== null && at > now()
    const notice: Notice = {
      title: `Kivo ${version} is ready`,
      body: planned
        ? `Installs ${describeInstallTime(at, now())} if no one is on a call. Kivo reopens by itself.`
        : 'Restart to update. Kivo will reopen by itself.',
      silent: !deps.prefs().sounds.notification_sound,
      ...(deps.hasButtons ? { actions: ['Restart'] } : {}),
    }
    const bringForward = () => {
      updates.revealBanner()
      deps.showWindow()
    }
    close?.()
    remember(version, kind)
    info('notification_requested', { to: version, kind })
    close = deps.notify(notice, (event) => {
      info(`notification_${event.kind}`, { to: version, kind })
      if (event.kind === 'clicked') bringForward()
      if (event.kind !== 'action' || event.index !== 0) return
      if (updates.isOnCall()) bringForward()
      updates.installUpdate()
    })
  }

  function evaluate(): void {
    if (record === undefined) record = noticeRecordFrom(deps.record.read())
    const status = updates.getStatus()
    const { version } = status
    const decision = decideUpdateNotice({
      status,
      record,
      prefs: deps.prefs().notifications,
      onCall: updates.isOnCall(),
      focused: deps.isFocused(),
      now: now(),
    })
    if (decision.kind === 'wait') {
      if (decision.reason !== waitReason) info('notification_waiting', { to: version, reason: decision.reason })
      waitReason = decision.reason
      return
    }
    waitReason = null
    if (decision.kind === 'nothing' || !version) return
    if (decision.kind === 'seen') {
      remember(version, decision.notice)
      return info('notification_skipped_window_open', { to: version, kind: decision.notice })
    }
    if (deps.isSupported()) return show(status, version, decision.notice)
    if (!toldUnsupported) info('notification_unsupported', { to: version })
    toldUnsupported = true
  }

  return {
    evaluate,
    start: () => {
      updates.onChange(evaluate)
      setInterval(evaluate, NOTICE_POLL_MS).unref()
      evaluate()
    },
  }
}
