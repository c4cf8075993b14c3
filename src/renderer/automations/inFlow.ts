import { createInTurn } from '#shared/inTurn.ts'

/**
 * The requests about one automation, by its id. A save carries whether the automation is on, so one that overtook the
 * switch would turn it on again.
 */
export const inFlow = createInTurn()
