import { recordOf, textOr, textsIn } from '#shared/values/read.ts'

const MAX_NETWORKS = 20

/** This computer's answers to "Are you still at the office?", by network fingerprint, most recent first. */
export interface LocationState {
  confirmed: string[]
  /** Where the person last said they were somewhere else. */
  away: string | null
  asked: string[]
}

export function parseLocationState(stored: unknown): LocationState {
  const { confirmed, away, asked } = recordOf(stored)
  return {
    confirmed: textsIn(confirmed).slice(0, MAX_NETWORKS),
    away: textOr(away, null),
    asked: textsIn(asked).slice(0, MAX_NETWORKS),
  }
}

export function locationView({ confirmed, away, asked }: LocationState, network: string): 'none' | 'banner' | 'prompt' {
  if (confirmed.includes(network)) return 'none'
  return away === network || asked.includes(network) ? 'banner' : 'prompt'
}

const without = (networks: string[], network: string) => networks.filter((one) => one !== network)
const putFirst = (networks: string[], network: string) =>
  [network, ...without(networks, network)].slice(0, MAX_NETWORKS)

export const confirmHere = ({ confirmed, away, asked }: LocationState, network: string): LocationState => ({
  confirmed: putFirst(confirmed, network),
  away: away === network ? null : away,
  asked: putFirst(asked, network),
})

export const markAway = ({ confirmed, asked }: LocationState, network: string): LocationState => ({
  confirmed: without(confirmed, network),
  away: network,
  asked: putFirst(asked, network),
})

export const askAgain = ({ confirmed, away, asked }: LocationState, network: string): LocationState => ({
  confirmed,
  away: away === network ? null : away,
  asked: without(asked, network),
})

/** Leaves out the last part, which is the state and the ZIP code. */
export const shortAddress = (text: string): string => text.split(',').slice(0, -1).join(',').trim() || text
