// Shapes what the service says about imported designs.
import {
  COULDNT_CHECK,
  IMPORT_MAX_BYTES,
  IMPORT_NAME_MAX,
  IMPORTED_VALUE_MAX,
  oneLine,
  type ImportCheck,
  type ImportedDesign,
  type ImportField,
  type ImportReportLine,
  type SavedImport,
} from '#shared/newsletters/designImports.ts'
import {
  errorIn,
  listOf,
  matching,
  numberOrNull,
  oneOf,
  RECORD_ID,
  recordOf,
  textOf,
  textsIn,
} from '#shared/values/read.ts'

import { versionIn } from './newsletterRecords.ts'

/**
 * The longest name is 44 characters: 40, then a dash and three digits.
 */
const FIELD_NAME = /^[a-z0-9_-]{1,40}(-[0-9]{1,3})?$/
/**
 * Numbers joined by dots, from 1 to 64 levels deep, such as 0.3.12.
 */
const FIELD_PATH = /^\d{1,4}(\.\d{1,4}){0,63}$/

/**
 * A malformed row is dropped by returning an empty array to flatMap, and the rest of the report
 * survives. The cut to 60 comes before this filter, so dropped rows use up places too.
 */
const toLines = (rows: unknown): ImportReportLine[] =>
  listOf(rows)
    .slice(0, 60)
    .flatMap((value) => {
      const row = recordOf(value)
      const key = textOf(row.key)
      if (!/^[a-z0-9_]{1,40}$/.test(key) || !textOf(row.text)) return []
      // Everything except the exact word 'fix' becomes 'info', so an unknown tone never sets
      // hasFix.
      return { key, text: oneLine(row.text, 200), tone: row.tone === 'fix' ? 'fix' : 'info' }
    })

/**
 * Takes the first 100 rows and drops those with an unknown kind or a malformed name or path.
 */
const toImportFields = (rows: unknown): ImportField[] =>
  listOf(rows)
    .slice(0, 100)
    .flatMap((value) => {
      const row = recordOf(value)
      const name = textOf(row.name)
      const path = textOf(row.path)
      const kind = oneOf(['text', 'link_text', 'image'], row.kind)
      if (!kind || !FIELD_NAME.test(name) || !FIELD_PATH.test(path)) return []
      // The default is cut to length but not passed through oneLine, so its line breaks stay.
      return { name, kind, path, default: textOf(row.default).slice(0, IMPORTED_VALUE_MAX) }
    })

/**
 * Only a bad id rejects the design; bad fields are left out one by one.
 */
export function toSavedImport(value: unknown): SavedImport | null {
  const { id: given, name, fields } = recordOf(value)
  const id = matching(given, RECORD_ID)
  return id === null ? null : { id, name: oneLine(name, IMPORT_NAME_MAX), fields: toImportFields(fields) }
}

export function toImportDesign(value: unknown): ImportedDesign | null {
  const saved = toSavedImport(value)
  const { html, version } = recordOf(value)
  // An unreadable version counts as 1, whereas missing HTML makes the whole design null.
  return saved && typeof html === 'string' ? { ...saved, html, version: versionIn(version) ?? 1 } : null
}

/** Before the last ">" every "<" is closed, which keeps the search linear for any input. */
function cleanedIsEmpty(html: string): boolean {
  // A picture is content even when there are no words.
  if (/<img[\s/>]/i.test(html)) return false
  // Without any ">" this is 0, so the whole text is taken as words.
  const end = html.lastIndexOf('>') + 1
  // Tags are removed only up to the last ">", and what follows is kept as it is. "<p>&nbsp;</p>"
  // leaves nothing but blanks and is empty, while "<p></p> 1 < 2" still has words.
  const words = html.slice(0, end).replace(/<[^>]*>/g, ' ') + html.slice(end)
  return !words.replace(/&nbsp;|&#160;|\s/g, '')
}

const couldntCheck = (message: string): ImportCheck => ({ state: 'couldnt_check', message })

/** Why the service refused a design. */
export function importRefusalFrom(status: number, data: unknown): ImportCheck {
  const error = errorIn(data)
  const code = textOf(error.code)
  const details = recordOf(error.details)
  const where = textsIn(details.where)
  if (status === 0) return couldntCheck('You’re offline. Check the design when you’re back online.')
  if (code === 'TOO_LARGE' || status === 413) {
    // When no size is given, one byte over the limit is reported, so the number shown still
    // exceeds what is allowed.
    const bytes = numberOrNull(details.bytes) ?? 0
    return { state: 'too_large', bytes: bytes > 0 ? bytes : IMPORT_MAX_BYTES + 1 }
  }
  if (code === 'MERGE_FIELD_IN_ATTRIBUTE') {
    const places = where.filter(Boolean).slice(0, 10)
    return { state: 'merge_field', where: places.map((place) => oneLine(place, 80)) }
  }
  if (/^LINK_[A-Z_]{1,40}$/.test(code)) {
    // The first value that is a string wins: the link's text, then the link, then the place. If
    // that one is blank, the result is null and the later ones aren't tried.
    const link = [details.link_text, details.link, where[0]].find((text) => typeof text === 'string')
    return { state: 'link_refused', link: oneLine(link, 80) || null }
  }
  if (code === 'IMAGE_REFUSED') return { state: 'image_refused' }
  if (code === 'CLEANING_FAILED') return { state: 'cleaning_failed' }
  if (code === 'RATE_LIMITED' || status === 429) return couldntCheck('Too many designs checked. Try again later.')
  // Reached only when no code above matched, so these two statuses stand on their own here.
  return status === 403 || status === 404 ? { state: 'unavailable' } : couldntCheck(COULDNT_CHECK)
}

export function toImportCheck(data: unknown): ImportCheck {
  const { cleaned_html: cleanedHtml, report: rows, fields: areas, image_warning } = recordOf(data)
  // Without the cleaned HTML there is no verdict, so this isn't reported as a fault of the design.
  if (typeof cleanedHtml !== 'string') return couldntCheck(COULDNT_CHECK)
  if (cleanedIsEmpty(cleanedHtml)) return { state: 'nothing_usable' }
  const report = toLines(rows)
  const fields = toImportFields(areas)
  // A design without editable fields still passes as checked; noAreas tells the caller about it.
  return {
    state: 'checked',
    report,
    fields,
    cleanedHtml,
    imageWarning: oneLine(image_warning, 300) || null,
    noAreas: fields.length === 0,
    hasFix: report.some(({ tone }) => tone === 'fix'),
  }
}
