/*
 * Keeps a picture of this computer's calling client, read anew every 3 seconds, and adds this
 * device's id and whether the ready line has an active linked phone.
 */
import { useState } from 'react'

import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { deviceKind } from '#shared/account/devices.ts'
import { usePolling } from '#ui/usePolling.ts'

import type { ThisComputer } from './routing/whoRings.ts'

const POLL_MS = 3000

/**
 * The ids are sorted because the poll compares JSON: the same lines in another order would
 * otherwise count as a change and render again.
 */
const readClient = () => ({
  readyLineId: telnyxBridge.readyLineId(),
  identityLines: telnyxBridge
    .identityLines()
    .map(({ lineId }) => lineId)
    .toSorted(),
})

/** Null when it can't be told. */
export const hasLinkedPhone = (lineId: string): Promise<boolean | null> =>
  window.kivo.deviceLinks.list(lineId).then(
    (links) => links.some(({ status, platform }) => status === 'active' && deviceKind(platform) === 'phone'),
    () => null,
  )

export function useThisComputer(): ThisComputer {
  const [client, setClient] = useState(readClient)
  usePolling(() => {
    const next = readClient()
    if (JSON.stringify(next) !== JSON.stringify(client)) setClient(next)
  }, POLL_MS)

  const { readyLineId } = client
  const device = useLoad({ key: ['lines', 'thisDevice'], load: () => window.kivo.callManager.thisDeviceId() })
  const phone = useLoad({
    key: ['lines', 'phoneLinked', readyLineId],
    load: () => hasLinkedPhone(readyLineId ?? ''),
    enabled: readyLineId !== null,
  })
  // Null covers a load that has no data yet as well as a phone that can't be told.
  return { ...client, deviceId: device.data ?? null, phoneLinked: phone.data ?? null }
}
