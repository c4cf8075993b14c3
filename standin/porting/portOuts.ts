/*
 * Keeps, for each practice, the requests to take its numbers away, the numbers that are gone and
 * the transfer PINs, and plays the phone network's part. A request starts at needs_answer and
 * later changes through setPortOut; both ways end in tellPortOut, which copies the state onto the
 * named lines and fax numbers and signals the practice. Each call of moveAwayOn takes a request
 * one stage further, and the last one takes its numbers out of use. Rows are changed in place, so
 * whoever holds one sees the new state.
 */
import { randomUUID } from 'node:crypto'

import type { PortOutStage } from '#shared/lines/portOut.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { faxOf } from '#standin/fax/faxRecords.ts'
import { changeLine, lineRecords } from '#standin/lines.ts'
import { timestamp, type World } from '#standin/world.ts'

/** Another phone company's request to take over numbers of the practice, as the service tells of it. */
export interface PortOutRow {
  id: string
  status: string
  stage: PortOutStage
  /**
   * A voice entry has only line_id and a fax entry only fax_number_id; the other is null.
   */
  numbers: {
    number: string
    kind: 'voice' | 'fax'
    line_id: string | null
    fax_number_id: string | null
    display_name: string
  }[]
  requested_through: string
  name_on_request: string | null
  requested_move_date: string | null
  /**
   * Null until the request starts moving; the date the new provider asked for stays in
   * requested_move_date.
   */
  move_date: string | null
  requested_at: string
  answer_by: string
  answer: { value: 'mine' | 'not_mine'; by_sub: string; by_name: string; at: string } | null
  decision: { action: 'authorized' | 'rejected'; by: string; at: string } | null
  needs_ops: boolean
  completed_at: string | null
}

interface MovedRow {
  id: string
  display_name: string
  number: string
  moved_away_at: string
  moved_to: string
  port_out_id: string
}

interface TransferPin {
  pin: string
  set_at: string
  last_shown_at: string | null
  last_shown_by_name: string | null
}

export interface PracticePortOuts {
  requests: PortOutRow[]
  lines: MovedRow[]
  fax_numbers: MovedRow[]
  /** By the id of the line or fax number. */
  pins: Record<string, TransferPin>
}

/**
 * Callers push into the lists and write into pins directly, so they count on getting the same
 * object for the same practice each time. The practice id in the key keeps practices apart.
 */
export const portOutsOf = (world: World, practiceId: string): PracticePortOuts =>
  world.feature<PracticePortOuts>(`portOuts:${practiceId}`, () => ({
    requests: [],
    lines: [],
    fax_numbers: [],
    pins: {},
  }))

/**
 * Counts in UTC: at 23:00 UTC on the 1st, 4 days on gives the 5th, whatever the local day is.
 */
const dayIn = (world: World, days: number): string => new Date(world.now() + days * DAY_MS).toISOString().slice(0, 10)

/** The practice's phone lines and fax numbers. */
export const numbersOf = (world: World, practiceId: string): PortOutRow['numbers'] => [
  ...lineRecords(world)
    .filter((line) => line.practiceId === practiceId)
    .map(({ id, number, displayName }) => ({
      number,
      kind: 'voice' as const,
      line_id: id,
      fax_number_id: null,
      display_name: displayName,
    })),
  ...faxOf(world, practiceId)
    .numbers.filter(({ status }) => status === 'active')
    .map(({ id, phone_number, display_name }) => ({
      number: phone_number,
      kind: 'fax' as const,
      line_id: null,
      fax_number_id: id,
      display_name,
    })),
]

/**
 * answerInMs only sets the deadline told in answer_by, a day from now unless the caller says
 * otherwise. The numbers are kept as given, so they should come from numbersOf, whose ids
 * tellPortOut looks up.
 */
export function requestPortOut(
  world: World,
  practiceId: string,
  numbers: PortOutRow['numbers'],
  answerInMs = DAY_MS,
): PortOutRow {
  const request: PortOutRow = {
    id: randomUUID(),
    status: 'pending',
    stage: 'needs_answer',
    numbers,
    requested_through: 'Bandwidth',
    name_on_request: 'Willow Counseling LLC',
    requested_move_date: dayIn(world, 4),
    move_date: null,
    requested_at: timestamp(world),
    answer_by: new Date(world.now() + answerInMs).toISOString(),
    answer: null,
    decision: null,
    needs_ops: false,
    completed_at: null,
  }
  portOutsOf(world, practiceId).requests.push(request)
  tellPortOut(world, practiceId, request)
  return request
}

