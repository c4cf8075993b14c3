import { createListeners } from '#main/core/async/listeners.ts'

const reset = createListeners()

/** Features that keep opened records in memory forget them when the keys go. */
export const onDecryptedViewsReset = reset.add
export const resetDecryptedViews = (): void => reset.tell()
