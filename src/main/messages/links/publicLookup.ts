import type { LookupAddress } from 'node:dns'
import { BlockList, isIP, type LookupFunction } from 'node:net'

const PRIVATE_RANGES = [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '224.0.0.0/3',
  // The unspecified and loopback addresses, and the old form that embeds an IPv4 address.
  '::/96',
  // Both lead on to an IPv4 address that stands in them, which may be a private one.
  '64:ff9b::/96',
  '2002::/16',
  '64:ff9b:1::/48',
  'fc00::/7',
  'fe80::/10',
  'fec0::/10',
  'ff00::/8',
]

const privateAddresses = new BlockList()
for (const range of PRIVATE_RANGES) {
  const [network = '', prefix] = range.split('/')
  privateAddresses.addSubnet(network, Number(prefix), isIP(network) === 6 ? 'ipv6' : 'ipv4')
}

/** An IPv4-mapped address is judged as the IPv4 address. What isn't an address counts as private. */
export function isPrivateAddress(address: string): boolean {
  const family = isIP(address)
  return family === 0 || privateAddresses.check(address, family === 6 ? 'ipv6' : 'ipv4')
}

/**
 * A connection's own name lookup that drops private addresses. The socket connects to exactly what was checked, so a
 * second DNS answer can't lead it elsewhere.
 */
export function publicLookup(
  resolve: (host: string) => Promise<LookupAddress[]>,
  isPrivate = isPrivateAddress,
): LookupFunction {
  return (host, { all }, answer) => {
    resolve(host).then(
      (found) => {
        const allowed = found.filter(({ address }) => !isPrivate(address))
        const [first] = allowed
        if (!first) answer(Object.assign(new Error('private_address'), { code: 'EPRIVATE' }), [])
        else if (all) answer(null, allowed)
        else answer(null, first.address, first.family)
      },
      (error: Error) => answer(error, []),
    )
  }
}