/**
 * Changes to a request must come through here. Writing to the row directly would leave its lines
 * and fax numbers showing the old stage, and no signal would go out.
 */
export function setPortOut(world: World, practiceId: string, request: PortOutRow, fields: Partial<PortOutRow>): void {
  Object.assign(request, fields)
  tellPortOut(world, practiceId, request)
}

/** The request shows on the lines and fax numbers that it names, and the practice's computers hear of it. */
function tellPortOut(world: World, practiceId: string, request: PortOutRow): void {
  const { id, stage, answer_by, move_date, requested_through, answer, numbers } = request
  // "stopping" isn't over yet, so the request keeps showing on its numbers until the network has
  // stopped it.
  const isOver = stage === 'moved' || stage === 'stopped'
  // Both fields are written every time, with null where they don't apply. That way a finished
  // request disappears from the number, and a new request clears the notice of an earlier one that
  // was stopped.
  const fields = {
    port_out: isOver
      ? null
      : {
          id,
          stage,
          answer_by,
          move_date,
          requested_through,
          confirmed_at: answer?.value === 'mine' ? answer.at : null,
        },
    port_out_stopped:
      stage === 'stopped' ? { id, at: timestamp(world), by: answer ? 'practice' : 'new_provider' } : null,
  }
  for (const { line_id, fax_number_id } of numbers) {
    // The id that is null matches no record, so an entry changes either a line or a fax number.
    // One that no longer exists is skipped.
    const line = lineRecords(world).find((one) => one.id === line_id)
    if (line) changeLine(world, line, fields)
    const fax = faxOf(world, practiceId).numbers.find((one) => one.id === fax_number_id)
    if (fax) Object.assign(fax, fields)
  }
  // The signals come after the records are changed, so a computer that reloads on hearing them
  // finds the new stage.
  world.signal({ type: 'envelope:new', content_type: 'port_out', port_out_id: id, stage }, { practiceId })
  world.signal({ type: 'practice_todos_changed' }, { practiceId })
}

/** What the phone network does next with a request. */
export function moveAwayOn(world: World, practiceId: string, request: PortOutRow): void {
  const at = timestamp(world)
  const set = (fields: Partial<PortOutRow>) => setPortOut(world, practiceId, request, fields)
  // Without an answer from the practice the network goes ahead by itself. The answer stays null,
  // so confirmed_at on the numbers is null too, and the decision is noted as made by "auto".
  if (request.stage === 'needs_answer') {
    return set({ stage: 'confirmed', status: 'authorized', decision: { action: 'authorized', by: 'auto', at } })
  }
  if (request.stage === 'confirmed') return set({ stage: 'moving', move_date: dayIn(world, 4) })
  // A request in "stopping", after the practice said "not_mine", ends here as "stopped".
  if (request.stage !== 'moving') return set({ stage: 'stopped', status: 'rejected', completed_at: at })

  // This must run while the lines are still in the records: tellPortOut finds them there to clear
  // their port_out. After the loop below they would be gone.
  set({ stage: 'moved', status: 'ported', completed_at: at })
  const gone = portOutsOf(world, practiceId)
  for (const { number, display_name, line_id, fax_number_id } of request.numbers) {
    const row = { display_name, number, moved_away_at: at, moved_to: 'Bandwidth', port_out_id: request.id }
    const index = lineRecords(world).findIndex(({ id }) => id === line_id)
    // findIndex gives -1 for a line that is already gone, and splice(-1, 1) would then remove the
    // last line in the records, which is a different one.
    if (line_id && index >= 0) {
      lineRecords(world).splice(index, 1)
      gone.lines.push({ id: line_id, ...row })
    }
    const fax = faxOf(world, practiceId).numbers.find(({ id }) => id === fax_number_id)
    if (fax) {
      // Unlike a line, the fax record stays. Its new status is what takes it out of numbersOf.
      fax.status = 'released'
      gone.fax_numbers.push({ id: fax.id, ...row })
    }
  }
  world.signal({ type: 'envelope:new', content_type: 'line_settings' }, { practiceId })
}
