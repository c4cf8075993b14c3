import { createListeners } from '#main/core/async/listeners.ts'

/** This computer has read that somebody at the practice blocked or unblocked a number. */
export const blockedChanged = createListeners()
