import { createListeners } from '#main/core/async/listeners.ts'

/** Somebody at the practice blocked or unblocked a number. */
export const blockedChanged = createListeners()
