import { runtime } from '#main/core/runtime.ts'

let lastInput: number | null = null
let lastPress: number | null = null

function isWithin(at: number | null, ms: number): boolean {
  const ago = at === null ? Number.POSITIVE_INFINITY : runtime().now() - at
  // A clock that was set back tells nothing.
  return ago >= 0 && ago <= ms
}

/**
 * Whether somebody is at this computer: a window in front doesn't tell, only a mouse or keyboard that was used in Kivo.
 * The pages report each at most once a second.
 */
export const presence = {
  noteInput: (pressed: boolean): void => {
    lastInput = runtime().now()
    if (pressed) lastPress = lastInput
  },
  isSomebodyThere: (withinMs: number): boolean => isWithin(lastInput, withinMs),
  /** A moved mouse asks for nothing. */
  hasPressed: (withinMs: number): boolean => isWithin(lastPress, withinMs),
}
