/** The options of a choice, with a stored value that is no longer offered: it stays until another one is chosen. */
export const withStored = <Value>(
  options: readonly { value: Value; label: string }[],
  stored: Value | null | undefined,
  label: string,
): { value: Value; label: string }[] =>
  stored === null || stored === undefined || options.some(({ value }) => value === stored)
    ? [...options]
    : [...options, { value: stored, label }]
