/*
 * Gathers what concerns the app on this computer: version and updates, appearance, opening at
 * login, a test notification and links to help. The settings and actions go through the system and
 * updater calls of window.kivo, except the appearance, which is handled by the theme. Each action
 * reports its own failure, and what it returns is fed back into the state that the row shows.
 */
import { Button } from 'antd'

import { APPEARANCES } from '#renderer/account/dataAndBaa/AppCard.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { updateStatusText } from '#renderer/frame/updates/updateViews.ts'
import { useUpdateStatus } from '#renderer/frame/updates/useUpdateStatus.ts'
import { ExternalLinkIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { writeAppearance } from '#ui/theme/appearance.ts'
import { useAppearance } from '#ui/theme/useAppearance.ts'
import { useToast } from '#ui/useToast.ts'

/**
 * Used both as the general failure text and for the UNKNOWN code, so that the two read the same.
 */
const CHECK_FAILED = "Couldn't check for updates. Try again later."

/** This copy of Kivo on this computer, and where to get help. */
export function SystemTab() {
  const toast = useToast()
  const appearance = useAppearance()
  const openLink = useOpenLink()
  // Has no data until the system has answered. The switch then shows off but is disabled, so
  // nobody can act on a value that isn't known yet.
  const atLogin = useLoad({ key: ['account', 'openAtLogin'], load: () => window.kivo.system.getOpenAtLogin() })
  // The result of the call goes straight into the loaded value, so the switch ends up showing what
  // came back rather than what was asked for.
  const setAtLogin = useAction((on: boolean) => window.kivo.system.setOpenAtLogin(on), {
    failure: "That setting couldn't be changed.",
    onDone: atLogin.set,
  })
  // The call can succeed without a notification appearing. That isn't a failure, so it is handled
  // in onDone.
  const test = useAction(() => window.kivo.system.testNotification(), {
    failure: "The test notification couldn't be sent.",
    // Warns only if nothing was shown. Otherwise the notification itself is the answer, and no
    // toast is added.
    onDone: ({ shown }) =>
      !shown && toast.warning('Notifications are turned off for Kivo. Turn them on in your computer’s settings.'),
  })
  // Builds a button for a page outside the app. The site's button is labelled with the host of its
  // address alone, without scheme or path.
  const outside = (label: string, url: string) => (
    <Button size="small" onClick={() => openLink(url)}>
      {label} <ExternalLinkIcon size={12} />
    </Button>
  )
  return (
    <SettingsSection>
      <VersionRow />
      <SettingsRow
        label="Appearance"
        description="System follows this computer's light or dark setting."
        control={
          <SegmentedControl
            aria-label="Appearance"
            options={APPEARANCES}
            value={appearance}
            onChange={writeAppearance}
          />
        }
      />
      <SwitchRow
        label="Open at login"
        description="Start Kivo when you sign in to this computer, so your line is ready for calls."
        name="Open Kivo at login"
        checked={atLogin.data ?? false}
        disabled={atLogin.data === undefined}
        onChange={setAtLogin.run}
      />
      <SettingsRow
        label="Notifications"
        description="Check that calls and messages can reach you on this computer."
        control={
          <Button size="small" loading={test.busy} onClick={test.run}>
            Send a test
          </Button>
        }
      />
      <SettingsRow
        label="Help and support"
        description="Guides, answers, and a way to reach us."
        control={
          <>
            {outside('Help center', kivoConfig.helpUrl)} {outside(new URL(kivoConfig.siteUrl).host, kivoConfig.siteUrl)}
          </>
        }
      />
    </SettingsSection>
  )
}

/**
 * Shows the installed version with a single button that follows the update: it checks for one
 * until an update has been downloaded, then restarts to install it.
 */
function VersionRow() {
  // The setter lets the result of a manual check replace the status at once, so the description
  // and the button both follow it.
  const [status, setStatus] = useUpdateStatus()
  // Loaded apart from the update status; the row shows "…" in place of the version until it
  // arrives.
  const info = useLoad({ key: ['account', 'appInfo'], load: () => window.kivo.system.getAppInfo() })
  const check = useAction(() => window.kivo.updater.checkForUpdates(), {
    failure: CHECK_FAILED,
    codes: { UNKNOWN: CHECK_FAILED },
    onDone: setStatus,
  })
  // Started only from the button that appears once the status is 'downloaded'.
  const install = useAction(() => window.kivo.updater.installUpdate())
  // The status counts as well as the click, so a check or download that wasn't started by this
  // button also shows it as loading.
  const isBusy = status?.status === 'checking' || status?.status === 'downloading' || check.busy
  return (
    <SettingsRow
      label="Version"
      description={updateStatusText(status)}
      value={info.data?.appVersion ?? '…'}
      control={
        status?.status === 'downloaded' ? (
          <Button type="primary" size="small" onClick={install.run}>
            Restart to update
          </Button>
        ) : (
          <Button size="small" loading={isBusy} onClick={check.run}>
            Check for updates
          </Button>
        )
      }
    />
  )
}
