/*
 * Turns the service's port-out answers into the shared types, renaming fields from snake case to
 * camel case. `portOutCore.ts` passes these readers to `ask`, where null means an unreadable
 * answer. Only the identifying fields can make a reader return null or drop a row; unknown words
 * elsewhere fall back on a default, so a newer service doesn't break the screens.
 */
import {
  stageOf,
  toLinePortOut,
  type MovedAwayNumber,
  type MoveDetails,
  type PortOutNumber,
  type PortOutRequest,
} from '#shared/lines/portOut.ts'
import { isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const kindOf = (value: unknown): 'voice' | 'fax' => (value === 'fax' ? value : 'voice')
/**
 * Accepts a number where text is expected, so an id sent as 42 becomes "42" instead of being lost.
 */
const wordOf = (value: unknown) => (typeof value === 'number' ? String(value) : textOf(value))

function numberFrom(value: unknown): PortOutNumber {
  const row = recordOf(value)
  return {
    number: wordOf(row.number),
    kind: kindOf(row.kind),
    lineId: textOrNull(row.line_id),
    faxNumberId: textOrNull(row.fax_number_id),
    displayName: textOrNull(row.display_name),
  }
}

function answerFrom(value: unknown): PortOutRequest['answer'] {
  const row = recordOf(value)
  const answer = oneOf(['mine', 'not_mine'], row.value)
  // An unknown word gives no answer at all, even if the row names who gave it, so the request
  // doesn't look answered.
  return answer && { value: answer, bySub: wordOf(row.by_sub), byName: textOrNull(row.by_name), at: wordOf(row.at) }
}

function decisionFrom(value: unknown): PortOutRequest['decision'] {
  const row = recordOf(value)
  const action = oneOf(['authorized', 'rejected'], row.action)
  // `by` is passed on as it came, without conversion, unlike the fields beside it.
  return action && { action, by: row.by, at: wordOf(row.at) }
}

export function toPortOutRequest(value: unknown): PortOutRequest | null {
  const row = recordOf(value)
  // The id must be text here; a numeric id is refused, although `wordOf` would accept it.
  if (typeof row.id !== 'string') return null
  return {
    id: row.id,
    status: wordOf(row.status) || 'pending',
    stage: stageOf(row.stage),
    numbers: listOf(row.numbers).map(numberFrom),
    requestedThrough: textOrNull(row.requested_through),
    nameOnRequest: textOrNull(row.name_on_request),
    requestedMoveDate: textOrNull(row.requested_move_date),
    moveDate: textOrNull(row.move_date),
    requestedAt: textOrNull(row.requested_at),
    answerBy: textOrNull(row.answer_by),
    answer: answerFrom(row.answer),
    decision: decisionFrom(row.decision),
    needsOps: row.needs_ops === true,
    completedAt: textOrNull(row.completed_at),
  }
}

/** Phone lines and fax numbers in one list, the last to leave first. */
export function toMovedAway(body: unknown): MovedAwayNumber[] {
  const { lines, fax_numbers } = recordOf(body)
  const from = (kind: 'voice' | 'fax', rows: unknown) =>
    listOf(rows).flatMap((value) => {
      const { id, display_name, number, moved_away_at: movedAwayAt, moved_to, port_out_id } = recordOf(value)
      // A row without a date can't be placed in the order, and one without an id can't be told
      // apart, so both are skipped while the rest stays.
      if (typeof id !== 'string' || typeof movedAwayAt !== 'string') return []
      const words = { displayName: textOrNull(display_name), number: textOrNull(number), movedTo: textOrNull(moved_to) }
      return [{ id, kind, ...words, movedAwayAt, portOutId: textOrNull(port_out_id) }]
    })
  // The dates are compared as text, which gives time order only while they share one format with
  // the year first: 2026-04-01 comes before 2026-03-02. Equal dates keep their order, lines before
  // fax numbers.
  return [...from('voice', lines), ...from('fax', fax_numbers)].toSorted((one, other) =>
    one.movedAwayAt < other.movedAwayAt ? 1 : one.movedAwayAt > other.movedAwayAt ? -1 : 0,
  )
}

export function toMoveDetails(value: unknown, helpUrl: string): MoveDetails | null {
  // The number is the one field that the details can't do without; `ask` turns the null into a
  // `BAD_RESPONSE`.
  if (!isRecordObject(value) || typeof value.number !== 'string') return null
  const pin = recordOf(value.pin)
  // A missing `pin` object reads as not enabled and not set, and missing `other_numbers` as 0. The
  // `helpUrl` passed in is used only when the service names no page of its own.
  return {
    kind: kindOf(value.kind),
    id: wordOf(value.id),
    number: value.number,
    displayName: textOrNull(value.display_name),
    nameOnAccount: textOrNull(value.name_on_account),
    alsoKnownAs: textOrNull(value.also_known_as),
    serviceAddress: textOrNull(recordOf(value.service_address).one_line),
    accountNumber: wordOf(value.account_number),
    billingNumber: wordOf(value.billing_number),
    otherNumbers: numberOrNull(value.other_numbers) ?? 0,
    sharedBillingNumber: textOrNull(value.shared_billing_number),
    pin: {
      enabled: pin.enabled === true,
      isSet: pin.set === true,
      chosenAt: textOrNull(pin.set_at),
      lastShownAt: textOrNull(pin.last_shown_at),
      lastShownByName: textOrNull(pin.last_shown_by_name),
    },
    portOut: toLinePortOut(value.port_out),
    helpUrl: textOrNull(value.help_url) ?? helpUrl,
  }
}
