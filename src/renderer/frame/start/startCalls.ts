import { kivoConfig } from '#renderer/data/kivoConfig.ts'

const { kivo } = window

/** What the start-up asks of the main process. */
export const startCalls = {
  practiceScope: kivoConfig.practiceScope,
  getSession: () => kivo.auth.getSession(),
  ringOnlyAvailable: () => kivo.callManager.ringOnlyAvailable(),
  renewalAvailable: () => kivo.session.renewalAvailable(),
  isUnlocked: () => kivo.lineKeys.isUnlocked(),
  hasLines: () => kivo.lineKeys.hasLines(),
  storedLines: () => kivo.lines.list(),
  refreshLines: () => kivo.lines.refresh(),
  localSettings: (practiceId: string, userId: string) => kivo.settings.getLocalSettings({ practiceId, userId }),
  approvalStatus: () => kivo.deviceLinks.approvalStatus(),
  requestInBackground: () => kivo.deviceLinks.requestInBackground(),
  memberships: () => kivo.settings.memberships(),
  recoveryState: () => kivo.lineKeys.recoveryState(),
}

export type StartCalls = typeof startCalls
