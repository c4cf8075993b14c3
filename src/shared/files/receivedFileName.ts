/**
 * A file name that somebody else chose, fit to be shown and saved: no path separators, no control characters, and no marks
 * that turn the reading direction, which make a program look like a document ("invoice" and a mark, then "fdp.exe").
 * Windows drops dots at the end, and "invoice.exe." becomes a program.
 */
export const receivedFileName = (name: string): string =>
  name
    .replace(/[\p{Cc}\u061C\u200E\u200F\u2028-\u202E\u2066-\u2069]/gu, '')
    .replace(/[\\/:]/g, '_')
    .trim()
    .replace(/[\s.]+$/, '')
