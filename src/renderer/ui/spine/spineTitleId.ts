import { createContext } from 'react'

/** The element that names a row. It describes the row's actions, many of which read the same. */
export const SpineTitleId = createContext<string | undefined>(undefined)
