/*
 * Decides where a call to a line goes and which devices ring for it, and serves the settings
 * behind that: practice hours, closures, personal pauses, silenced devices and forwarding from an
 * old number. Pauses, hours, silenced devices and running checks live in the records of
 * controlRecords; closures and forwarding are kept on the line itself. Time is never awaited: a
 * pause ends and a forwarding check finishes when somebody next asks, by comparing stored times
 * with world.now().
 */
import { randomUUID } from 'node:crypto'

import { modeNow, type RouteNow } from '#shared/lines/lineRouting.ts'
import { areSound, practiceHoursOf as readHours } from '#shared/lines/practiceHours.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { emergencyAddressRoutes } from './emergencyAddresses.ts'
import { adminsOnly, changeLine, ofLine, ofLineAsAdmin, setFields, type Line } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { fullName, membershipOf, signedIn, type World } from './world.ts'

/** How long the call to a forwarded number takes. */
const CHECK_MS = 2000

/**
 * Hours are kept by practice id and pauses by a person's sub, so a pause covers all of that
 * person's lines and devices.
 */
interface ControlRecords {
  hours: Record<string, unknown>
  pauses: Record<string, { paused_until: string | null; pause_hours: number }>
  /** Devices that don't ring, as "line|device". */
  silent: string[]
  /**
   * The time at which each check began, in milliseconds, by check id.
   */
  checks: Record<string, number>
}

export const controlRecords = (world: World) =>
  world.feature<ControlRecords>('lineControls', () => ({ hours: {}, pauses: {}, silent: [], checks: {} }))

/**
 * Kept as it was sent, so callers have to read it through readHours, as routeNow does.
 */
export const practiceHoursOf = (world: World, practiceId: string) => controlRecords(world).hours[practiceId]

/** False while the person has paused their calls, or has turned the line off on that device. */
export function ringsOn(world: World, lineId: string, sub: string, deviceId: string): boolean {
  const { pauses, silent } = controlRecords(world)
  // Without a pause the date doesn't parse, and a comparison with NaN is false, so the person
  // counts as not paused.
  const paused = Date.parse(pauses[sub]?.paused_until ?? '') > world.now()
  return !paused && !silent.includes(`${lineId}|${deviceId}`)
}

/** Where a call to the line goes at this moment. An AI receptionist that is turned off leaves its calls to voicemail. */
export function routeNow(world: World, line: Line): RouteNow {
  // The usual mode is only the starting point. A temporary forward that is running wins over it,
  // and the receptionist's switch matters only when no such forward applies.
  const route = modeNow(line.fields ?? {}, readHours(practiceHoursOf(world, line.practiceId)), world.now())
  const away = recordOf(recordOf(line.fields?.forwarding_rule).temporary_forward)
  // The start belongs to the period and the end doesn't: a forward from 9:00 to 17:00 applies at
  // 9:00 sharp and no longer at 17:00. If either date is missing or unreadable, the comparison is
  // false and nothing is forwarded.
  const isAway = Date.parse(textOf(away.starts_at)) <= world.now() && world.now() < Date.parse(textOf(away.ends_at))
  if (isAway) return { ...route, mode: 'forward', forwardTo: textOf(away.forward_to) }
  // Only an explicit false turns the receptionist off; a line without this setting keeps its ai
  // mode.
  const isOff = recordOf(line.fields?.ai_assistant_config).enabled === false
  return route.mode === 'ai' && isOff ? { ...route, mode: 'voicemail' } : route
}

/** The old numbers whose phone company has turned forwarding on. */
export const forwardingNumbers = (world: World) => world.feature<string[]>('forwardingNumbers', () => [])

