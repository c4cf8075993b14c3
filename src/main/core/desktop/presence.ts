import { runtime } from '#main/core/runtime.ts'

let lastInput: number | null = null

/**
 * Whether somebody is at this computer: a window in front doesn't tell, only a mouse or keyboard that was used in Kivo.
 * The pages report it at most once a second.
 */
export const presence = {
  noteInput: (): void => {
    lastInput = runtime().now()
  },
  isSomebodyThere: (withinMs: number): boolean => {
    const ago = lastInput === null ? Number.POSITIVE_INFINITY : runtime().now() - lastInput
    // A clock that was set back tells nothing.
    return ago >= 0 && ago <= withinMs
  },
}
