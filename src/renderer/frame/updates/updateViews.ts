/*
 * Turns an update status into what the gate, the toasts, the banner and the settings show. The
 * functions keep no state and take the time as `now` where it matters, so the components only have
 * to draw the result. Where a function may return null, there is nothing to show or to change. The
 * switches have no default case, so that under strict null checks a status added later becomes a
 * type error here.
 */
import type { UpdateStatus } from '#shared/account/updates.ts'
import { describeInstallTime, GENERIC_RELEASE_NOTES } from '#shared/account/updateTimes.ts'

import { STATUS_COPY, UPDATE_COPY, WAITING_COPY } from './updateCopy.ts'

export interface GateAction {
  label: string
  /**
   * UpdateRequiredGate acts on this; the label is only shown.
   */
  kind: 'restart' | 'retry' | 'download'
}

export interface GateView {
  line: string
  busy?: boolean
  /**
   * Left out while the size is unknown; the gate then passes null as the total.
   */
  bytes?: { transferred: number; total: number }
  primary?: GateAction
  secondary?: GateAction
  note?: string
}

const RETRY: GateAction = { label: 'Try again', kind: 'retry' }
const DOWNLOAD: GateAction = { label: 'Download Kivo', kind: 'download' }

/**
 * Decimal megabytes: 12,300,000 bytes read as 12.3 MB.
 */
const MEGABYTE = 1e6

/** "12.3 MB of 80.0 MB" */
export const megabytes = (done: number, total: number): string =>
  `${(done / MEGABYTE).toFixed(1)} MB of ${(total / MEGABYTE).toFixed(1)} MB`

export const gateIntro = (minVersion: string | null): string =>
  `This version of Kivo is out of date and can't connect anymore. The update takes a minute.${
    minVersion ? ` You need version ${minVersion} or newer.` : ''
  }`

/** The full installer, for a copy that can't update itself. */
export const downloadUrl = (updatesUrl: string, isMac: boolean): string =>
  `${updatesUrl.replace(/\/+$/, '')}${isMac ? '/mac/Kivo-Install.dmg' : '/win-bootstrap/Kivo-Setup.exe'}`

/**
 * Answers for every status and for null too, since the gate covers the app and needs something to
 * say. The busy views carry no button.
 */
export function updateGateView(status: UpdateStatus | null): GateView {
  switch (status?.status) {
    case 'available':
      return { line: 'Downloading the update…', busy: true }
    case 'downloading': {
      // Without progress, or with a total of 0, there are no bytes to show. The cap keeps the
      // count within the total: 82 of 80 million bytes shows as 80 of 80.
      const { transferred = 0, total = 0 } = status.progress ?? {}
      const bytes = total > 0 ? { bytes: { transferred: Math.min(transferred, total), total } } : {}
      return { line: 'Downloading the update…', busy: true, ...bytes }
    }
    case 'downloaded':
      return {
        line: 'The update is ready. Kivo restarts to finish.',
        primary: { label: 'Restart now', kind: 'restart' },
        note: 'On a call? Kivo waits until it ends.',
      }
    // The gate is open because this version is refused, so finding no update is no good news here.
    // It offers a new check and the full installer.
    case 'not_available':
      return {
        line: "The update isn't ready for this computer yet. Try again in a few minutes.",
        primary: RETRY,
        secondary: DOWNLOAD,
      }
    case 'error':
      return {
        line: "Kivo couldn't get the update. Check your internet connection and try again.",
        primary: RETRY,
        secondary: DOWNLOAD,
      }
    // Another check can't help a copy that doesn't update itself, so the download is the main
    // button.
    case 'disabled':
      return {
        line: "This copy of Kivo can't update itself. Download the new version and install it.",
        primary: DOWNLOAD,
      }
    case 'idle':
    case 'checking':
    case 'installing':
    case undefined:
      return { line: 'Looking for the update…', busy: true }
  }
}

/**
 * `close` takes the toast away, while null leaves whatever is there as it is.
 */
