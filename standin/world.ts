import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'

import { DAY_MS } from '#shared/time/day.ts'

import { refuse, type Answer, type Handler, type Request } from './router.ts'
import { requiredTerms, termsHoldBack } from './terms.ts'

export interface Person {
  /** The subject of tokens, "kivo:…". */
  sub: string
  email: string
  password: string
  firstName: string
  lastName: string
  /** The password alone isn't enough to sign in; a second factor is asked for. */
  secondFactor?: boolean
}

export interface Practice {
  id: string
  name: string
  displayName: string
  slug: string
  products: string[]
  baaStatus: 'active' | 'inactive'
}

export interface Membership {
  sub: string
  practiceId: string
  role: 'owner' | 'admin' | 'clinician' | 'scheduler' | 'member'
}

export interface Session {
  token: string
  sub: string
  /** Null while the person has no practice yet, or hasn't chosen one. */
  practiceId: string | null
  expiresAt: number
  /** The device that last called with it. */
  deviceId?: string
  /** Why its next call is answered 401, with the code and the details of the answer. */
  ended?: { code: string; details?: Record<string, unknown> }
}

export interface Device {
  deviceId: string
  sub: string
  practiceId: string
  appId: string
  platform: string
  name: string | null
  os: string | null
  publicKey: string
  keyId: string
  lastSeenAt: string
  /** A removed device is refused until it comes with a new id. */
  removed: boolean
}

/** What a real service keeps about people and computers. Each feature keeps its own records beside it. */
export interface Records {
  people: Person[]
  practices: Practice[]
  memberships: Membership[]
  sessions: Session[]
  devices: Device[]
  /** The records of the features, each under its own name. */
  features: Record<string, unknown>
}

/** A frame of the realtime socket and who hears it. */
export interface Audience {
  practiceId?: string
  sub?: string
  deviceId?: string
}

export interface World {
  records: Records
  now: () => number
  /** The address that this stand-in answers on. */
  origin: () => string
  /** Sends a frame to the open realtime sockets of the audience. */
  signal: (frame: Record<string, unknown>, to: Audience) => void
  /** A feature's own records, made on first use and kept with the rest. */
  feature: <T>(name: string, first: () => T) => T
}

export interface Caller {
  session: Session
  person: Person
  practiceId: string
  deviceId: string | null
}

export const fullName = ({ firstName, lastName }: Person): string => `${firstName} ${lastName}`

/** The present time as the service writes it. */
export const timestamp = ({ now }: Pick<World, 'now'>): string => new Date(now()).toISOString()

/** Requires a signed-in person with a practice, and refuses others as the real service does. */
export function signedIn(
  world: World,
  handler: (request: Request, caller: Caller) => Answer | Promise<Answer>,
): Handler {
  return (request) => {
    const caller = callerOf(world, request)
    if ('status' in caller) return caller
    const { practiceId } = caller.session
    if (!practiceId) return refuse(403, 'NO_PRACTICE_CONTEXT', {}, 'No practice context')
    return handler(request, { ...caller, practiceId })
  }
}

/** The same without a practice, for calls that a person makes before choosing one. */
export function withToken(
  world: World,
  handler: (request: Request, caller: Omit<Caller, 'practiceId'>) => Answer | Promise<Answer>,
): Handler {
  return (request) => {
    const caller = callerOf(world, request)
    return 'status' in caller ? caller : handler(request, caller)
  }
}

function callerOf(world: World, request: Request): Answer | Omit<Caller, 'practiceId'> {
  const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1]
  const session = world.records.sessions.find((one) => one.token === token)
  const person = world.records.people.find((one) => one.sub === session?.sub)
  if (!session || !person || session.expiresAt <= world.now()) return refuse(401, 'AUTH_EXPIRED')
  if (session.ended) return refuse(401, session.ended.code, session.ended.details)
  const required = requiredTerms(world, person.sub)
  if (required.length > 0 && termsHoldBack(request)) return refuse(428, 'LEGAL_ACCEPTANCE_REQUIRED', { required })
  const named = request.headers['x-kivo-device-id']
  const deviceId = typeof named === 'string' ? named : null
  const device = world.records.devices.find((one) => one.deviceId === deviceId && one.sub === person.sub)
  if (device) {
    device.lastSeenAt = timestamp(world)
    session.deviceId = device.deviceId
  }
  return { session, person, deviceId }
}

/** Two practices with three people, of whom one works in both, and a new practice that has no line yet. */
export function demoRecords(): Records {
  const person = (name: string, lastName: string, more: Partial<Person> = {}): Person => ({
    sub: `kivo:${name.toLowerCase()}`,
    email: `${name.toLowerCase()}@example.com`,
    password: 'correct horse battery',
    firstName: name,
    lastName,
    ...more,
  })
  const practice = (id: string, name: string): Practice => ({
    id,
    name,
    displayName: name,
    slug: id,
    products: ['kivo_inbox', 'kivo_forms', 'kivo_line'],
    baaStatus: 'active',
  })
  return {
    people: [
      person('Dana', 'Reyes'),
      person('Sam', 'Okafor'),
      person('Robin', 'Lund', { secondFactor: true }),
      person('Nora', 'Quist'),
    ],
    practices: [
      practice('willow', 'Willow Counseling'),
      practice('harbor', 'Harbor Family Therapy'),
      practice('juniper', 'Juniper Therapy'),
    ],
    memberships: [
      { sub: 'kivo:dana', practiceId: 'willow', role: 'owner' },
      { sub: 'kivo:dana', practiceId: 'harbor', role: 'member' },
      { sub: 'kivo:sam', practiceId: 'willow', role: 'member' },
      { sub: 'kivo:robin', practiceId: 'harbor', role: 'owner' },
      { sub: 'kivo:nora', practiceId: 'juniper', role: 'owner' },
    ],
    sessions: [],
    devices: [],
    features: {},
  }
}

export function readRecords(file: string): Records | null {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Records
  } catch {
    return null
  }
}

export const membershipOf = (world: World, practiceId: string | null, sub: unknown) =>
  world.records.memberships.find((one) => one.practiceId === practiceId && one.sub === sub)

/** Signs a person in, as the portal, a switch or a renewal does. */
export function openSession(
  world: World,
  sub: string,
  practiceId: string | null,
  { amr = ['pwd'], lifetimeMs = 7 * DAY_MS, authTime = world.now() } = {},
): Session {
  const person = world.records.people.find((one) => one.sub === sub)
  const practice = world.records.practices.find((one) => one.id === practiceId)
  const member = membershipOf(world, practiceId, sub)
  const seconds = (ms: number) => Math.floor(ms / 1000)
  const expiresAt = world.now() + lifetimeMs
  const claims = {
    sub,
    email: person?.email,
    ...(practiceId ? { practice_id: practiceId, role: member?.role } : {}),
    products: practice?.products ?? [],
    aud: ['kivo-platform'],
    amr,
    iat: seconds(world.now()),
    auth_time: seconds(authTime),
    exp: seconds(expiresAt),
  }
  const part = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const session: Session = {
    token: `${part({ alg: 'none' })}.${part(claims)}.${randomUUID()}`,
    sub,
    practiceId,
    expiresAt,
  }
  world.records.sessions.push(session)
  return session
}

/** Ends sessions; their next request gets a 401 with this code. */
export function endSessions(world: World, which: (session: Session) => boolean, code: string, details = {}): void {
  for (const session of world.records.sessions.filter(which)) session.ended = { code, details }
}
