import { useState } from 'react'

import { useFreshOnce } from '#renderer/email/useFreshOnce.ts'

import type { OwnAddress, SetupApi } from './setupApi.ts'
import { addressMissing, SETUP_COPY } from './setupCopy.ts'
import { OWN_LOCAL_DEFAULT } from './setupReducer.ts'

/** Once the domain is connected, sees to it that the practice has the address that was chosen for it. */
export function useOwnAddress(api: SetupApi) {
  const { withFresh, dialog } = useFreshOnce(SETUP_COPY.freshSignIn)
  const [found, setFound] = useState<{ address: string | null; problem: string | null }>({
    address: null,
    problem: null,
  })

  async function settle(domain: string, wanted: OwnAddress) {
    const on = (localPart: string) => `${localPart}@${domain.toLowerCase()}`
    const chosen = on(wanted.local_part)
    const existing = await api.localPartsOn(domain).catch(() => null)
    // The proposed name is no wish, if there is another address already.
    const other = wanted.local_part === OWN_LOCAL_DEFAULT ? existing?.[0] : undefined
    if (existing?.includes(wanted.local_part)) return setFound({ address: chosen, problem: null })
    if (other) return setFound({ address: on(other), problem: null })
    const added = existing && (await withFresh(() => api.addAddress(wanted)))
    if (added?.ok) return setFound({ address: chosen, problem: null })
    setFound({ address: existing?.[0] ? on(existing[0]) : null, problem: addressMissing(chosen) })
  }

  return { ...found, settle, dialog }
}
