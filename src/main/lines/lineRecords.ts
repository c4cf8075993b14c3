import { z } from 'zod'

import { formatLineNumber, samePhone } from '#shared/clients/phone.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import {
  isReleased,
  type CallFromLine,
  type LineMemberRecord,
  type LineRecord,
  type ServerLine,
} from '#shared/lines/lines.ts'
import {
  idOf,
  isRecordObject,
  listOf,
  numberOrNull,
  recordOf,
  textOf,
  textOrNull,
  timeOrNull,
} from '#shared/values/read.ts'

/** A raw line from the service's list; its fields are validated where they are used. */
export type ListedLine = Record<string, unknown>

/** Whether an answer lists lines at all: one that doesn't can't say that there are none. */
export const isLineList = (data: unknown): boolean => Array.isArray(data) || Array.isArray(recordOf(data).lines)

/** The list may be bare or wrapped in a record; lines without an id are skipped. */
export function listedLines(data: unknown): ListedLine[] {
  const lines = Array.isArray(data) ? data : listOf(recordOf(data).lines)
  return lines.map(recordOf).filter((line) => lineId(line))
}

const text = z.string().nullish().catch(null)
const part = <Shape extends z.core.$ZodLooseShape>(shape: Shape) => z.looseObject(shape).nullish().catch(null)

/** What the screens format or compare. A value of another type counts as missing. */
const FORMATTED = z.looseObject({
  status: text,
  timezone: text,
  closure: part({ closed_at: text, closed_by: text, until: text, reason: text, forward_to: text }),
  forwarded_from: part({ number: z.string() }),
  owner: part({ person_user_id: text, person_name: text }),
  voicemail_greeting: text,
  voicemail_voice: text,
  caller_id_name_override: text,
  cnam: text,
  cnam_status: text,
  call_recording: part({ consent_message: text }),
  hold_music: part({ audio_url: text, track_id: text }),
  emergency_status: text,
  emergency_updated_at: text,
  emergency_address_id: text,
})

const RULE = z.looseObject({ default_forward_to: text, open_forward_to: text, closed_forward_to: text })

/** The line with all that the service says of it. */
export function serverLine(value: unknown): ServerLine | null {
  const line: ListedLine = FORMATTED.parse(recordOf(value))
  const id = lineId(line)
  if (!id) return null
  const rule = 'forwarding_rule' in line && { forwarding_rule: ruleOf(line.forwarding_rule) }
  return { ...line, ...rule, id, display_name: displayName(line), telnyx_number: lineNumber(line) }
}

/** The lines that are still there. An old number that has moved to Kivo is a line of its own, and forwards to none. */
export function serverLines(data: unknown): ServerLine[] {
  const lines = listedLines(data).flatMap((line) => (isReleased(line) ? [] : (serverLine(line) ?? [])))
  const isLine = (number: string) => lines.some(({ telnyx_number }) => samePhone(telnyx_number, number))
  return lines.map((line) =>
    line.forwarded_from && isLine(line.forwarded_from.number) ? { ...line, forwarded_from: null } : line,
  )
}

/** The service sends a rule as a record or as JSON text. */
export function ruleOf(value: unknown): ForwardingRule | null {
  try {
    const rule: unknown = typeof value === 'string' ? JSON.parse(value) : value
    return isRecordObject(rule) ? (RULE.parse(rule) as ForwardingRule) : null
  } catch {
    return null
  }
}

export const lineId = (line: ListedLine): string => idOf(line.id) ?? idOf(line.line_id) ?? ''

export const lineNumber = (line: ListedLine): string =>
  (textOrNull(line.telnyx_number) ?? textOf(line.phone_number)).trim()

const displayName = (line: ListedLine): string => textOrNull(line.display_name) ?? textOf(line.name)

/** Milliseconds; 0 when unknown. */
export function createdAt(line: ListedLine): number {
  return numberOrNull(line.created_at) ?? timeOrNull(line.created_at) ?? 0
}

export function toLineRecord(line: ListedLine, practiceId: string, now: number): LineRecord {
  return {
    id: lineId(line),
    practice_id: textOrNull(line.practice_id) ?? practiceId,
    telnyx_number: lineNumber(line),
    display_name: displayName(line),
    ai_enabled: line.ai_enabled ? 1 : 0,
    forwarding_rule: ruleText(line.forwarding_rule),
    cnam: textOrNull(line.cnam),
    campaign_status: textOrNull(line.campaign_status),
    sms_enabled: line.sms_enabled ? 1 : 0,
    created_at: createdAt(line) || now,
    timezone: textOrNull(line.timezone),
    campaign_status_reason: textOrNull(line.campaign_status_reason),
    toll_free_verification_status: textOrNull(line.toll_free_verification_status),
    toll_free_verification_reason: textOrNull(line.toll_free_verification_reason),
  }
}

/** The forwarding rule as it is stored. */
export function ruleText(rule: unknown): string | null {
  return typeof rule === 'object' && rule !== null ? JSON.stringify(rule) : textOrNull(rule)
}

/** Null when the service didn't say who is on the line. */
export function listedMembers(line: ListedLine, now: number): LineMemberRecord[] | null {
  if (!Array.isArray(line.members)) return null
  return line.members.map(recordOf).flatMap((member) => {
    const userId = textOrNull(member.user_id)
    return userId
      ? [memberRecord(lineId(line), userId, textOrNull(member.role), numberOrNull(member.invited_at) ?? now)]
      : []
  })
}

export function memberRecord(line: string, userId: string, role: string | null, invitedAt: number): LineMemberRecord {
  return { line_id: line, user_id: userId, role: role ?? 'member', invited_at: invitedAt, can_read_messages: 1 }
}

export function lineCanPlaceCalls(line: ListedLine): boolean {
  const status = (textOrNull(line.status) ?? 'active').toLowerCase()
  return status === 'active' && !isReleased(line) && lineNumber(line) !== ''
}

/** A line that a person can call from can also call 911. */
export const lineCanPlaceEmergencyCalls = lineCanPlaceCalls

export function callFromLine(line: ListedLine): CallFromLine {
  const number = lineNumber(line)
  const name = (textOrNull(line.display_name) ?? textOf(line.label)).trim()
  return { id: lineId(line), name: name || formatLineNumber(number), number }
}
