// The service's record of calls. A call's row is its "call_log" item on the line's feed, which changes in place.
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'

import { samePhone } from '#shared/clients/phone.ts'
import { recordOf } from '#shared/values/read.ts'
import { addEnvelope, envelopes, sealedToLine, tellOf, type Envelope } from '#standin/envelopes.ts'
import { linesWithFeed } from '#standin/lines.ts'
import { timestamp, type World } from '#standin/world.ts'

export interface LoggedCall {
  /** Logging an id again updates that call. */
  id?: string
  direction?: 'inbound' | 'outbound'
  /** The other party. Empty for a withheld number. */
  phone: string
  outcome: string
  duration_s?: number
  /** ISO time of the call's start. */
  at?: string
  /** The name of whoever answered or placed the call. */
  answeredBy?: string
  /** Further fields under the service's names, such as `crisis` or `ai_transfer`. */
  details?: Record<string, unknown>
  /** What AI screening heard. */
  heard?: { category_id: string; label: string; whisper?: string }
}

/** Both are synthesised speech. */
const SOUNDS = {
  voicemail: { file: new URL('./voicemail.mp3', import.meta.url), duration_s: 12 },
  recording: { file: new URL('./recording.mp3', import.meta.url), duration_s: 14 },
}

/** The other party of each call, by call id. The carrier tells the service, which needs it to notice a call back. */
const parties = (world: World) => world.feature<Record<string, string>>('callParties', () => ({}))

export const callLogsOf = (world: World, lineId: string): Envelope[] =>
  envelopes(world).filter((item) => item.line_id === lineId && item.type === 'call_log')

function noteCallBack(world: World, lineId: string, { phone, answeredBy }: LoggedCall, at: string): void {
  for (const { envelope_id, meta, created_at } of callLogsOf(world, lineId)) {
    const waits = meta.direction === 'inbound' && meta.outcome !== 'answered' && !meta.called_back && created_at < at
    if (waits && samePhone(parties(world)[envelope_id], phone)) meta.called_back = { at, by: { name: answeredBy } }
  }
}

/** Returns the call's id. */
export function logCall(world: World, lineId: string, call: LoggedCall): string {
  const { id = `call_${randomUUID()}`, direction = 'inbound', phone, outcome, duration_s = 0, answeredBy, heard } = call
  const at = call.at ?? timestamp(world)
  const answered = answeredBy && direction === 'inbound' && { answered_by: { name: answeredBy } }
  const meta = { direction, outcome, duration_s, ...answered, ...call.details }
  parties(world)[id] = phone
  if (direction === 'outbound') noteCallBack(world, lineId, call, at)

  const known = envelopes(world).find((item) => item.envelope_id === id)
  if (known) {
    Object.assign(known.meta, meta)
    tellOf(world, known)
    return id
  }
  const own = linesWithFeed(world).find((line) => line.id === lineId)?.number
  const numbers =
    direction === 'inbound' ? { from_number: phone, to_number: own } : { from_number: own, to_number: phone }
  const { ciphertext_b64, key_version } = sealedToLine(world, lineId, numbers)
  addEnvelope(world, lineId, {
    envelope_id: id,
    type: 'call_log',
    created_at: at,
    meta,
    key_version,
    contact_sealed_b64: ciphertext_b64,
    ...(heard && {
      screening_sealed_b64: sealedToLine(world, lineId, { type: 'call_screening', ...heard }).ciphertext_b64,
    }),
  })
  return id
}

export function addAudio(world: World, lineId: string, callId: string, type: keyof typeof SOUNDS): void {
  const { file, duration_s } = SOUNDS[type]
  const log = envelopes(world).find((item) => item.envelope_id === callId)
  const from_number = recordOf(log?.meta).direction === 'inbound' ? parties(world)[callId] : undefined
  addEnvelope(world, lineId, {
    type,
    call_id: callId,
    created_at: log?.created_at ?? timestamp(world),
    duration_s,
    ...sealedToLine(world, lineId, { audio_b64: readFileSync(file).toString('base64'), from_number }),
  })
}

export function leaveVoicemail(world: World, lineId: string, call: Omit<LoggedCall, 'outcome' | 'direction'>): string {
  const id = logCall(world, lineId, { duration_s: SOUNDS.voicemail.duration_s, ...call, outcome: 'voicemail' })
  addAudio(world, lineId, id, 'voicemail')
  return id
}

/** The AI receptionist took the caller's details. */
export function requestCallback(world: World, lineId: string, callId: string, details: Record<string, string>): void {
  addEnvelope(world, lineId, {
    type: 'callback_request',
    created_at: envelopes(world).find((item) => item.envelope_id === callId)?.created_at ?? timestamp(world),
    ...sealedToLine(world, lineId, { type: 'callback_request', call_id: callId, ...details }),
  })
}
