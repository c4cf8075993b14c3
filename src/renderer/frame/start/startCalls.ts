/*
 * Gathers what start-up asks of window.kivo in one object, so that decideStart can be given other
 * answers. The functions look up window.kivo when they are called, while practiceScope is read
 * once on import.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

/** What the start-up asks of the main process. */
export const startCalls = {
  practiceScope: kivoConfig.practiceScope,
  getSession: () => window.kivo.auth.getSession(),
  ringOnlyAvailable: () => window.kivo.callManager.ringOnlyAvailable(),
  renewalAvailable: () => window.kivo.session.renewalAvailable(),
  isUnlocked: () => window.kivo.lineKeys.isUnlocked(),
  hasLines: () => window.kivo.lineKeys.hasLines(),
  storedLines: () => window.kivo.lines.listKnown(),
  // decideStart takes a failure here as an error, but a failure of storedLines as an empty list.
  refreshLines: () => window.kivo.lines.refresh(),
  localSettings: (practiceId: string, userId: string) => window.kivo.settings.getLocalSettings({ practiceId, userId }),
  approvalStatus: () => window.kivo.deviceLinks.approvalStatus(),
  requestInBackground: () => window.kivo.deviceLinks.requestInBackground(),
  memberships: () => window.kivo.settings.memberships(),
  recoveryState: () => window.kivo.lineKeys.recoveryState(),
}

export type StartCalls = typeof startCalls
