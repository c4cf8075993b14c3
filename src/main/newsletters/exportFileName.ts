/** The name that the service suggests in a Content-Disposition header. */
export function filenameFromDisposition(header: string | null): string | null {
  if (!header) return null
  // The extended form is tried first because its percent encoding can carry accents:
  // `UTF-8''Caf%C3%A9%20list.csv` decodes to `Café list.csv`. An escape that is cut short makes
  // decodeURIComponent throw, and the plain form is read instead.
  const extended = /(?:^|[;\s])filename\*\s*=\s*(?:UTF-8|utf-8)?''([^;]*)/.exec(header)?.[1]
  if (extended !== undefined) {
    try {
      return decodeURIComponent(extended.trim().replace(/^"(.*)"$/, '$1'))
    } catch {
      // The plain form may still be readable.
    }
  }
  const [, quoted, plain] = /(?:^|[;\s])filename\s*=\s*(?:"([^"]*)"|([^;]*))/i.exec(header) ?? []
  return quoted ?? plain?.trim() ?? null
}

/**
 * The .csv ending is taken off because exportFileName appends its own after the marker:
 * `..hidden.csv` loses its leading dots, then the ending, and leaves `hidden`.
 */
const cleaned = (name: string) =>
  name
    .normalize('NFKC')
    .replace(/\p{Cc}/gu, '')
    .replace(/[^\p{L}\p{N}\s._-]/gu, '')
    .replace(/\s+/g, '-')
    .replace(/^\.+/, '')
    .replace(/\.{2,}/g, '.')
    .slice(0, 120)
    .replace(/\.csv$/i, '')

const slug = (name: string) =>
  name
    .normalize('NFKC')
    .replace(/[^\p{L}\p{N}\s_-]/gu, '')
    .trim()
    .replace(/\s+/g, '-')
    .slice(0, 60)

/** Always says that the file holds personal data. */
export function exportFileName(serverName: string | null, listName: string, today: string): string {
  const name = cleaned(serverName?.split(/[/\\]/).at(-1) ?? '')
  // Happens with no suggested name, or one with no permitted character left.
  if (!name) return `${slug(listName) || 'list'}-subscribers-personal-data-${today}.csv`
  return `${name}${/personal-data/i.test(name) ? '' : '-personal-data'}.csv`
}
