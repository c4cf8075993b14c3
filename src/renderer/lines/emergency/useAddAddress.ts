import { sameSession } from '#renderer/data/kept/resets.ts'
import { setQuery } from '#renderer/data/reading/queryClient.ts'
import { reloadServerLines } from '#renderer/lines/useServerLines.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import type { EmergencyAddressInput } from '#shared/lines/lines.ts'
import { andList } from '#shared/values/words.ts'
import { useToast } from '#ui/useToast.ts'

import { addressInOneLine } from './addressForm.ts'
import { e911LineName } from './e911State.ts'
import { ADDRESSES_KEY } from './useEmergencyAddresses.ts'

/**
 * A new default address reaches a line only when its 911 setup runs again. Returns the names of the lines that still
 * lack it, and rejects when the lines can't be read.
 */
export async function applyDefaultAddress(): Promise<string[]> {
  const { lineControls } = window.kivo
  const isCurrent = sameSession()
  const missed: string[] = []
  for (const line of await lineControls.all()) {
    if (line.emergency_address_id || isTollFreeE164(line.telnyx_number) || !isCurrent()) continue
    await lineControls.setLineEmergency(line.id, null).catch(() => missed.push(e911LineName(line)))
  }
  void reloadServerLines()
  return missed
}

/** Returns a function that checks and stores an address. The practice's first one becomes its default. */
export function useAddAddress() {
  const toast = useToast()

  return async function addAddress(form: EmergencyAddressInput) {
    const { lineControls } = window.kivo
    const isCurrent = sameSession()
    // Only a fresh, empty list proves that no line depends on the default address.
    const list = await lineControls.emergencyAddresses()
    if (!isCurrent()) throw new Error('NOT_SENT')
    const isFirst = list?.addresses.length === 0
    // It may be there from an attempt whose answer was lost.
    const known = list?.addresses.find(({ text }) => text.toLowerCase() === addressInOneLine(form).toLowerCase())
    const answer = known ? { ok: true as const, address: known } : await lineControls.addEmergencyAddress(form, isFirst)
    if (!answer.ok || !list || !isCurrent()) return answer

    const addresses = known ? list.addresses : [...list.addresses, answer.address]
    const default_id = isFirst ? answer.address.id : list.default_id
    setQuery(ADDRESSES_KEY, { ...list, addresses, default_id, suggested: null })
    if (isFirst) {
      const missed = await applyDefaultAddress().catch(() => ['your lines'])
      if (missed.length > 0 && isCurrent())
        toast.warning(`The address is saved, but may not have reached ${andList(missed)}. Check 911 in Lines.`, {
          seconds: 12,
        })
    }
    return answer
  }
}