export type UpdateNoticeView =
  | { kind: 'close' }
  | { kind: 'loading' | 'success' | 'error' | 'info'; text: string }
  | null

/** Only an install, and a check that the person asked for, are followed by notices. */
export function updateNotice(status: UpdateStatus): UpdateNoticeView {
  const { interactive, version, currentVersion, progress, errorDuring, waitingFor } = status
  if (status.status === 'installing') return { kind: 'loading', text: UPDATE_COPY.installing }
  // Stands before the `interactive` test, so it also counts for updates that nobody asked for. The
  // download's toast goes, unless an administrator is needed.
  if (status.status === 'downloaded')
    return waitingFor === 'needs_admin' ? { kind: 'error', text: WAITING_COPY.needs_admin } : { kind: 'close' }
  if (!interactive) return null
  switch (status.status) {
    case 'checking':
      return { kind: 'loading', text: UPDATE_COPY.checking }
    case 'available':
      return { kind: 'loading', text: UPDATE_COPY.downloading(version) }
    case 'downloading': {
      // Rounds down and stays within 0 to 100, so 99.7 reads 99% and not yet 100%. A missing or
      // non-finite number leaves the percentage out; the `?? 0` is only there for the type
      // checker.
      const percent = Number.isFinite(progress?.percent)
        ? Math.min(100, Math.max(0, Math.floor(progress?.percent ?? 0)))
        : undefined
      return { kind: 'loading', text: UPDATE_COPY.downloading(version, percent) }
    }
    case 'not_available':
      return { kind: 'success', text: UPDATE_COPY.upToDate(currentVersion) }
    case 'error':
      return { kind: 'error', text: errorDuring === 'download' ? UPDATE_COPY.downloadFailed : UPDATE_COPY.checkFailed }
    case 'disabled':
      return { kind: 'info', text: UPDATE_COPY.cantUpdate }
    case 'idle':
      return null
  }
}

/**
 * Hides one version while the time is below `until`, in milliseconds. Another version shows
 * regardless.
 */
export interface BannerDismissal {
  version: string
  until: number
}

export interface BannerView {
  text: string
  notes: string | null
  action: { label: string; disabled: boolean }
  /** When a downloaded update may also install later. */
  choices: { tonight: boolean } | null
  dismissible: boolean
  version: string
}

/**
 * The order decides: an install under way comes before a call, and a call before a queued restart.
 * On a call, a queued restart reads "Restarts after your call", and one not yet asked for reads
 * "Restart after your call".
 */
function bannerAction({ status, onCall, restartQueued }: UpdateStatus, offersChoices: boolean): string {
  if (status === 'installing') return UPDATE_COPY.restarting
  if (onCall) return restartQueued ? UPDATE_COPY.restartsAfterCall : UPDATE_COPY.restartAfterCall
  if (restartQueued && status !== 'downloaded') return UPDATE_COPY.gettingReady
  return offersChoices ? UPDATE_COPY.restartNow : UPDATE_COPY.restart
}

