import { booleanOrNull, listOf, numberOrNull, recordOf, textOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

/** One item of a line's feed. Client data is sealed to the line's key; ids, times and statuses are not. */
export interface LineEnvelope {
  envelope_id: string
  line_id: string
  type: string
  ciphertext_b64: string | null
  key_version: number | null
  /** In ms since 1970; the time of reading if the service gives none. */
  created_at: number
  /** Whether the service gave that time. */
  dated: boolean
  meta: Record<string, unknown>
  contact_sealed_b64: string | null
  screening_sealed_b64: string | null
  /** Null where the item says nothing of it. */
  screening_caller_left: boolean | null
  call_id: string | null
  duration_s: number | null
  audio_b64: string | null
  recording_url: string | null
  nonce_b64: string | null
  from_hash: string | null
  /** Added by the service after the fact: stored, and never announced. */
  backfilled: boolean
}

export function envelopeFromApi(value: unknown, lineId: string, now: number): LineEnvelope | null {
  const row = recordOf(value)
  const id = textOrNull(row.envelope_id)
  if (!id) return null
  const meta = recordOf(row.meta)
  const createdAt = timeOrNull(row.created_at)
  return {
    envelope_id: id,
    line_id: textOrNull(row.line_id) ?? lineId,
    type: textOf(row.type),
    ciphertext_b64: textOrNull(row.ciphertext_b64),
    key_version: numberOrNull(row.key_version),
    created_at: createdAt ?? now,
    dated: createdAt !== null,
    meta,
    contact_sealed_b64: textOrNull(row.contact_sealed_b64),
    screening_sealed_b64: textOrNull(row.screening_sealed_b64),
    screening_caller_left: booleanOrNull(row.screening_caller_left),
    call_id: textOrNull(row.call_id),
    duration_s: numberOrNull(row.duration_s),
    audio_b64: textOrNull(row.audio_b64),
    recording_url: textOrNull(row.recording_url),
    nonce_b64: textOrNull(row.nonce_b64),
    from_hash: textOrNull(row.from_hash),
    backfilled: row.backfilled === true || meta.backfilled === true,
  }
}

export interface EnvelopePage {
  items: LineEnvelope[]
  /** Leads to the next older page; null at the end of the feed. */
  next: string | null
}

export function pageFromApi(value: unknown, lineId: string, now: number): EnvelopePage {
  const body = recordOf(value)
  return {
    items: listOf(body.items).flatMap((item) => envelopeFromApi(item, lineId, now) ?? []),
    next: body.has_more === true ? textOrNull(body.next_cursor) : null,
  }
}
