import { createContext } from 'react'

/** What can be removed although other things still refer to it. */
export interface Removable {
  kind: 'colleague' | 'contact' | 'form' | 'line' | 'packet'
  id: string
}

/** Something that stops working, or reaches nobody any more, without it. */
export interface Need {
  /** A whole sentence. */
  text: string
  /** The page where it can be changed. */
  path?: string
}

/** "What of mine needs this?" Rejects when that can't be read, since nothing known isn't nothing. */
export type NeedSource = (thing: Removable) => Promise<Need[]>

/** One from each feature that refers to things of others; the shell collects them. */
export const NeedSourcesContext = createContext<readonly NeedSource[]>([])
