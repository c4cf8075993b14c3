import { idInPath } from '#main/core/api/paths.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import { BLOCK_SOURCES, type BlockedNumberList, type BlockedNumberRow } from '#shared/calls/callHistory.ts'
import { samePhone } from '#shared/clients/phone.ts'
import {
  errorCodeIn,
  errorMessageIn,
  listOf,
  numberOrNull,
  oneOf,
  recordOf,
  textOf,
  textOrNull,
} from '#shared/values/read.ts'

const PATH = '/practice/blocked-numbers'
const TRY_AGAIN = 'Something went wrong. Try again.'

const MESSAGES = new Map<string | null, string>([
  ['NO_SESSION', 'Not signed in'],
  ['ADMIN_REQUIRED', 'Only owners and admins can block or unblock numbers.'],
  ['INVALID_NUMBER', 'Enter a 10-digit US number.'],
  ['NO_LINES', 'Add a line to block numbers.'],
])

function sentenceFor({ status, data }: ServiceAnswer): string {
  if (status === 0) return 'You’re offline. Try again when you’re connected.'
  const general = status === 404 ? 'This needs a newer Kivo server.' : (errorMessageIn(data) ?? TRY_AGAIN)
  return MESSAGES.get(errorCodeIn(data)) ?? general
}

function rowFromApi(value: unknown): BlockedNumberRow {
  const row = recordOf(value)
  return {
    number: textOf(row.number),
    lines: listOf(row.lines)
      .map(recordOf)
      .map((line) => ({ line_id: textOf(line.line_id), line_name: textOrNull(line.line_name) })),
    blocked_by: row.blocked_by ? { name: textOrNull(recordOf(row.blocked_by).name) } : null,
    blocked_at: textOrNull(row.blocked_at),
    source: oneOf(BLOCK_SOURCES, row.source),
  }
}

function listFrom(answer: ServiceAnswer): BlockedNumberList {
  if (answer.outcome !== 'done') throw new Error(sentenceFor(answer))
  const body = recordOf(answer.data)
  return {
    line_count: numberOrNull(body.line_count) ?? 0,
    can_edit: Boolean(body.can_edit),
    numbers: listOf(body.numbers).map(rowFromApi),
  }
}

export interface BlockedNumbersDeps {
  request: ApiRequest
  epochGuard: () => () => boolean
  /** Other numbers are blocked now, as far as this computer knows. */
  changed: () => void
}

/** Whether the practice has blocked a number on a line. */
export type IsBlocked = (lineId: string, phone: string) => boolean

const nobody: IsBlocked = () => false

/** Who is blocked on every line is also blocked on those that are gone. */
const blockedBy =
  ({ numbers, line_count }: BlockedNumberList): IsBlocked =>
  (lineId, phone) =>
    numbers.some(
      ({ number, lines }) =>
        samePhone(number, phone) &&
        (lines.length >= Math.max(1, line_count) || lines.some((line) => line.line_id === lineId)),
    )

/** The practice's block list, kept by the service. Every call answers the whole list, or throws a sentence. */
export function createBlockedNumbers({ request, epochGuard, changed }: BlockedNumbersDeps) {
  /** Read once, until the service says that the list has changed. */
  let reading: { answer: Promise<IsBlocked | null>; failed: boolean; isCurrent: () => boolean } | null = null
  let last: { isBlocked: IsBlocked; numbers: string; isCurrent: () => boolean } | null = null
  const ask = (path: string, call?: ServiceCall) =>
    request(path, { ...call, usable: (data) => Array.isArray(recordOf(data).numbers) })

  const list = async () => listFrom(await ask(PATH))

  /** Resolves with null if the list can't be read. Then nobody knows who is blocked, and the next call asks again. */
  function whoIsBlocked(): Promise<IsBlocked | null> {
    if (reading?.isCurrent() && !reading.failed) return reading.answer
    const isCurrent = epochGuard()
    const answer = list().then(
      (read) => {
        const isBlocked = blockedBy(read)
        if (reading !== asked || !isCurrent()) return isBlocked
        const numbers = JSON.stringify(read.numbers)
        const isNews = numbers !== (last?.isCurrent() ? last.numbers : '[]')
        last = { isBlocked, numbers, isCurrent }
        if (isNews) changed()
        return isBlocked
      },
      () => {
        asked.failed = true
        return null
      },
    )
    const asked = { answer, failed: false, isCurrent }
    reading = asked
    return answer
  }

  /** By the last answer, for lists that are read often and can't wait for one. `changed` tells of the next. */
  function knownBlocked(): IsBlocked {
    if (!reading?.isCurrent()) void whoIsBlocked()
    return last?.isCurrent() ? last.isBlocked : nobody
  }

  function forget(): void {
    reading = null
    void whoIsBlocked()
  }

  /** After a lost answer, the list tells whether the change was made. */
  async function change(path: string, call: ServiceCall, holds: (list: BlockedNumberList) => boolean) {
    const answer = await ask(path, call)
    forget()
    if (answer.outcome !== 'unknown') return listFrom(answer)
    const current = await list().catch(() => {
      throw new Error('Kivo can’t tell whether that was saved. Check your blocked numbers when you’re connected.')
    })
    if (holds(current)) return current
    throw new Error(errorMessageIn(answer.data) ?? TRY_AGAIN)
  }

  const rowOf = ({ numbers }: BlockedNumberList, number: string) => numbers.find((row) => samePhone(row.number, number))

  /** Without `lineIds`, on every line. */
  function block(number: string, source: unknown, lineIds: string[] | null) {
    const body = {
      number,
      source: oneOf(BLOCK_SOURCES, source) ?? 'settings',
      ...(lineIds ? { line_ids: lineIds } : {}),
    }
    return change(PATH, { method: 'POST', body }, (current) => {
      const blockedOn = rowOf(current, number)?.lines.map((line) => line.line_id)
      if (!blockedOn) return false
      return lineIds ? lineIds.every((id) => blockedOn.includes(id)) : blockedOn.length >= current.line_count
    })
  }

  const unblock = async (number: string) =>
    change(`${PATH}/${idInPath(number)}`, { method: 'DELETE' }, (current) => !rowOf(current, number))

  return { list, block, unblock, whoIsBlocked, knownBlocked, forget }
}
