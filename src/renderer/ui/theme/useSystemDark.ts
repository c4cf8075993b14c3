/*
 * Follows whether the system prefers dark, whatever look is chosen in Kivo.
 */
import { useMediaQuery } from './mediaQuery.ts'

export const useSystemDark = (): boolean => useMediaQuery('(prefers-color-scheme: dark)')
