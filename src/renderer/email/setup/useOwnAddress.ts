import { useState } from 'react'

import { useFreshOnce } from '#renderer/account/freshSignIn/useFreshOnce.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'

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
    const isCurrent = sameSession()
    const read = () => api.localPartsOn(domain).catch(() => null)
    let names = await read()
    // On a domain that has an address already, the proposed name doesn't count as the person's choice.
    const isChosen = wanted.local_part !== OWN_LOCAL_DEFAULT || names?.length === 0
    if (isChosen && names?.includes(wanted.local_part) === false && isCurrent()) {
      const added = await withFresh(() => api.addAddress(wanted))
      // Without a good answer, the address may be there all the same.
      names = added.ok ? [wanted.local_part] : await read()
    }
    const name = names?.includes(wanted.local_part) ? wanted.local_part : names?.[0]
    setFound({
      address: name ? `${name}@${domain}` : null,
      problem: isChosen && name !== wanted.local_part ? addressMissing(`${wanted.local_part}@${domain}`) : null,
    })
  }

  return { ...found, settle, dialog }
}
