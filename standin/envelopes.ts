import { createHash, randomUUID } from 'node:crypto'

import sodium from 'sodium-native'

import { recordOf, textOf } from '#shared/values/read.ts'

import { currentVersion, keyOf, type Scope } from './keyRecords.ts'
import { linesWithFeed, ofLine, ofLineWithFeed } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { timestamp, type World } from './world.ts'

const PAGE_SIZE = 50

/** One item of a line's feed. Client data is sealed; ids, times and statuses are not. */
export interface Envelope {
  envelope_id: string
  line_id: string
  type: string
  created_at: string
  meta: Record<string, unknown>
  ciphertext_b64?: string
  key_version?: number | null
  [field: string]: unknown
}

/** Lets the service recognise a number that it otherwise holds only sealed. */
export const phoneHash = (phone: string) => `ph_${createHash('sha256').update(phone).digest('hex').slice(0, 24)}`

/** Oldest first. */
export const envelopes = (world: World) => world.feature<Envelope[]>('envelopes', () => [])

/** Seals as everyone does who writes to a line: nobody but its members can open it again. */
export const sealedToLine = (world: World, lineId: string, payload: unknown) =>
  sealedTo(world, { scope_type: 'line', scope_id: lineId }, payload)

export const sealedTo = (world: World, scope: Scope, payload: unknown) =>
  sealedTextTo(world, scope, JSON.stringify(payload))

export function sealedTextTo(world: World, scope: Scope, text: string) {
  const key = currentVersion(keyOf(world, scope))
  if (!key) throw new Error(`${scope.scope_id} has no key yet`)
  const message = Buffer.from(text)
  const sealed = Buffer.alloc(message.length + sodium.crypto_box_SEALBYTES)
  sodium.crypto_box_seal(sealed, message, Buffer.from(key.public_key_b64, 'base64'))
  return { ciphertext_b64: sealed.toString('base64'), key_version: key.key_version }
}

/** Tells the computers of a line's practice that an item is new or has changed. */
export function tellOf(world: World, { envelope_id, line_id, type }: Envelope, details: Record<string, unknown> = {}) {
  const practiceId = linesWithFeed(world).find((one) => one.id === line_id)?.practiceId
  if (practiceId)
    world.signal({ type: 'envelope:new', content_type: type, envelope_id, line_id, ...details }, { practiceId })
}

/** Puts an item on a line's feed, once for each id. The frame that tells of it may carry more than its ids. */
export function addEnvelope(
  world: World,
  lineId: string,
  envelope: Partial<Envelope> & { type: string },
  frame?: Record<string, unknown>,
): Envelope {
  const known = envelopes(world).find((one) => one.envelope_id === envelope.envelope_id)
  if (known) return known
  const added: Envelope = {
    envelope_id: randomUUID(),
    created_at: timestamp(world),
    meta: {},
    ...envelope,
    line_id: lineId,
  }
  envelopes(world).push(added)
  tellOf(world, added, frame)
  return added
}

export function envelopeRoutes(world: World): Routes {
  return {
    'GET /lines/:id/envelopes': ofLineWithFeed(world, (line, { query }) => {
      const newestFirst = envelopes(world)
        .filter((one) => one.line_id === line.id)
        .reverse()
      const cursor = query.get('cursor')
      const after = cursor ? newestFirst.findIndex((one) => one.envelope_id === cursor) : -1
      if (cursor && after < 0) return ok({ items: [], has_more: false, next_cursor: null })
      const end = after + 1 + Math.min(PAGE_SIZE, Number(query.get('limit')) || PAGE_SIZE)
      const items = newestFirst.slice(after + 1, end)
      const has_more = newestFirst.length > end
      return ok({ items, has_more, next_cursor: has_more ? items.at(-1)?.envelope_id : null })
    }),
    'POST /lines/:id/envelopes': ofLine(world, (line, { body }) => {
      const { type, ciphertext_b64 } = recordOf(body)
      if (!textOf(type) || !textOf(ciphertext_b64)) return refuse(422, 'INVALID_BODY')
      const key = currentVersion(keyOf(world, { scope_type: 'line', scope_id: line.id }))
      const { envelope_id } = addEnvelope(world, line.id, {
        type: textOf(type),
        ciphertext_b64: textOf(ciphertext_b64),
        key_version: key?.key_version ?? null,
      })
      return ok({ envelope_id })
    }),
  }
}
