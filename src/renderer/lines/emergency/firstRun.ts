/*
 * Decides whether an administrator still has to go through the 911 first run, and which address it
 * should show. Both answers come from the same loaded address list.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { EmergencyAddresses } from '#shared/lines/lines.ts'

import { addressInOneLine } from './addressForm.ts'

export const emergencyCallingOn = (): boolean => kivoConfig.emergencyCalling

/**
 * `acknowledged` must be exactly false, so a list that is null or still undefined doesn't start
 * the first run.
 */
export const needsE911FirstRun = (list: EmergencyAddresses | null | undefined, admin: boolean): boolean =>
  emergencyCallingOn() && admin && list?.acknowledged === false

/** The office address; its id is null while it is only the service's suggestion. */
export function firstRunAddress(
  list: EmergencyAddresses | null | undefined,
): { id: string | null; text: string } | null {
  if (!list) return null
  // A default id that matches no address falls back to the first address, and an empty list leads
  // on to the suggestion.
  const saved = list.addresses.find(({ id }) => id === list.default_id) ?? list.addresses[0]
  return saved ?? (list.suggested?.street_address ? { id: null, text: addressInOneLine(list.suggested) } : null)
}
