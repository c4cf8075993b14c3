/*
 * Connects the emergency policy and the reporter to their files, the signed-in API, the clock and
 * the log. When one of the files is purged, the matching memory is cleared too, so that one
 * practice's data doesn't carry over to the next.
 */
import { callIdentity } from '#main/calls/identity/callIdentityService.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { EMERGENCY_POLICY_FILE, EMERGENCY_REPORTS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'

import { createEmergencyPolicy } from './emergencyPolicyCore.ts'
import { createEmergencyReporter } from './emergencyReporterCore.ts'

const reports = jsonFile(EMERGENCY_REPORTS_FILE)

export const emergencyPolicy = createEmergencyPolicy(jsonFile(EMERGENCY_POLICY_FILE), logger.warn)

export const emergencyReport = createEmergencyReporter({
  request: signedInRequest,
  deviceId: callIdentity.thisDeviceId,
  load: reports.read,
  // Once nothing is waiting, the file goes away instead of holding an empty list.
  save: (entries) => (entries.length > 0 ? reports.write(entries) : reports.remove()),
  now: () => runtime().now(),
  log: logger.info,
})

// The policy reads its file again at the next question.
onFilePurged(EMERGENCY_POLICY_FILE, emergencyPolicy.forget)
onFilePurged(EMERGENCY_REPORTS_FILE, () => {
  emergencyReport.forget()
  // A pass that ended during the purge may have written the file again.
  return reports.remove()
})
