/*
 * Answers the call history routes of a line and keeps the marks that staff put on its calls.
 * `ofCall` looks for the call among that line's logs before a handler runs. Marks are written
 * straight to the `meta` of the call's item on the feed, and `historyItem` spreads that `meta`
 * into the next listing. Handled and done go through `markCall`, which also signals the practice.
 */
import { CRISIS_REASONS } from '#shared/calls/callHistory.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { oneOf, recordOf, textOf } from '#shared/values/read.ts'
import { envelopes, tellOf, type Envelope } from '#standin/envelopes.ts'
import { isAdmin, ofLine } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { fullName, timestamp, type Caller, type World } from '#standin/world.ts'

import { callLogsOf } from './callLogs.ts'

const UNDO_WINDOW_MS = 10 * MINUTE_MS

/**
 * Audio is an item of its own that points back to its call by `call_id`. A call may have both
 * types, so the GET route returns whichever comes first on the feed and DELETE removes both.
 */
const isAudioOf = (call: Envelope) => (item: Envelope) =>
  item.call_id === call.envelope_id && (item.type === 'voicemail' || item.type === 'recording')

function historyItem({
  envelope_id,
  created_at,
  meta,
  key_version,
  contact_sealed_b64,
  screening_sealed_b64,
}: Envelope) {
  // Gives an unmarked call these three keys as null. `meta` has to be spread after them, or the
  // nulls would hide a mark that was set.
  const unmarked = { done: null, allowed: null, crisis_handled: null }
  return { id: envelope_id, created_at, key_version, contact_sealed_b64, screening_sealed_b64, ...unmarked, ...meta }
}

type Marker = Pick<Caller, 'person' | 'practiceId'>

/** Sets or, without `on`, clears a practice-wide mark, and tells every computer. */
export function markCall(
  world: World,
  call: Envelope,
  flag: 'handled' | 'done',
  by: Marker,
  on: { reason?: string | null } | null,
) {
  // The stored key differs from the flag for a crisis: 'handled' becomes `meta.crisis_handled`
  // with `handled_at`, `reason` and `handled_by`, while 'done' becomes `meta.done` with `done_at`
  // and `done_by`.
  const [key, content_type] = flag === 'done' ? ['done', 'call_done'] : ['crisis_handled', 'crisis_handled']
  // Null when clearing. The mark is then stored as null, and spreading it into the signal adds no
  // fields.
  const at = on && { [`${flag}_at`]: timestamp(world), ...on }
  call.meta[key] = at && { ...at, [`${flag}_by`]: { name: fullName(by.person) } }
  const ids = { line_id: call.line_id, call_id: call.envelope_id, [`${flag}_by_sub`]: by.person.sub }
  world.signal(
    { type: 'envelope:new', content_type, ...ids, [flag]: on !== null, ...at },
    { practiceId: by.practiceId },
  )
  return ok({ ok: true, [key]: call.meta[key] })
}

export function callHistoryRoutes(world: World): Routes {
  const ofCall = (handler: (call: Envelope, request: Request, caller: Caller) => Answer) =>
    ofLine(world, (line, request, caller) => {
      const call = callLogsOf(world, line.id).find((one) => one.envelope_id === request.params.callId)
      return call ? handler(call, request, caller) : refuse(404, 'CALL_NOT_FOUND')
    })

  // POST and DELETE share this handler, so clearing is held to the same inbound and outcome rule
  // as setting.
  const done = ofCall((call, { method }, caller) =>
    call.meta.direction === 'inbound' && oneOf(['missed', 'no_answer', 'voicemail'], call.meta.outcome)
      ? markCall(world, call, 'done', caller, method === 'POST' ? {} : null)
      : refuse(409, 'NOT_DONEABLE'),
  )

  const allow = ofCall((call, { method }, caller) => {
    if (!isAdmin(world, caller)) return refuse(403, 'ADMIN_REQUIRED')
    if (call.meta.outcome !== 'screened_out') return refuse(409, 'NOT_SCREENED_OUT')
    call.meta.allowed = method === 'POST' ? { at: timestamp(world), by: { name: fullName(caller.person) } } : null
    return ok({ ok: true, allowed: call.meta.allowed })
  })

  return {
    'GET /lines/:id/call-history': ofLine(world, (line, { query }) => {
      // Sorting in place leaves the feed alone, because `callLogsOf` filters into a new array.
      const newestFirst = callLogsOf(world, line.id).sort((one, other) =>
        other.created_at.localeCompare(one.created_at),
      )
      // The cursor is the id of the last item already sent. With no match `findIndex` gives -1, so
      // the page starts at 0; a cursor at index 49 starts it at 50.
      const start = newestFirst.findIndex((call) => call.envelope_id === query.get('cursor')) + 1
      // A limit that is absent, zero or not a number becomes 50, and 500 is cut to 100.
      const items = newestFirst.slice(start, start + Math.min(100, Number(query.get('limit')) || 50)).map(historyItem)
      const has_more = start + items.length < newestFirst.length
      return ok({ ok: true, items, has_more, next_cursor: has_more ? items.at(-1)?.id : null })
    }),
    'GET /lines/:id/calls/:callId/recording': ofCall((call) => {
      const audio = envelopes(world).find(isAudioOf(call))
      if (!audio) return refuse(404, 'RECORDING_NOT_FOUND')
      const { envelope_id, call_id, ciphertext_b64, duration_s } = audio
      return ok({ data: { envelope_id, call_id, ciphertext_b64, duration_s } })
    }),
    'DELETE /lines/:id/calls/:callId/recording': ofCall((call) => {
      const feed = envelopes(world)
      // `filter` has copied the matches, so removing from the live feed can't skip one, and
      // `indexOf` finds each at its shifted place.
      for (const audio of feed.filter(isAudioOf(call))) feed.splice(feed.indexOf(audio), 1)
      call.meta.recording_deleted = true
      tellOf(world, call)
      return ok({ ok: true })
    }),
    'POST /lines/:id/calls/:callId/crisis-handled': ofCall((call, { body }, caller) => {
      const { reason } = recordOf(body)
      if (!textOf(call.meta.outcome).startsWith('crisis_')) return refuse(409, 'NOT_A_CRISIS')
      if (reason !== undefined && !oneOf(CRISIS_REASONS, reason)) return refuse(422, 'INVALID_REASON')
      return markCall(world, call, 'handled', caller, { reason: oneOf(CRISIS_REASONS, reason) })
    }),
    'DELETE /lines/:id/calls/:callId/crisis-handled': ofCall((call, _request, caller) => {
      const handledAt = Date.parse(textOf(recordOf(call.meta.crisis_handled).handled_at))
      if (world.now() - handledAt > UNDO_WINDOW_MS) return refuse(409, 'UNDO_EXPIRED')
      return markCall(world, call, 'handled', caller, null)
    }),
    'POST /lines/:id/calls/:callId/done': done,
    'DELETE /lines/:id/calls/:callId/done': done,
    'POST /lines/:id/calls/:callId/allow': allow,
    'DELETE /lines/:id/calls/:callId/allow': allow,
    'POST /lines/:id/crisis-callback': ofLine(world, (line, { body }) => {
      const call = callLogsOf(world, line.id).find((one) => one.envelope_id === recordOf(body).call_id)
      if (!call) return refuse(404, 'CALL_NOT_FOUND')
      return ok({ ok: true, callback_id: `callback_${call.envelope_id}`, status: 'dialing', mobile_last4: null })
    }),
  }
}
