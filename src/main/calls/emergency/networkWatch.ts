import { createHash } from 'node:crypto'
import { networkInterfaces, type NetworkInterfaceInfo } from 'node:os'

import { quietly } from '#main/core/async/quietly.ts'
import { push } from '#main/core/push.ts'

const POLL_MS = 20_000

type Address = Pick<NetworkInterfaceInfo, 'family' | 'address' | 'netmask' | 'internal'>

function networkOf({ address, netmask }: Address): string {
  const mask = netmask.split('.').map(Number)
  const octets = address.split('.').map((octet, index) => Number(octet) & (mask[index] ?? 0))
  return `${octets.join('.')}/${netmask}`
}

/** Names the IPv4 networks that this computer is on, whichever address it has in them. Null when it is on none. */
export function fingerprintOf(interfaces: Record<string, Address[] | undefined>): string | null {
  const networks = Object.entries(interfaces).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ family, address, internal }) => family === 'IPv4' && !internal && !address.startsWith('169.254.'))
      .map((address) => `${name}:${networkOf(address)}`),
  )
  if (networks.length === 0) return null
  return createHash('sha256').update(networks.toSorted().join('|')).digest('hex').slice(0, 16)
}

const read = () => quietly(() => fingerprintOf(networkInterfaces()))
let last: string | null = null
let watch: NodeJS.Timeout | undefined

function poll(): void {
  const fingerprint = read()
  if (fingerprint === last) return
  last = fingerprint
  push.toAll('emergency-network', fingerprint)
}

/** A changed network suggests that the computer has left its 911 address. The watch starts with the first call of `current`. */
export const networkWatch = {
  current(): string | null {
    watch ??= setInterval(poll, POLL_MS).unref()
    last = read()
    return last
  },
}
