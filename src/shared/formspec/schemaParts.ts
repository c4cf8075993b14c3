import { z } from 'zod'

export const nonEmpty = z.string().min(1)
export const optionalString = z.string().optional()
export const optionalFlag = z.boolean().optional()

/** The last two of eight digits are the opacity. */
export const hexColor = z.string().regex(/^#(?:[\da-f]{6}|[\da-f]{8})$/i)

/** Any scheme passes. Whoever opens the address decides which it accepts. */
export const absoluteUrl = z.string().refine((text) => URL.canParse(text))

export const between = (min: number, max: number) => z.number().min(min).max(max)
export const whole = (min: number, max = Number.MAX_SAFE_INTEGER) => z.int().min(min).max(max)

export const alignment = z.enum(['left', 'center', 'right'])
export const noteVariant = z.enum(['info', 'warning', 'success'])
export const columnSpan = whole(1, 12)
