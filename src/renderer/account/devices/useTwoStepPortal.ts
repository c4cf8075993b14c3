import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { SNAPSHOT_KEY } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'

/** Picks up what changed in the browser without reloading the page, which would end a running call. */
function refreshAfterPortal() {
  const refresh = () => {
    tellPages('kivo-session-refresh', null)
    return reloadQueries(SNAPSHOT_KEY)
  }
  // Without the upgrade, the present session still holds.
  void window.kivo.auth.upgradeSession().then(refresh, refresh)
}

/** Opens the page in the browser on which two-step sign-in is set up and managed. */
export function useTwoStepPortal(): () => void {
  const openLink = useOpenLink()
  return () => {
    window.addEventListener('focus', refreshAfterPortal, { once: true })
    openLink(`${kivoConfig.authPortalUrl}?flow=mfa_enroll`)
  }
}
