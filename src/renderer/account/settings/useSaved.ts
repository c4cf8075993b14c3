import { createContext, use } from 'react'

export const SavedContext = createContext(() => {})

/** Returns the function that shows the "Saved" chip. Outside the settings it does nothing. */
export const useSaved = (): (() => void) => use(SavedContext)
