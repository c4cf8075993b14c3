/*
 * Opens a callback request from a line's feed, tidies its fields and stores it under the
 * envelope's id. Known items end early; for the others, the payload is checked first and the
 * private details are encrypted next, the one step that is awaited. Only a row that was really
 * written is logged and, if the context asks for it, announced.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { FeedProcessor } from '#main/lines/feed/feedProcessors.ts'
import type { LineEnvelope } from '#main/lines/feed/feedRecords.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'

import type { CallbacksStore } from './callbacksStore.ts'
import type { CallNotices } from './callNotices.ts'

interface CallbackPayload {
  department: string | null
  callerPhone: string | null
  callerEmail: string | null
  reason: string | null
  bestTime: string | null
  callId: string | null
  ts: number | null
}

/** What a caller asked of the AI receptionist. Null for anything that names neither the caller nor the call. */
function parseCallbackPayload(raw: unknown, callOfItem: string | null): CallbackPayload | null {
  const given = recordOf(raw)
  // Text longer than the limit is cut to exactly that many characters, the ellipsis included: 70
  // characters with a limit of 60 become 59 plus "…". Anything blank or not a string becomes null.
  const tidy = (value: unknown, limit: number) => {
    const text = typeof value === 'string' ? value.replaceAll(/\s+/g, ' ').trim() : ''
    return (text.length > limit ? `${text.slice(0, limit - 1)}…` : text) || null
  }
  // "503-555-0188 (work), ext. 12" can't be called as it is, and "Call back" would ring the phone that the caller had used.
  const asked = /^(?<phone>.*?\d{4})[\s,;]*(?<note>[\p{L}#(].*)$/u.exec(tidy(given.caller_phone, 60) ?? '')?.groups
  // For the number above, phone is "503-555-0188" and the note "(work), ext. 12" goes to the
  // department. When no note follows the digits, asked is undefined and the text is used as given.
  const payload = {
    department: tidy(dots(asked?.note, textOf(given.department)), 60),
    callerPhone: tidy(asked?.phone ?? given.caller_phone, 32),
    callerEmail: tidy(given.caller_email, 254),
    reason: tidy(given.reason, 500),
    bestTime: tidy(given.best_time, 60),
    callId: tidy(given.call_id, 256) ?? callOfItem,
    ts: numberOrNull(given.ts),
  }
  const { callerPhone, callerEmail, callId } = payload
  return given.type === 'callback_request' && (callerPhone || callerEmail || callId) ? payload : null
}

export interface CallbackRequestsDeps {
  store: CallbacksStore
  open: OpenSealed['openSealedForLine']
  encryptDetails: (practiceId: string, json: string) => Promise<Buffer>
  requested: CallNotices['callbackAsked']
  info: LogEvent
  warn: LogEvent
}

export function createCallbackProcessor({ store, info, warn, ...deps }: CallbackRequestsDeps): FeedProcessor {
  function payloadOf({ line_id, ciphertext_b64, key_version, call_id, meta }: LineEnvelope): CallbackPayload | string {
    try {
      const opened = deps.open(line_id, { ciphertext_b64: ciphertext_b64 ?? '' }, key_version)
      return parseCallbackPayload(opened, call_id ?? textOrNull(meta.call_id)) ?? 'invalid'
    } catch {
      return 'unreadable'
    }
  }

  return async (item, context) => {
    const { envelope_id: id, line_id: lineId } = item
    // A row whose details were emptied doesn't count here, so its item is opened again and add
    // refills the details.
    if (store.has(id)) return 'known'
    if (!item.ciphertext_b64) return null
    const payload = payloadOf(item)
    if (typeof payload === 'string') {
      warn('line_sync_callback_request_skipped', { envelope_id: id, line_id: lineId, result: payload })
      return payload === 'unreadable' ? payload : null
    }
    const details = JSON.stringify({ caller_email: payload.callerEmail, reason: payload.reason })
    // A dated item supplies createdAt itself; otherwise the payload's ts comes first and
    // created_at is the last resort.
    const row = {
      id,
      lineId,
      callId: payload.callId,
      callerPhone: payload.callerPhone,
      bestTime: payload.bestTime,
      department: payload.department,
      detailsEnc: await deps.encryptDetails(context.practiceId, details),
      createdAt: item.dated ? item.created_at : (payload.ts ?? item.created_at),
    }
    // The context may have lapsed while the details were being encrypted; nothing may be stored or
    // announced then.
    if (!context.isCurrent()) return null
    if (!store.add(row)) return 'known'
    info('line_sync_callback_request_stored', { envelope_id: id, line_id: lineId, call_id: row.callId })
    if (context.announce) deps.requested(row, context.isCurrent)
    return 'new'
  }
}