export function updateBannerView(
  status: UpdateStatus | null,
  dismissal: BannerDismissal | null,
  now: number,
): BannerView | null {
  if (!status || status.status === 'disabled') return null
  const { unfinishedVersion, restartQueued, plan, needsAdmin, releaseNotes } = status
  const installing = status.status === 'installing'
  const isThere = installing || status.status === 'downloaded'
  // The version being installed or already downloaded comes first, then one that didn't finish.
  // While 2.2 is still downloading, an unfinished 2.1 is the one shown; without it there is no
  // banner.
  const version = (isThere && status.version) || unfinishedVersion
  if (!version) return null
  // A downloaded version that already failed to finish isn't ready in this sense, so it gets
  // neither notes nor choices.
  const ready = status.status === 'downloaded' && unfinishedVersion !== version
  const isPending = installing || restartQueued
  // A dismissal can't hide an install that is running or queued.
  if (!isPending && dismissal?.version === version && now < dismissal.until) return null
  // A plan keeps the banner away: "tonight" as long as it has an install time, "later" until
  // `remindAt`. With a reminder at 8:00, the banner is back at 8:00 exactly.
  if (ready && !restartQueued) {
    if (plan?.choice === 'tonight' && plan.installAt !== null) return null
    if (plan?.choice === 'later' && plan.remindAt !== null && plan.remindAt > now) return null
  }
  // Choices and dismissal exclude each other: a ready update offers choices, an unfinished one can
  // be dismissed, and a pending one has neither and a disabled button.
  const offersChoices = ready && !restartQueued
  return {
    text: unfinishedVersion === version ? UPDATE_COPY.unfinished(version) : UPDATE_COPY.ready(version),
    notes: ready ? releaseNotes || GENERIC_RELEASE_NOTES : null,
    action: { label: bannerAction(status, offersChoices), disabled: isPending },
    choices: offersChoices ? { tonight: !needsAdmin } : null,
    dismissible: !isPending && !offersChoices,
    version,
  }
}

export interface ScheduleView {
  text: string
  waiting: string | null
  /** Names the action that drops the planned install. */
  cancelLabel: string | null
  /**
   * True only when nothing is due or planned and no administrator is needed.
   */
  canSchedule: boolean
}

/** When a downloaded update installs, for the settings. */
export function updateScheduleView(status: UpdateStatus | null, now: number): ScheduleView | null {
  if (status?.status !== 'downloaded' || !status.version) return null
  const { plan, restartQueued, waitingFor, needsAdmin } = status
  const kivo = `Kivo ${status.version}`
  const at = plan?.installAt ?? null
  // A plan is due from its very minute on: with `installAt` equal to `now`, it already counts. A
  // queued restart is due without any plan, and then has no cancel label.
  const isDue = restartQueued || (at !== null && now >= at)
  const cancelTonight = 'Don’t install tonight'
  if (isDue)
    return {
      text: `${kivo} installs as soon as it can.`,
      waiting: waitingFor && WAITING_COPY[waitingFor],
      cancelLabel: restartQueued ? null : cancelTonight,
      canSchedule: false,
    }
  if (at !== null) {
    // The cancel label below depends on this wording: only a text that begins with "tonight" gets
    // "Don’t install tonight".
    const when = describeInstallTime(at, now)
    // A "later" plan can have an install time as well as a reminder, which is mentioned only while
    // it lies ahead.
    const reminds = plan?.choice === 'later' && plan.remindAt !== null && plan.remindAt > now
    return {
      text: `${kivo} installs ${when}.${reminds ? ' We’ll remind you in the morning first.' : ''}`,
      waiting: null,
      cancelLabel: when.startsWith('tonight') ? cancelTonight : 'Don’t install automatically',
      canSchedule: false,
    }
  }
  // Comes after the planned times, so an existing plan is shown even when an administrator is
  // needed.
  if (needsAdmin)
    return { text: `${kivo} is ready.`, waiting: WAITING_COPY.needs_admin, cancelLabel: null, canSchedule: false }
  return {
    text: `${kivo} is ready. It installs when you restart or quit Kivo.`,
    waiting: null,
    cancelLabel: null,
    canSchedule: true,
  }
}

/**
 * Null, for an idle or installing update or before any status, means that the settings have no
 * line to show.
 */
export function updateStatusText(status: UpdateStatus | null): string | null {
  switch (status?.status) {
    case 'checking':
      return UPDATE_COPY.checking
    case 'available':
      return STATUS_COPY.available(status.version)
    case 'downloading':
      return STATUS_COPY.downloading(status.progress?.percent)
    case 'downloaded':
      return STATUS_COPY.downloaded(status.version)
    case 'not_available':
      return STATUS_COPY.notAvailable
    case 'error':
      return STATUS_COPY.error
    case 'disabled':
      return STATUS_COPY.disabled
    case 'idle':
    case 'installing':
    case undefined:
      return null
  }
}
