import { createHash } from 'node:crypto'

import { REPEAT_MS } from '#shared/values/repeats.ts'

import { isDecision, UNKNOWN_ANSWER, type ServiceAnswer } from './signedInRequest.ts'

/** What a person asked for. An equal request counts as a repeat of it until its outcome is known. */
export interface Intent {
  operation: string
  /** What it is done to: a number, an invoice, a conversation. */
  target: string
  content: unknown
  /** What the person added. A request without it still counts as a repeat: they may not be asked for it again. */
  added?: unknown
  /** For what reaches people: after a restart, sending the same again still counts as a repeat. */
  outlivesRestart?: true
  /** The idempotency key of a first attempt, from a caller that makes its own. */
  id?: string
}

export interface Sent<Body> {
  /** The idempotency key. */
  id: string
  body: Body
  /** Local time of the first attempt. */
  at: number
}

/** Finds what an earlier attempt did. Null when it did nothing; rejects when that can't be told. */
export type ReadBack<Body> = (sent: Sent<Body>) => Promise<ServiceAnswer | null>

/** An attempt whose outcome wasn't known when Kivo last ran. */
export interface KeptAttempt {
  id: string
  at: number
  lastSentAt: number
}

/** Where attempts outlive a restart. Its failures must not hold up a request. */
export interface KeptAttempts {
  find: (key: string) => Promise<KeptAttempt | null>
  keep: (key: string, attempt: KeptAttempt) => Promise<unknown>
  forget: (key: string) => Promise<unknown>
}

interface Entry {
  keys: readonly string[]
  kept: KeptAttempts | undefined
  sent: Promise<Sent<unknown>>
  lastSentAt: number
  mayHaveArrived: boolean
  running: Promise<ServiceAnswer> | null
}

export interface UnsettledDeps {
  now: () => number
  newId: () => string
  kept?: KeptAttempts
}

const keyOf = (...parts: unknown[]) => createHash('sha256').update(JSON.stringify(parts)).digest('hex')

/** The first one finds an earlier attempt. A later request may mean this one by any of them. */
function keysOf({ operation, target, content, added }: Intent): [string, ...string[]] {
  const key = keyOf(operation, target, content)
  return added === undefined ? [key] : [keyOf(operation, target, content, added), key]
}

/**
 * For requests that must not take effect twice. After one "unknown" only the service's decision settles a request: until
 * then every repeat has the same id and body, and stays "unknown" even if it can't be sent at all.
 */
export function createUnsettled({ now, newId, kept }: UnsettledDeps) {
  const entries = new Map<string, Entry>()

  /** Pass `readBack` unless the service is known to honour the id: nothing is then repeated before it found nothing. */
  function send<Body>(
    intent: Intent,
    build: (id: string) => Body | Promise<Body>,
    request: (sent: Sent<Body>) => Promise<ServiceAnswer>,
    readBack?: ReadBack<Body>,
  ): Promise<ServiceAnswer> {
    for (const [key, { lastSentAt, running }] of entries)
      if (!running && now() - lastSentAt > REPEAT_MS) entries.delete(key)
    const keys = keysOf(intent)
    const entry = entries.get(keys[0]) ?? begin(keys, intent, build)
    for (const key of entry.keys) if (!entries.has(key)) entries.set(key, entry)

    // A double click joins the attempt that is under way.
    const isKept = () => entries.get(keys[0]) === entry
    entry.running ??= attempt(entry, isKept, request, readBack).finally(() => {
      entry.running = null
      if (entry.mayHaveArrived) return
      for (const key of entry.keys) if (entries.get(key) === entry) entries.delete(key)
    })
    return entry.running
  }

  async function attempt<Body>(
    entry: Entry,
    isKept: () => boolean,
    request: (sent: Sent<Body>) => Promise<ServiceAnswer>,
    readBack?: ReadBack<Body>,
  ): Promise<ServiceAnswer> {
    // The key covers the operation, so the body has this caller's type.
    const sent = await (entry.sent as Promise<Sent<Body>>)
    const isRepeat = entry.mayHaveArrived
    let answer = isRepeat ? await readBack?.(sent).catch(() => UNKNOWN_ANSWER) : null
    if (!answer) {
      const own = { id: sent.id, at: sent.at, lastSentAt: now() }
      await Promise.all(entry.keys.map(async (key) => entry.kept?.keep(key, own)))
      // The session ended meanwhile, and the next one's practice must not get this.
      if (!isKept()) return UNKNOWN_ANSWER
      entry.mayHaveArrived = true
      entry.lastSentAt = now()
      answer = await request(sent)
      if (answer.outcome === 'unknown') answer = (await readBack?.(sent).catch(() => null)) ?? answer
    }
    if (isRepeat && answer.outcome !== 'unknown' && !isDecision(answer)) return UNKNOWN_ANSWER
    entry.mayHaveArrived = answer.outcome === 'unknown'
    if (!entry.mayHaveArrived) await Promise.all(entry.keys.map(async (key) => entry.kept?.forget(key)))
    return answer
  }

  function begin(keys: readonly [string, ...string[]], intent: Intent, build: (id: string) => unknown): Entry {
    const keeper = intent.outlivesRestart ? kept : undefined
    async function make(): Promise<Sent<unknown>> {
      const found = keeper ? await keeper.find(keys[0]) : null
      const earlier = found && now() - found.lastSentAt <= REPEAT_MS ? found : null
      const { id, at } = earlier ?? { id: intent.id ?? newId(), at: now() }
      const body = await build(id)
      entry.mayHaveArrived = earlier !== null
      return { id, at, body }
    }
    const entry: Entry = { keys, kept: keeper, sent: make(), lastSentAt: now(), mayHaveArrived: false, running: null }
    return entry
  }

  return { send, clear: () => entries.clear() }
}
