import type { KeyboardEvent } from 'react'

/** Whether Enter was pressed in a field below the listener, where it didn't choose from a list. */
export function isEnterInField({ key, target, currentTarget, nativeEvent }: KeyboardEvent): boolean {
  // React also passes on the keys of a dialog that was opened from here.
  const inField = target instanceof HTMLInputElement && currentTarget.contains(target)
  return key === 'Enter' && inField && target.role !== 'combobox' && !target.list && !nativeEvent.isComposing
}
