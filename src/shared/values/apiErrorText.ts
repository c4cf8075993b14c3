import { errorIn, textOf } from './read.ts'
// A service that throws for a refused request encodes it in one line, which the screens parse.

const MARKER = 'kivo_api_error'

export interface ApiError {
  tag: string
  /** 0 when there was no answer. */
  status: number
  code: string | null
  message: string | null
}

export function apiErrorText(tag: string, status: number, data: unknown): string {
  const { code, message } = errorIn(data)
  const text = textOf(message).replace(/\s+/g, ' ').trim()
  return [MARKER, tag, status, textOf(code), text].join('|')
}

/** Null unless the message describes a refused request. Any prefix, such as the bridge's, is ignored. */
export function parseApiError(error: unknown): ApiError | null {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  const start = text.indexOf(`${MARKER}|`)
  if (start < 0) return null
  const [, tag = '', status, code, ...message] = text.slice(start).split('|')
  return { tag, status: Number(status) || 0, code: code || null, message: message.join('|').trim() || null }
}
