import { createHash } from 'node:crypto'

import type { ServiceAnswer } from './signedInRequest.ts'

const KEPT_MS = 10 * 60 * 1000

/** What a person asked for. Two presses with equal wishes are one wish as long as the first one isn't settled. */
export interface Wish {
  operation: string
  /** What it is done to: a number, an invoice, a conversation. */
  target: string
  content: unknown
}

interface Sent<Body> {
  id: string
  body: Body
}

export interface UnsettledDeps {
  now: () => number
  newId: () => string
}

/**
 * For work that must not be done twice. After a lost answer the same wish goes out again with the same id and the very
 * same body, so that the service knows it; a body that is sealed anew would be another one.
 */
export function createUnsettled({ now, newId }: UnsettledDeps) {
  const kept = new Map<string, { at: number; sent: Promise<Sent<unknown>> }>()

  async function send<Body, Answer extends Pick<ServiceAnswer, 'outcome'>>(
    wish: Wish,
    build: (id: string) => Body | Promise<Body>,
    request: (sent: Sent<Body>) => Promise<Answer>,
  ): Promise<Answer> {
    for (const [key, { at }] of kept) if (now() - at > KEPT_MS) kept.delete(key)
    const key = createHash('sha256')
      .update(JSON.stringify([wish.operation, wish.target, wish.content]))
      .digest('hex')
    const entry = kept.get(key) ?? { at: now(), sent: make(build) }
    kept.set(key, entry)
    const settled = () => {
      if (kept.get(key) === entry) kept.delete(key)
    }

    // Only this wish's own bodies are kept under its key.
    const sent = await (entry.sent as Promise<Sent<Body>>).catch((error: unknown) => {
      settled()
      throw error
    })
    const answer = await request(sent)
    if (answer.outcome !== 'unknown') settled()
    return answer
  }

  async function make<Body>(build: (id: string) => Body | Promise<Body>): Promise<Sent<Body>> {
    const id = newId()
    return { id, body: await build(id) }
  }

  return { send, clear: () => kept.clear() }
}
