import { recordOf, textOf } from '#shared/values/read.ts'

import { currentVersion, keyOf } from './keyRecords.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from './router.ts'
import { type Caller, fullName, membershipOf, signedIn, type World } from './world.ts'

export interface Line {
  id: string
  practiceId: string
  displayName: string
  number: string
  /** User ids; someone may be listed again by email. */
  members: string[]
  /** Of members who are more than that. */
  roles?: Record<string, string>
  /** What people set up on the line, under the names of the service. */
  fields?: Record<string, unknown>
}

export const lineRecords = (world: World) =>
  world.feature<Line[]>('lines', () => [
    {
      id: 'willow-front',
      practiceId: 'willow',
      displayName: 'Front desk',
      number: '+15035550110',
      members: ['kivo:dana', 'kivo:sam'],
    },
    { id: 'willow-dana', practiceId: 'willow', displayName: 'Dana', number: '+15035550111', members: ['kivo:dana'] },
    {
      id: 'harbor-main',
      practiceId: 'harbor',
      displayName: 'Main line',
      number: '+15035550120',
      members: ['kivo:robin', 'kivo:dana'],
    },
  ])

/**
 * Lines that a practice has given up. The service still lists them, as released, and their members can read what came in
 * on them; for everything else they are gone.
 */
export const releasedLines = (world: World) => world.feature<Line[]>('releasedLines', () => [])

/** All that have keys and a feed. */
export const linesWithFeed = (world: World) => [...lineRecords(world), ...releasedLines(world)]

export const linesOf = (world: World, practiceId: string, sub: string, lines = lineRecords(world)): Line[] =>
  lines.filter((one) => one.practiceId === practiceId && one.members.includes(sub))

export function isAdmin(world: World, { practiceId, person }: Caller): boolean {
  const role = membershipOf(world, practiceId, person.sub)?.role
  return role === 'owner' || role === 'admin'
}

/** Refuses everyone but owners and administrators. */
export const adminsOnly = (world: World, handler: (request: Request, caller: Caller) => Answer): Handler =>
  signedIn(world, (request, caller) => (isAdmin(world, caller) ? handler(request, caller) : refuse(403, 'FORBIDDEN')))

/** Those who run the practice see every line of it, the others their own. */
function visibleLines(world: World, caller: Caller, lines = lineRecords(world)): Line[] {
  const ofPractice = lines.filter((one) => one.practiceId === caller.practiceId)
  return isAdmin(world, caller) ? ofPractice : ofPractice.filter((one) => one.members.includes(caller.person.sub))
}

type LineHandler = (line: Line, request: Request, caller: Caller) => Answer | Promise<Answer>

/** Answers about a line that the caller can see. */
export function ofLine(world: World, handler: LineHandler, lines = lineRecords): Handler {
  return signedIn(world, (request, caller) => {
    const line = visibleLines(world, caller, lines(world)).find((one) => one.id === request.params.id)
    return line ? handler(line, request, caller) : refuse(404, 'LINE_NOT_FOUND', {}, 'This line is gone.')
  })
}

/** The same for what a line keeps once it was given up. */
export const ofLineWithFeed = (world: World, handler: LineHandler): Handler => ofLine(world, handler, linesWithFeed)

/** The same for what only owners and administrators may change. */
export const ofLineAsAdmin = (world: World, handler: LineHandler): Handler =>
  ofLine(world, (line, request, caller) =>
    isAdmin(world, caller)
      ? handler(line, request, caller)
      : refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can do this.'),
  )

export function setFields(line: Line, fields: Record<string, unknown>): void {
  line.fields = { ...line.fields, ...fields }
}

/** Sets the fields and tells the practice's computers. */
export function changeLine(world: World, line: Line, fields: Record<string, unknown>): void {
  setFields(line, fields)
  world.signal(
    { type: 'envelope:new', content_type: 'line_settings', line_id: line.id },
    { practiceId: line.practiceId },
  )
}

export const memberRows = ({ members, roles }: Line) =>
  members.map((user_id) => ({ user_id, role: roles?.[user_id] ?? 'member' }))

/** What a line's record has. Everything else about a line has a path of its own. */
const LISTED = new Set(
  `created_at status line_status label timezone owner forwarding_rule closure forwarded_from ai_enabled sms_enabled
   caller_id_name_override cnam cnam_status emergency_calls emergency_status emergency_updated_at emergency_address_id
   emergency_via voicemail_enabled voicemail_greeting voicemail_voice voicemail_ring_seconds call_recording hold_music
   spam_filter campaign_status campaign_status_reason toll_free_verification_status toll_free_verification_reason
   chat_widget_config port_out port_out_stopped`.split(/\s+/),
)

/** A line as the service lists it. */
export function lineAnswer(world: World, line: Line) {
  const key = keyOf(world, { scope_type: 'line', scope_id: line.id })
  const fields = Object.entries(line.fields ?? {}).filter(([name]) => LISTED.has(name))
  return {
    created_at: '2025-03-03T17:00:00.000Z',
    emergency_status: 'active',
    sms_enabled: true,
    owner: { kind: 'shared', person_user_id: null, person_name: null },
    ...(Object.fromEntries(fields) as Record<string, unknown>),
    id: line.id,
    practice_id: line.practiceId,
    display_name: line.displayName,
    telnyx_number: line.number,
    members: memberRows(line),
    public_key_b64: currentVersion(key)?.public_key_b64 ?? null,
    key_version: currentVersion(key)?.key_version ?? null,
    key_rotation_required: key?.rotationRequired ?? false,
  }
}

/** What can't be changed by editing a line. */
const FIXED = new Set(['id', 'practice_id', 'telnyx_number', 'members', 'display_name'])

export function lineRoutes(world: World): Routes {
  return {
    'GET /lines': signedIn(world, (_request, caller) =>
      ok({ lines: visibleLines(world, caller, linesWithFeed(world)).map((line) => lineAnswer(world, line)) }),
    ),
    'GET /lines/:id': ofLine(world, (line) => ok(lineAnswer(world, line))),
    'PATCH /lines/:id': ofLineAsAdmin(world, (line, { body }) => {
      const { display_name, owner, ...given } = recordOf(body)
      if (textOf(display_name)) line.displayName = textOf(display_name)
      setFields(line, Object.fromEntries(Object.entries(given).filter(([name]) => !FIXED.has(name))))
      if (owner) setFields(line, { owner: ownerOf(world, owner) })
      return ok({ data: lineAnswer(world, line) })
    }),
    'PATCH /lines/:id/status': ofLineAsAdmin(world, (line, { body }) => {
      const status = textOf(recordOf(body).line_status)
      if (!['active', 'paused'].includes(status)) return refuse(422, 'INVALID_STATUS')
      setFields(line, { line_status: status })
      return ok({ data: lineAnswer(world, line) })
    }),
  }
}

function ownerOf(world: World, value: unknown) {
  const { kind, person_user_id } = recordOf(value)
  const person = kind === 'person' && world.records.people.find((one) => one.sub === person_user_id)
  return person
    ? { kind, person_user_id, person_name: fullName(person) }
    : { kind: 'shared', person_user_id: null, person_name: null }
}
