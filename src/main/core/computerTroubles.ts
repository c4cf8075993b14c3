/*
 * Holds the present troubles in memory and tells listeners when one appears or goes. The set and
 * the listeners are shared by the whole process.
 */
import { COMPUTER_TROUBLES, type ComputerTrouble } from '#shared/account/computerTrouble.ts'

import { createListeners } from './async/listeners.ts'

const present = new Set<ComputerTrouble>()
const changed = createListeners<[trouble: ComputerTrouble, isPresent: boolean]>()

/** What is wrong with this computer right now. `system/computerHealth.ts` tells the screens and recovers. */
export const computerTroubles = {
  set: (trouble: ComputerTrouble, isPresent: boolean): void => {
    // Reporting the same state again ends here, so listeners hear only of changes.
    if (present.has(trouble) === isPresent) return
    if (isPresent) present.add(trouble)
    else present.delete(trouble)
    // Told after the set has changed, so a listener that calls `has` or `list` sees the new state.
    changed.tell(trouble, isPresent)
  },
  has: (trouble: ComputerTrouble): boolean => present.has(trouble),
  // In the order of `COMPUTER_TROUBLES`, not the order in which they arose.
  list: (): ComputerTrouble[] => COMPUTER_TROUBLES.filter((trouble) => present.has(trouble)),
  onChange: changed.add,
}
