/** Joins the class names that are present. */
export const cx = (...names: (string | false | 0 | 0n | null | undefined)[]): string => names.filter(Boolean).join(' ')
