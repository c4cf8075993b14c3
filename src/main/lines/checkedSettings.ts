/** For settings that are about to be saved, so that a page's mistake can't wipe them. Null clears them on purpose. */
export function checkedSettings(value: unknown): object | null {
  if (typeof value !== 'object') throw new Error('Invalid settings')
  return value
}
