import { listOf, numberOrNull, recordOf, textOf } from '#shared/values/read.ts'
import { thrownText } from '#ui/errText.ts'

import { SUGGEST_LIMIT } from './practiceAnswers.ts'

export type VideoField = 'title' | 'url' | 'about'

export interface FieldErrors {
  fields: Partial<Record<VideoField, string>>
  /** What belongs to no field of the video. */
  other: string | null
}

export const VIDEO_URL_ERROR = 'Use a link that starts with https://'
const CHECK_ENTRIES = 'Couldn’t save. Check what you entered.'
const MARKER = 'INVALID_FIELDS: '

interface Detail {
  path: unknown[]
  message: string
}

/** What the service found wrong, field by field; null for any other failure. */
function detailsIn(error: unknown): Detail[] | null {
  const [, json] = thrownText(error).split(MARKER, 2)
  if (json === undefined) return null
  try {
    return listOf(JSON.parse(json)).map((one) => {
      const { path, message } = recordOf(one)
      return { path: listOf(path), message: textOf(message) }
    })
  } catch {
    return []
  }
}

function sentenceOf({ path: [field, at], message }: Detail): string {
  const position = numberOrNull(at)
  if (field === 'help_videos' && position !== null) return `Video ${position + 1}: ${message || 'check it'}`
  return message || CHECK_ENTRIES
}

const isSuggestLimit = ({ path: [field, , part], message }: Detail) =>
  field === 'faqs' && (part === 'suggest' || /suggest/i.test(message))

/** The sentence for a refusal that names fields; null for any other failure. */
export function fieldsErrorText(error: unknown): string | null {
  const details = detailsIn(error)
  if (!details) return null
  if (details.some(isSuggestLimit)) return SUGGEST_LIMIT
  return details[0] ? sentenceOf(details[0]) : CHECK_ENTRIES
}

const VIDEO_FIELDS: readonly VideoField[] = ['title', 'url', 'about']

/** The same for the dialog of the video at `index`, beside the fields at fault. */
export function savedFieldErrors(error: unknown, index: number): FieldErrors | null {
  const details = detailsIn(error)
  if (!details || details.length === 0) return null
  const errors: FieldErrors = { fields: {}, other: null }
  for (const detail of details) {
    const [list, at, name] = detail.path
    const field = list === 'help_videos' && at === index && VIDEO_FIELDS.find((one) => one === name)
    if (!field) errors.other ??= sentenceOf(detail)
    else
      errors.fields[field] ??=
        /https/i.test(detail.message) && field === 'url' ? VIDEO_URL_ERROR : detail.message || 'Check this.'
  }
  return errors
}
