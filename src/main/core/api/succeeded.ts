/**
 * Accepts 200 to 299, so a 304 is no success.
 */
export const succeeded = ({ status }: { status: number }): boolean => status >= 200 && status < 300
