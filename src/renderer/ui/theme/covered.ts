import { createContext, use } from 'react'

export const CoveredContext = createContext(false)

/** True while the lock screen covers this part of the page. */
export const useCovered = (): boolean => use(CoveredContext)
