import { NOT_ONE_LINE, ONE_LINE } from '#shared/email/email.ts'
import { textOf } from '#shared/values/read.ts'
import { utf8Size } from '#shared/values/utf8Size.ts'

import type { NewsletterRefusal } from './newsletters.ts'

/** In UTF-8. */
export const IMPORT_MAX_BYTES = 102_400

export const IMPORT_NAME_MAX = 80
export const IMPORTED_VALUE_MAX = 5000
export const IMAGE_ALT_MAX = 150

export interface ImportReportLine {
  key: string
  text: string
  /** "fix": the person should do something about it. */
  tone: 'info' | 'fix'
}

/** An area of an imported design that the practice may change. */
export interface ImportField {
  name: string
  kind: 'text' | 'link_text' | 'image'
  /** Where it stands in the design. */
  path: string
  /** Its words in the design; of an image, the description. */
  default: string
}

export type ImportCheck =
  | { state: 'empty' | 'nothing_usable' | 'image_refused' | 'cleaning_failed' | 'unavailable' }
  | { state: 'too_large'; bytes: number }
  | { state: 'merge_field'; where: string[] }
  | { state: 'link_refused'; link: string | null }
  | { state: 'couldnt_check'; message: string }
  | {
      state: 'checked'
      report: ImportReportLine[]
      fields: ImportField[]
      cleanedHtml: string
      imageWarning: string | null
      noAreas: boolean
      hasFix: boolean
    }

export interface SavedImport {
  id: string
  name: string
  fields: ImportField[]
}

export interface ImportedDesign extends SavedImport {
  html: string
  /** Apart from the versions of the newsletters made from it. */
  version: number
}

export type ImportSaved = { ok: true; design: SavedImport } | { ok: false; check: ImportCheck; error: string }
export type ImportOpened = { ok: true; design: ImportedDesign } | { ok: false; status: number; error: string }
export type ImageReplaced = { ok: true; design: ImportedDesign } | (NewsletterRefusal & { status: number })
export type PickedFile =
  | { ok: true; html: string; bytes: number }
  | { ok: false; canceled: true }
  | { ok: false; check: ImportCheck }

export const COULDNT_CHECK = 'Kivo couldn’t check this design. Try again.'

/** Text of unknown origin as a single line without hidden characters. */
export const oneLine = (value: unknown, max: number): string =>
  textOf(value).replace(new RegExp(NOT_ONE_LINE, 'gu'), ' ').replace(/\s+/g, ' ').trim().slice(0, max)

const kbOf = (bytes: number): number => Math.max(1, Math.ceil(bytes / 1024))

export const importNameFor = (name: string): string => oneLine(name, IMPORT_NAME_MAX) || 'Imported design'

/** Only what comes before the last ">" can open a tag, which keeps the search linear for any input. */
const looksLikeHtml = (text: string) => /<\s*[a-z!]/i.test(text.slice(0, text.lastIndexOf('>') + 1))

/** What is known without the service; null when it has to look. */
export function preCheck(html: string): ImportCheck | null {
  if (!html.trim()) return { state: 'empty' }
  const bytes = utf8Size(html)
  if (bytes > IMPORT_MAX_BYTES) return { state: 'too_large', bytes }
  return looksLikeHtml(html) ? null : { state: 'nothing_usable' }
}

export interface ImportErrorView {
  title: string
  text: string
  /** It can be tried again as it is. */
  retry?: true
  /** Not an error: the design can be used. */
  asIs?: true
}

/** What a person reads about a check; null when there is nothing wrong. */
export function importErrorView(check: ImportCheck): ImportErrorView | null {
  switch (check.state) {
    case 'too_large':
      return {
        title: 'Too large',
        text: `This design is ${kbOf(check.bytes)} KB. Gmail cuts emails over about 100 KB. Remove images or text, then paste it again.`,
      }
    case 'nothing_usable':
      return {
        title: 'Nothing usable',
        text: 'We couldn’t find an email in this file. Paste the HTML the AI gave you.',
      }
    case 'merge_field': {
      const found = check.where.length > 0 ? ` Found in: ${check.where.join(', ')}.` : ''
      return {
        title: 'A field is in the wrong place',
        text: `Fields like {{first_name}} can only be in the words, not in links, images or styles.${found} Ask the AI to move it, then paste it again.`,
      }
    }
    case 'link_refused':
      return {
        title: 'A link can’t be used',
        text: `${check.link ? `The link “${check.link}”` : 'One of the links'} can’t be sent from Kivo. Remove it or change it, then paste the design again.`,
      }
    case 'image_refused':
      return {
        title: 'An image can’t be copied',
        text: 'One of the images can’t be copied to Kivo. Replace it or remove it, then paste the design again.',
      }
    case 'cleaning_failed':
      return {
        title: 'Kivo couldn’t clean this design',
        text: 'Try a simpler one: ask the AI again with the prompt.',
      }
    case 'unavailable':
      return {
        title: 'Import a design isn’t available',
        text: 'Only owners and admins can import designs, and only where newsletters are on.',
      }
    case 'couldnt_check':
      return { title: 'Couldn’t check', text: check.message, retry: true }
    case 'checked':
      return check.noAreas
        ? {
            title: 'No editable areas found',
            text: 'Ask the AI again with the prompt, or use it as it is.',
            asIs: true,
          }
        : null
    case 'empty':
      return null
  }
}

export const ALT_REQUIRED = 'Describe the image for people who can’t see it. It can’t be saved without this.'

export const cleanAltText = (alt: string): string =>
  alt
    .replace(/\r\n|\r|\n/g, ' ')
    .replace(/\s{2,}/g, ' ')
    .trim()

/** Why an image can't have this description. */
export function altTextError(alt: string): string | null {
  const cleaned = cleanAltText(alt)
  if (!cleaned) return ALT_REQUIRED
  if (Array.from(cleaned).length > IMAGE_ALT_MAX) return `Keep the description to ${IMAGE_ALT_MAX} characters.`
  if (/[<>]/.test(cleaned)) return 'Leave out < and > in the description.'
  return ONE_LINE.test(cleaned) ? null : 'Remove the hidden characters and try again.'
}
