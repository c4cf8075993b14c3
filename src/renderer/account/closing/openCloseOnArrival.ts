import { createStore } from '#renderer/data/kept/createStore.ts'

/** Set on the way to the Data and BAA section, whose close card then opens its dialog once. */
export const openCloseOnArrival = createStore(false)
