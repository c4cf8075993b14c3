import { createContext, use } from 'react'

export interface KeysShut {
  /** Leads to the ways in which the keys come back. */
  recover: () => void
}

/** Set while the person works without their keys. Every read of what clients said is then refused, whatever else it says. */
export const KeysShutContext = createContext<KeysShut | null>(null)

export const useKeysShut = () => use(KeysShutContext)
