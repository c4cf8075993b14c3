import { receivedFileName } from '#shared/files/receivedFileName.ts'
import { validIso, type AnswerFile, type InboxAnswer, type SubmissionContact } from '#shared/forms/formsInbox.ts'
import { OTHER_VALUE } from '#shared/formspec/elementTypes.ts'
import { formatDate, formatDay, isDay } from '#shared/time/day.ts'
import { isRecordObject, listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { capitalize, dots } from '#shared/values/words.ts'

import { own, trimmed, type Fields, type LabelMap, type OptionMap } from './submissionRecords.ts'

const SAFE_IMAGE = /^data:image\/(?:png|jpeg);base64,[A-Za-z0-9+/=]+$/
/** The form page adds these to tell people from robots. */
const NOT_ANSWERS = ['__hp', '__submit_elapsed_ms']
/** Room for the longest valid email address. */
const CONTACT_LENGTH = 254

type FileRef = Record<string, unknown> & { blob_id: string }

const isFileRef = (value: unknown): value is FileRef =>
  isRecordObject(value) && value['__kivo_file'] === true && typeof value.blob_id === 'string'

export const fileRefsFor = (fields: Fields, fieldId: string): FileRef[] =>
  listOf(own(fields, fieldId)).filter(isFileRef)

export const fileNameOf = (file: FileRef): string => receivedFileName(textOf(file.file_name)) || 'file'

const joined = (texts: string[], separator = ', ') => texts.filter(Boolean).join(separator)

function nameText(value: unknown): string {
  const first = (...keys: string[]) => keys.map((key) => trimmed(recordOf(value)[key])).find(Boolean) ?? ''
  return (
    first('full_name', 'fullName') ||
    joined([first('first_name', 'firstName', 'first'), first('last_name', 'lastName', 'last')], ' ')
  )
}

/** The practice's clock, named, since the answer also goes into files for others. */
function slotText(start: unknown, zone: string | null): string {
  const at = Date.parse(textOf(start))
  if (Number.isNaN(at)) return ''
  const time = formatDate(at, zone ? 'zonedClock' : 'clock', zone ?? undefined)
  return `${formatDate(at, 'weekdayMonthDay', zone ?? undefined)} at ${time}`
}

const VISIT_TYPES = new Map([
  ['virtual', 'Video'],
  ['phone', 'Phone'],
])

/** The schedule knows only the time of what is booked with a form's own hours: not how the client comes, or to whom. */
function bookingText({ slot_start, modality, clinician_name }: Record<string, unknown>, zone: string | null): string {
  const slot = slotText(slot_start, zone)
  const clinician = trimmed(clinician_name)
  return slot && dots(slot, VISIT_TYPES.get(textOf(modality)), clinician && `with ${clinician}`)
}

function waitlistText({ waitlist, waitlist_date }: Record<string, unknown>): string {
  if (waitlist !== true) return ''
  const day = textOf(waitlist_date)
  return isDay(day) ? `Waitlist for ${formatDay(day, 'weekdayMonthDay')}` : 'Waitlist'
}

function valueText(value: unknown, zone: string | null): string {
  if (typeof value === 'number') return String(value)
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (Array.isArray(value))
    return joined(
      value.some(isFileRef) ? value.filter(isFileRef).map(fileNameOf) : value.map((one) => valueText(one, zone)),
    )
  if (!isRecordObject(value)) return trimmed(value)
  const plain = Object.values(value).filter((part) => typeof part === 'string' || typeof part === 'number')
  return (
    nameText(value) ||
    bookingText(value, zone) ||
    waitlistText(value) ||
    trimmed(value.typed_name) ||
    joined(plain.map((part) => valueText(part, zone)))
  )
}

/** "Other" reads as the words that the client wrote for it. */
function choiceValue(value: unknown, labels: LabelMap | undefined, otherWords: unknown): unknown {
  const labelOf = (choice: string) =>
    choice === OTHER_VALUE ? trimmed(otherWords) || 'Other' : (own(labels, choice) ?? choice)
  if (typeof value === 'string') return labelOf(value)
  return Array.isArray(value) && value.every((choice) => typeof choice === 'string') ? value.map(labelOf) : value
}

/** One value for each question. The form page may send the parts of an answer apart, as `<id>__<part>`. */
function byQuestion(fields: Fields, labels: LabelMap): Map<string, unknown> {
  const values = new Map<string, unknown>()
  for (const [key, value] of Object.entries(fields)) {
    if (NOT_ANSWERS.includes(key)) continue
    const [, id = '', part = ''] = own(labels, key) ? [] : (/^(.+)__([a-z]+\d?)$/s.exec(key) ?? [])
    const isAnswered = Object.hasOwn(fields, id)
    if (part === 'other' && isAnswered) continue
    if (isAnswered || !own(labels, id)) values.set(key, value)
    else values.set(id, part === 'ack' ? value : Object.assign(recordOf(values.get(id)), { [part]: value }))
  }
  return values
}

/** For a question whose words never came. An id that the builder made says nothing. */
const humanize = (id: string): string =>
  /^q_[a-z\d]{8}$/.test(id) ? 'Unnamed question' : capitalize(id.replace(/[\s_-]+/g, ' ').trim()) || id

const answerFile = (file: FileRef, index: number): AnswerFile => ({
  blob_id: file.blob_id,
  file_name: fileNameOf(file),
  content_type: trimmed(file.content_type) || 'application/octet-stream',
  size_bytes: numberOrNull(file.size_bytes) ?? numberOrNull(Number(textOf(file.size_bytes))) ?? 0,
  index,
})

/** In the form's order, followed by the answers that have no label. */
export function answersFor(
  fields: Fields,
  labels: LabelMap = {},
  options: OptionMap = {},
  zone: string | null = null,
): InboxAnswer[] {
  const values = byQuestion(fields, labels)
  const ids = new Set([...Object.keys(labels).filter((id) => values.has(id)), ...values.keys()])
  return [...ids].map((id): InboxAnswer => {
    const value = values.get(id)
    const question = { id, label: own(labels, id) || humanize(id) }
    const files = fileRefsFor(fields, id).map(answerFile)
    if (files.length > 0) return { ...question, kind: 'files', text: valueText(value, zone), files }
    if (isRecordObject(value) && ('drawn_signature' in value || 'typed_name' in value)) {
      const image = textOf(value.drawn_signature)
      return {
        ...question,
        kind: 'signature',
        text: trimmed(value.typed_name),
        signatureImage: SAFE_IMAGE.test(image) ? image : null,
        signedDate: textOrNull(trimmed(value.signed_date)),
        signedAt: validIso(value.captured_at),
      }
    }
    return {
      ...question,
      kind: 'text',
      text: valueText(choiceValue(value, own(options, id), own(fields, `${id}__other`)), zone),
    }
  })
}

/** Practices ask for them in forms of their own, such as "Pharmacy phone". A "preferred phone" is the client's. */
const OTHERS =
  'emergency|(?<!p)referr|partner|spouse|significant other|husband|wife|friend|relative|next of kin|pharmac|school|employer|hospital|attorney|lawyer'
/** A "preferred name" may be a first name alone, or a nickname. */
const SOMEONE_ELSE = new RegExp(`${OTHERS}|guardian|preferred`)
/** "Name of the client, parent or guardian" */
const CLIENT_OR_SOMEONE_ELSE = /(?:client|patient)(?:,| or) /
/** A guardian's number isn't among them, because it is the way to reach a child. */
const SOMEONE_ELSE_TO_REACH = new RegExp(
  `${OTHERS}|crisis line|\\btheir\\b|(?:other|receiving) party|(?:person|helper) \\d|(?:clinician|counselor|doctor|insurance|insurer|physician|provider|psychiatrist|therapist)[’']?s? (?:phone|mobile|cell|e-?mail)`,
)

/** Written without a pattern for the whole address, which takes quadratic time on a long answer. */
function looksLikeEmail(text: string): boolean {
  const [local, domain, ...more] = text.split('@')
  return Boolean(local) && more.length === 0 && !/\s/.test(text) && (domain ?? '').slice(1, -1).includes('.')
}

/** Guesses who sent the submission from its labels and answers. */
export function contactFrom(fields: Fields, labels: LabelMap = {}): SubmissionContact {
  const answers = [...byQuestion(fields, labels)].map(([id, value]) => ({
    label: (own(labels, id) ?? id).toLowerCase(),
    value,
  }))
  const textWhere = (fits: (label: string, text: string) => boolean) =>
    trimmed(answers.find(({ label, value }) => typeof value === 'string' && fits(label, value.trim()))?.value)

  const mayNameClient = (label: string) => !SOMEONE_ELSE.test(label) || CLIENT_OR_SOMEONE_ELSE.test(label)
  const reachWhere = (fits: (label: string, text: string) => boolean) =>
    textWhere((label, text) => !SOMEONE_ELSE_TO_REACH.test(label) && fits(label, text))

  const name =
    nameText(answers.find(({ label, value }) => mayNameClient(label) && nameText(value))?.value) ||
    textWhere((label) => /\bname$/.test(label) && mayNameClient(label) && !/first|last|practice|company/.test(label)) ||
    // Not "What should we know before the first session?"
    joined(
      [/^first$|first.{0,12}name/, /^last$|last.{0,12}name/].map((part) => textWhere((label) => part.test(label))),
      ' ',
    )
  const email = reachWhere((label, text) => /e-?mail/.test(label) || looksLikeEmail(text))
  const phone = reachWhere((label, text) => /phone|mobile|cell/.test(label) && text.replace(/\D/g, '').length >= 7)
  const cut = (text: string) => text.slice(0, CONTACT_LENGTH) || null
  return { name: cut(name), email: cut(email), phone: cut(phone) }
}
