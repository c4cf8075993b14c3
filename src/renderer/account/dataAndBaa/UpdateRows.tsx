/*
 * Shows which version runs, how far an update has come and when it will be installed, with a
 * switch for overnight installs. The status from useUpdateStatus decides which rows and buttons
 * appear. A manual check puts its result into that same state through setStatus, while the other
 * updater calls leave their results unread here. The overnight switch is separate and works on the
 * saved preferences.
 */
import { Button } from 'antd'

import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { UnreadRow } from '#renderer/account/settings/UnreadRow.tsx'
import { usePrefs } from '#renderer/account/settings/usePrefs.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { megabytes, updateScheduleView, updateStatusText } from '#renderer/frame/updates/updateViews.ts'
import { useUpdateStatus } from '#renderer/frame/updates/useUpdateStatus.ts'
import type { UpdateStatus } from '#shared/account/updates.ts'
import { quietTimeLabel } from '#shared/account/updateTimes.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoProgress } from '#ui/loaders/KivoProgress.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { useNow } from '#ui/useNow.ts'

/**
 * Serves as the general failure text and as the text for the code UNKNOWN, so both cases read the
 * same.
 */
const CHECK_FAILED = 'Couldn’t check for updates. Try again later.'

/**
 * A queued restart is worded as a fact, because its button is disabled by then; otherwise the text
 * is an offer. Queued during a call gives “Restarts after your call”, while not queued and no call
 * gives “Restart now”.
 */
const restartLabel = ({ restartQueued, onCall }: UpdateStatus) =>
  restartQueued
    ? onCall
      ? 'Restarts after your call'
      : 'Restarting soon…'
    : onCall
      ? 'Restart after your call'
      : 'Restart now'

/** Version, schedule and overnight installs of this copy of Kivo. */
export function UpdateRows({ version }: { version: string | undefined }) {
  // May still be empty, hence the optional chaining below. The version row then shows its check
  // button, and the schedule row and the progress bar stay away.
  const [status, setStatus] = useUpdateStatus()
  const now = useNow('minute').getTime()
  const { updater } = window.kivo
  const check = useAction(() => updater.checkForUpdates(), {
    failure: CHECK_FAILED,
    codes: { UNKNOWN: CHECK_FAILED },
    onDone: setStatus,
  })
  const install = useAction(() => updater.installUpdate())
  // With a schedule, the second row carries the text, so the version row drops its own
  // description.
  const schedule = updateScheduleView(status, now)
  // Comes from the reported status, while check.busy covers the call made here. Either one
  // disables the button, so no check starts on top of a running check or download.
  const isBusy = status?.status === 'checking' || status?.status === 'downloading'
  // The empty object is needed because destructuring null or undefined would throw.
  const { progress } = status ?? {}

  return (
    <>
      <SettingsRow
        label={`Version ${version ?? '…'}`}
        description={schedule ? null : updateStatusText(status)}
        control={
          status?.status !== 'downloaded' && (
            <LinkButton disabled={isBusy || check.busy} onClick={check.run}>
              Check for updates
            </LinkButton>
          )
        }
      />
      {status && schedule && (
        <SettingsRow
          label="Update schedule"
          description={[schedule.text, status.releaseNotes, schedule.waiting].filter(Boolean).map((line) => (
            <div key={line}>{line}</div>
          ))}
          control={
            <>
              {schedule.cancelLabel && (
                <LinkButton onClick={() => void updater.cancelSchedule()}>{schedule.cancelLabel}</LinkButton>
              )}
              {schedule.canSchedule && (
                <LinkButton onClick={() => void updater.choose('tonight')}>Install tonight</LinkButton>
              )}
              <Button disabled={status.restartQueued} onClick={install.run}>
                {restartLabel(status)}
              </Button>
            </>
          }
        />
      )}
      {status?.status === 'downloading' && (
        <KivoProgress
          label="Downloading the update"
          value={progress?.transferred ?? 0}
          total={progress?.total ?? null}
          format={megabytes}
          hint="You can keep using Kivo while this finishes."
        />
      )}
      <OvernightRow needsAdmin={status?.needsAdmin ?? false} />
    </>
  )
}

/**
 * Until the preferences are read, UnreadRow takes the place of the switch, so that no position is
 * shown that isn't the saved one. needsAdmin changes the description alone: the switch keeps its
 * value and can still be moved.
 */
function OvernightRow({ needsAdmin }: { needsAdmin: boolean }) {
  const [prefs, save, read] = usePrefs()
  const label = 'Install updates automatically overnight'
  if (!prefs) return <UnreadRow label={label} from={read} />
  return (
    <SwitchRow
      label={label}
      description={
        needsAdmin
          ? 'This computer needs an administrator to install updates, so Kivo waits for you to choose Restart now.'
          : `Kivo restarts around ${quietTimeLabel()} when no one is on a call or using the computer, and reopens by itself.`
      }
      checked={prefs.updates.auto_overnight}
      onChange={(on) => save({ updates: { auto_overnight: on } })}
    />
  )
}
