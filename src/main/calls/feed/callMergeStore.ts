// A call on this computer is stored twice: as a local row when it ends, and as the service's row when that arrives.
// The merge folds each local row into its twin.
import type { Database } from 'better-sqlite3'

import { isLocalCallId } from '#shared/calls/callIds.ts'
import { digitsOf } from '#shared/clients/phone.ts'

const MATCH_WINDOW_MS = 120_000
const CALL_CHILD_TABLES = ['voicemails', 'call_transcripts', 'intakes']

interface Row {
  id: string
  line_id: string
  direction: string
  /** The other party's. */
  number: string
  duration_s: number | null
  created_at: number
  server_call_id: string | null
}

interface Pair {
  local: Row
  server: Row
}

const SELECT = `SELECT id, line_id, direction, iif(direction = 'outbound', to_number, from_number) AS number, duration_s,
  created_at, server_call_id FROM calls`

/** Empty for short codes and withheld numbers, which match nothing. */
function numberKey(number: string): string {
  const digits = digitsOf(number)
  if (digits.length < 7) return ''
  return digits.length === 10 ? `1${digits}` : digits
}

const sameNumber = ({ local, server }: Pair) => {
  const key = numberKey(local.number)
  return key !== '' && key === numberKey(server.number)
}
const distance = ({ local, server }: Pair) => Math.abs(local.created_at - server.created_at)
const isServerRow = (row: Row) => !isLocalCallId(row.id)

/** Nearest pairs first. Each local row is taken once, and so is each server row unless it may have several legs. */
function chooseNearest(candidates: Pair[], { severalLegs = false } = {}): Pair[] {
  const taken = new Set<string>()
  return candidates
    .filter(sameNumber)
    .sort((one, other) => distance(one) - distance(other))
    .filter(({ local, server }) => {
      if (taken.has(local.id) || taken.has(server.id)) return false
      taken.add(local.id)
      if (!severalLegs) taken.add(server.id)
      return true
    })
}

function localRows(db: Database, direction: string): Row[] {
  return db
    .prepare<[string, string], Row>(`${SELECT} WHERE id IN (SELECT id FROM calls WHERE id GLOB ?) AND direction = ?`)
    .all(`call_${'[0-9]'.repeat(13)}_*`, direction)
    .filter((row) => isLocalCallId(row.id))
}

function windowPairs(db: Database, locals: Row[]): Pair[] {
  const near = db.prepare<[Row], Row>(
    `${SELECT} WHERE line_id = @line_id AND direction = @direction AND merged_local_id IS NULL
       AND created_at BETWEEN @created_at - ${MATCH_WINDOW_MS} AND @created_at + ${MATCH_WINDOW_MS}`,
  )
  return locals.flatMap((local) =>
    near
      .all(local)
      .filter(isServerRow)
      .map((server) => ({ local, server })),
  )
}

/** A call that the AI receptionist transferred rings here later, and maybe on another line. */
function transferLegs(db: Database, locals: Row[]): Pair[] {
  if (locals.length === 0) return []
  const transferred = db
    .prepare<[], Row>(`${SELECT} WHERE direction = 'inbound' AND ai_transfer IS NOT NULL`)
    .all()
    .filter(isServerRow)
  const spans = (server: Row, at: number) =>
    at >= server.created_at && at <= server.created_at + (server.duration_s ?? 0) * 1000 + MATCH_WINDOW_MS
  return locals.flatMap((local) =>
    transferred.filter((server) => spans(server, local.created_at)).map((server) => ({ local, server })),
  )
}

function mergeOutboundDuplicates(db: Database): number {
  return foldLocalRows(db, chooseNearest(windowPairs(db, localRows(db, 'outbound'))), false)
}

function mergeInboundDuplicates(db: Database): number {
  const locals = localRows(db, 'inbound')
  const byId = db.prepare<[string], Row>(`${SELECT} WHERE id = ?`)
  const linked = locals.flatMap((local) => {
    const server = local.server_call_id ? byId.get(local.server_call_id) : undefined
    return server && isServerRow(server) ? [{ local, server }] : []
  })

  const named = new Set(locals.map((local) => local.server_call_id))
  const unlinked = locals.filter((local) => !local.server_call_id)
  const near = chooseNearest(windowPairs(db, unlinked).filter(({ server }) => !named.has(server.id)))

  const taken = new Set([...linked, ...near].map(({ local }) => local.id))
  const rest = locals.filter((local) => !taken.has(local.id))
  const legs = chooseNearest(transferLegs(db, rest), { severalLegs: true })
  return foldLocalRows(db, [...linked, ...near, ...legs], true)
}

/**
 * `answeredHereWins`: the service's row can still say "missed" for a call that was answered on this computer. During an
 * outage it says that any call rings.
 */
function foldLocalRows(db: Database, pairs: Pair[], answeredHereWins: boolean): number {
  if (pairs.length === 0) return 0
  const answeredHere = `local.outcome = 'answered' AND (calls.outcome IN ('ringing', 'screening')
    OR @answeredHereWins AND calls.outcome IN ('missed', 'no_answer'))`
  const adopt = db.prepare(
    `UPDATE calls SET
       merged_local_id = coalesce(calls.merged_local_id, local.id),
       from_number = iif(calls.from_number = '', local.from_number, calls.from_number),
       to_number = iif(calls.to_number = '', local.to_number, calls.to_number),
       outcome = iif(${answeredHere}, 'answered', calls.outcome),
       duration_s = iif(${answeredHere}, coalesce(local.duration_s, calls.duration_s), calls.duration_s),
       seen_at = coalesce(calls.seen_at, local.seen_at)
     FROM calls AS local WHERE calls.id = @server AND local.id = @local`,
  )
  const children = CALL_CHILD_TABLES.map((table) => db.prepare(`UPDATE ${table} SET call_id = ? WHERE call_id = ?`))
  const remove = db.prepare('DELETE FROM calls WHERE id = ?')
  return db.transaction(() => {
    let folded = 0
    for (const { local, server } of pairs) {
      adopt.run({ server: server.id, local: local.id, answeredHereWins: Number(answeredHereWins) })
      for (const child of children) child.run(server.id, local.id)
      folded += remove.run(local.id).changes
    }
    return folded
  })()
}

/** Answers how many local rows were folded. */
export function mergeLocalCallDuplicates(db: Database): { outbound: number; inbound: number } {
  return { outbound: mergeOutboundDuplicates(db), inbound: mergeInboundDuplicates(db) }
}
