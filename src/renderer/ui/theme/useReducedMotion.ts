/*
 * Offers the system's wish for less motion as a single answer or a followed value.
 */
import { matchesMedia, useMediaQuery } from './mediaQuery.ts'

const reducedMotionQuery = '(prefers-reduced-motion: reduce)'

export const prefersReduced = (): boolean => matchesMedia(reducedMotionQuery)

export const useReducedMotion = (): boolean => useMediaQuery(reducedMotionQuery)