/** Closing a line, its hours and its 911 address, and which computers ring. */
export function lineControlRoutes(world: World): Routes {
  const { records } = world
  const controls = () => controlRecords(world)
  const iso = (at: number) => new Date(at).toISOString()

  function myCalls(sub: string) {
    // The first look creates the entry, with four hours as the usual length. What is returned is
    // the stored object, so handlers change it directly.
    const pause = (controls().pauses[sub] ??= { paused_until: null, pause_hours: 4 })
    // A pause that has run out is cleared here, so clients don't see an end time in the past.
    if (pause.paused_until && Date.parse(pause.paused_until) <= world.now()) pause.paused_until = null
    return pause
  }

  function checkStatus(checkId: string, oldNumber: string) {
    // An unknown id gives null, which the route turns into a 404.
    const started = controls().checks[checkId]
    if (started === undefined) return null
    // A check begun at 10:00:00 is still checking at 10:00:01 and has a result from 10:00:02 on.
    // The result depends on forwardingNumbers at the time of asking, not at the start.
    if (world.now() - started < CHECK_MS) return 'checking'
    return forwardingNumbers(world).includes(oldNumber) ? 'works' : 'not_reaching'
  }

  return {
    'GET /practice/hours': signedIn(world, (_request, { practiceId }) =>
      ok({ hours: controls().hours[practiceId] ?? null }),
    ),
    'PUT /practice/hours': adminsOnly(world, ({ body }, { practiceId }) => {
      // The reading is used only to test the hours; what gets stored is the body's own value.
      const hours = readHours(recordOf(body).hours)
      if (!hours || !areSound(hours)) return refuse(422, 'INVALID_HOURS', {}, 'Check the hours of each day.')
      controls().hours[practiceId] = recordOf(body).hours
      return ok({ hours: controls().hours[practiceId] })
    }),
    'POST /lines/:id/close': ofLine(world, (line, { body }, { person }) => {
      const { reason = null, until = null, mode, forward_to = null } = recordOf(body)
      if (!['ring', 'ai', 'voicemail', 'forward'].includes(textOf(mode))) return refuse(422, 'INVALID_MODE')
      // A forward needs a number to go to: +1 and exactly ten digits. The other modes don't look
      // at forward_to.
      if (mode === 'forward' && !/^\+1\d{10}$/.test(textOf(forward_to))) return refuse(422, 'INVALID_FORWARD_TO')
      const closure = { closed_at: iso(world.now()), closed_by: person.sub, until, reason, mode, forward_to }
      changeLine(world, line, { closure })
      return ok({ closure })
    }),
    'POST /lines/:id/reopen': ofLine(world, (line) => {
      changeLine(world, line, { closure: null })
      return ok({ closure: null })
    }),

    'GET /lines/:id/ringing': ofLine(world, (line, _request, { person }) =>
      ok({
        people: line.members.flatMap((sub) => {
          // A member without a person record is left out, as flatMap drops the empty list.
          const one = records.people.find((known) => known.sub === sub)
          if (!one) return []
          return {
            sub,
            name: fullName(one),
            role: membershipOf(world, line.practiceId, sub)?.role ?? 'member',
            me: sub === person.sub,
            paused_until: myCalls(sub).paused_until,
            devices: records.devices
              .filter((device) => device.sub === sub && device.practiceId === line.practiceId && !device.removed)
              .map(({ deviceId, name, platform }) => ({
                device_id: deviceId,
                name,
                platform,
                rings: !controls().silent.includes(`${line.id}|${deviceId}`),
              })),
          }
        }),
      }),
    ),
    'PUT /lines/:id/ringing/me': ofLine(world, (line, { body }) => {
      const { device_id, rings } = recordOf(body)
      // Has to be put together just as in ringsOn, or the setting would have no effect on calls.
      const device = `${line.id}|${textOf(device_id)}`
      // The device is taken out before it may be added, so turning it off twice leaves one entry.
      // Anything but true counts as off.
      controls().silent = [...controls().silent.filter((one) => one !== device), ...(rings === true ? [] : [device])]
      return ok({ rings: rings === true })
    }),

    'GET /me/calls': signedIn(world, (_request, { person }) => ok(myCalls(person.sub))),
    'PUT /me/calls/pause': signedIn(world, ({ body }, { person }) => {
      const mine = myCalls(person.sub)
      // Hours left out of the body fall back to the person's usual length, so with the default of
      // 4 a pause begun at 13:00 ends at 17:00. A 0 is kept as it is and ends the pause at once.
      mine.paused_until = iso(world.now() + Number(recordOf(body).hours ?? mine.pause_hours) * HOUR_MS)
      return ok(mine)
    }),
    'DELETE /me/calls/pause': signedIn(world, (_request, { person }) => {
      const mine = myCalls(person.sub)
      mine.paused_until = null
      return ok(mine)
    }),
    'PUT /me/calls/settings': signedIn(world, ({ body }, { person }) => {
      const mine = myCalls(person.sub)
      // Here 0 or something that isn't a number leaves the earlier length in place. A pause that
      // is already running keeps its end.
      mine.pause_hours = Number(recordOf(body).pause_hours) || mine.pause_hours
      return ok(mine)
    }),

    ...emergencyAddressRoutes(world),

    'PUT /lines/:id/forwarded-from': ofLineAsAdmin(world, (line, { body }) => {
      const number = textOf(recordOf(body).number)
      if (number && !/^\+1\d{10}$/.test(number)) return refuse(422, 'INVALID_FORWARDED_FROM')
      // An empty number removes the setting. A new one starts with no check, since an earlier
      // result was about the number before it.
      setFields(line, { forwarded_from: number ? { number, check: null } : null })
      return ok({ forwarded_from: line.fields?.forwarded_from })
    }),
    'POST /lines/:id/forwarding-check': ofLine(world, (line) => {
      const forwarded = recordOf(line.fields?.forwarded_from)
      if (!forwarded.number) return refuse(409, 'NOT_FORWARDED')
      const id = randomUUID()
      // Only the start is noted; no work goes on in the background, and checkStatus derives the
      // rest from this time.
      controls().checks[id] = world.now()
      setFields(line, { forwarded_from: { ...forwarded, check: { status: 'checking', at: iso(world.now()) } } })
      return ok({ id, status: 'checking' })
    }),
    'GET /lines/:id/forwarding-check/:check': ofLine(world, (line, { params }) => {
      const id = params.check ?? ''
      const forwarded = recordOf(line.fields?.forwarded_from)
      const status = checkStatus(id, textOf(forwarded.number))
      if (!status) return refuse(404, 'CHECK_NOT_FOUND')
      // Each look writes its result to the line, so the line shows the latest status and when it
      // was last asked for.
      setFields(line, { forwarded_from: { ...forwarded, check: { status, at: iso(world.now()) } } })
      return ok({ id, status })
    }),

    'GET /practice/identity': signedIn(world, () => ok({ enabled: false })),
  }
}
