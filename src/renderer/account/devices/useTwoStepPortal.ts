import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { tellPages } from '#renderer/data/pageEvents.ts'
import { reloadQueries } from '#renderer/data/queryClient.ts'
import { useOpenLink } from '#renderer/data/useOpenLink.ts'
import { SNAPSHOT_KEY } from '#renderer/data/useSettingsSnapshot.ts'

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
