/*
 * Keeps each practice's blocked numbers, ends calls from them, and logs those calls per line. A
 * block names the lines it covers, so a number can be blocked on one line and ring on another.
 * Edits go through `change`, which checks the role, applies the edit, signals the practice and
 * answers with the whole list. Ended calls go to a separate log that holds the caller's number
 * only in sealed form.
 */
import { randomUUID } from 'node:crypto'

import { BLOCK_SOURCES, type BlockSource } from '#shared/calls/callHistory.ts'
import { samePhone, toUsE164 } from '#shared/clients/phone.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { oneOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { sealedToLine } from '#standin/envelopes.ts'
import { isAdmin, lineRecords, ofLine } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { fullName, signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

/**
 * The routes keep one block per practice and number, and widen `lineIds` when the number is
 * blocked again. `by` holds the person's name as it was at that time, not an id.
 */
interface Block {
  practiceId: string
  number: string
  lineIds: string[]
  source: BlockSource
  by: string
  at: string
}

interface BlockedCall {
  id: string
  line_id: string
  created_at: string
  contact_sealed_b64: string
  key_version: number
}

export const blocks = (world: World) => world.feature<Block[]>('blockedNumbers', () => [])
const blockedCalls = (world: World) => world.feature<BlockedCall[]>('blockedCalls', () => [])

export const isBlocked = (world: World, lineId: string, phone: string): boolean =>
  blocks(world).some((block) => block.lineIds.includes(lineId) && samePhone(block.number, phone))

/** True when the block list ends this call before it rings. The call is then logged as blocked. */
export function hangsUpBlocked(world: World, lineId: string, phone: string, at = timestamp(world)): boolean {
  // A call that isn't blocked leaves no trace here.
  if (!isBlocked(world, lineId, phone)) return false
  // Sealed to the line before it is logged. `key_version` is stored beside it to tell which key
  // was used.
  const { ciphertext_b64, key_version } = sealedToLine(world, lineId, { from_number: phone })
  const id = `call_${randomUUID()}`
  blockedCalls(world).push({ id, line_id: lineId, created_at: at, contact_sealed_b64: ciphertext_b64, key_version })
  return true
}

export function blockedCallRoutes(world: World): Routes {
  const linesOf = ({ practiceId }: Caller) => lineRecords(world).filter((line) => line.practiceId === practiceId)
  const blocksOf = ({ practiceId }: Caller) => blocks(world).filter((block) => block.practiceId === practiceId)

  // Starts from the practice's current lines, so an id in a block that no longer matches a line is
  // left out.
  function listFor(caller: Caller): Answer {
    const numbers = blocksOf(caller).map(({ number, lineIds, source, by, at }) => ({
      number,
      lines: linesOf(caller)
        .filter((line) => lineIds.includes(line.id))
        .map((line) => ({ line_id: line.id, line_name: line.displayName })),
      source,
      blocked_by: { name: by },
      blocked_at: at,
    }))
    return ok({ line_count: linesOf(caller).length, can_edit: isAdmin(world, caller), numbers })
  }

  // `apply` returns an answer only to refuse. Returning nothing means success, and only then are
  // the practice's clients signalled.
  const change = (apply: (request: Request, caller: Caller) => Answer | void) =>
    signedIn(world, (request, caller) => {
      const refusal = isAdmin(world, caller) ? apply(request, caller) : refuse(403, 'ADMIN_REQUIRED')
      if (refusal) return refusal
      world.signal({ type: 'envelope:new', content_type: 'blocked_numbers' }, { practiceId: caller.practiceId })
      return listFor(caller)
    })

  return {
    'GET /practice/blocked-numbers': signedIn(world, (_request, caller) => listFor(caller)),
    'POST /practice/blocked-numbers': change(({ body }, caller) => {
      const given = recordOf(body)
      // Stored in this one form, so the routes can find a block with a plain comparison. The
      // delete route needs the number in the same form.
      const number = toUsE164(textOf(given.number))
      if (!number) return refuse(422, 'INVALID_NUMBER')
      // Starts from the caller's own lines, so foreign or unknown ids drop out. Without
      // `line_ids`, all lines of the practice are taken.
      const lineIds = linesOf(caller)
        .map((line) => line.id)
        .filter((id) => !given.line_ids || textsIn(given.line_ids).includes(id))
      // Comes before the block is stored, so none is created that covers no line.
      if (lineIds.length === 0) return refuse(404, 'NO_LINES')
      const known = blocksOf(caller).find((block) => block.number === number)
      // Adds lines and never removes any: a block on A, sent again with A and B, covers A and B.
      // The original source, name and time stay.
      if (known) known.lineIds = [...new Set([...known.lineIds, ...lineIds])]
      else {
        const source = oneOf(BLOCK_SOURCES, given.source) ?? 'settings'
        const { practiceId, person } = caller
        blocks(world).push({ practiceId, number, lineIds, source, by: fullName(person), at: timestamp(world) })
      }
    }),
    'DELETE /practice/blocked-numbers/:number': change(({ params }, caller) => {
      // Lifts the block from all its lines at once. An unknown number changes nothing and still
      // answers with the list.
      const known = blocksOf(caller).find((block) => block.number === params.number)
      if (known) blocks(world).splice(blocks(world).indexOf(known), 1)
    }),
    'GET /lines/:id/blocked-calls': ofLine(world, (line, { query }) => {
      // Counts back in full days from the current moment, not from midnight: `days=7` reaches back
      // exactly 168 hours. The default is 30.
      const since = world.now() - Number(query.get('days') ?? 30) * DAY_MS
      const items = blockedCalls(world).filter(
        (call) => call.line_id === line.id && Date.parse(call.created_at) >= since,
      )
      return ok({ items })
    }),
  }
}
