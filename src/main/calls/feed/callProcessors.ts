/*
 * Stores the call-related items of a line's feed: log entries, voicemails, recordings and
 * transcripts. A processor takes one envelope, works out its call id and numbers, opening sealed
 * parts where needed, and writes through the calls store. Items about the same call share one row,
 * so the store's upserts decide which values survive. The result is 'new' or 'known', 'unreadable'
 * when something can't be opened or sealed, or null.
 */
import type { ContactEvents } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { FeedProcessor } from '#main/lines/feed/feedProcessors.ts'
import type { LineEnvelope } from '#main/lines/feed/feedRecords.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { followUpOf } from '#shared/messages/waiting.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { callerColumns, callLogColumns, outcomeIn } from './callColumns.ts'
import type { CallNotices } from './callNotices.ts'
import type { CallsStore } from './callsStore.ts'
import { readCall } from './storedCall.ts'

export interface CallProcessorsDeps {
  store: CallsStore
  open: OpenSealed['openSealedForLine']
  /** Seals to the line's current key; null while this computer holds none. */
  sealToLine: (lineId: string, payload: unknown) => string | null
  contactEvents: () => ContactEvents | null
  announcing: CallNotices['announcing']
  voicemailArrived: CallNotices['voicemailArrived']
  warn: LogEvent
}

interface Numbers {
  from_number: string
  to_number: string
}

const numbersIn = (value: unknown): Numbers => {
  const { from_number, to_number } = recordOf(value)
  return { from_number: textOf(from_number), to_number: textOf(to_number) }
}

/** For each number, the first known value. */
const eitherOf = (first: Numbers, second: Numbers): Numbers => ({
  from_number: first.from_number || second.from_number,
  to_number: first.to_number || second.to_number,
})

/** Turns the call items of a line's feed into the local call history. */
export function createCallProcessors({ store, open, contactEvents, warn, ...deps }: CallProcessorsDeps) {
  // Gives null both when nothing was sealed and when opening throws. A caller that must tell these
  // apart checks the sealed field as well, as callLog does before it returns 'unreadable'.
  function openOrNull(item: LineEnvelope, sealed: string | null): unknown {
    if (!sealed) return null
    try {
      return open(item.line_id, { ciphertext_b64: sealed }, item.key_version)
    } catch {
      return null
    }
  }

  const contactNumbers = (item: LineEnvelope) => numbersIn(openOrNull(item, item.contact_sealed_b64))

  // Needs a fresh row each time, since readCall writes its parsed values into the row it is given.
  // The callback is passed as null, so a callback request has no say in the answer.
  function hasTalked(id: string): boolean {
    const call = store.get(id)
    return call !== null && followUpOf({ ...readCall(call, null), callback: null }) === 'talk'
  }

  const callLog: FeedProcessor = async (item, context) => {
    const { envelope_id: id, line_id, meta, created_at } = item
    const direction = textOrNull(meta.direction) ?? 'inbound'
    const outcome = outcomeIn(meta)
    const contact = openOrNull(item, item.contact_sealed_b64)
    const numbers = eitherOf(numbersIn(contact), numbersIn(meta))
    const columns = {
      ...callerColumns(item.contact_sealed_b64, contact),
      ...callLogColumns(
        { ...meta, screening_caller_left: item.screening_caller_left ?? meta.screening_caller_left },
        openOrNull(item, item.screening_sealed_b64),
      ),
    }

    // Has to be read before the write below; afterwards it would equal talked and the change would
    // go unnoticed.
    const hadTalked = hasTalked(id)
    const before = deps.announcing(id, context, () =>
      store.storeItem(() => {
        // The outcome before the upsert, null when the call had no row yet. It is read in the same
        // transaction as the write and decides below between 'new' and 'known'.
        const stored = store.outcomeOf(id)
        const call = { line_id, direction, ...numbers, duration_s: numberOrNull(meta.duration_s), outcome, created_at }
        // The flag tells the upsert whether a direction was given. Without it, the 'inbound'
        // fallback would overwrite an 'outbound' that is already stored.
        store.saveLog({ id, ...call }, 'direction' in meta)
        store.setColumns(id, columns)
        return stored
      }),
    )
    const talked = hasTalked(id)
    // Compares what the store holds, not what the item says, so a repeated item that changes
    // nothing sends no event. With a talk, the event is dated at its end: 90 seconds put it 90,000
    // ms after created_at.
    if (store.outcomeOf(id) !== before || talked !== hadTalked)
      contactEvents()?.call({
        direction,
        outcome,
        talked,
        from: numbers.from_number,
        to: numbers.to_number,
        // Whoever is added to Contacts during a talk was contacted after it.
        at: talked ? created_at + (numberOrNull(meta.duration_s) ?? 0) * 1000 : created_at,
        lineId: line_id,
      })
    // The row is there already; its numbers follow once their key has arrived.
    if (item.contact_sealed_b64 && contact === null) return 'unreadable'
    return before === null ? 'new' : 'known'
  }

  /**
   * The audio in its stored form: sealed to the line, or its location. Null when there is none, and "unreadable" while
   * this computer lacks the line's key, which it also needs to seal audio that arrives in the clear.
   */
  function audioOf(item: LineEnvelope, failed: string): { audio: string; numbers: Numbers } | 'unreadable' | null {
    const numbers = contactNumbers(item)
    if (item.ciphertext_b64)
      try {
        // Opened only for the numbers inside and to prove that the key fits; what gets stored is
        // the ciphertext as it came.
        const payload = open(item.line_id, { ciphertext_b64: item.ciphertext_b64 }, item.key_version)
        return { audio: item.ciphertext_b64, numbers: eitherOf(numbers, numbersIn(payload)) }
      } catch (error) {
        warn(failed, { envelope_id: item.envelope_id, error: String(error) })
        return 'unreadable'
      }
    if (!item.audio_b64) return item.recording_url ? { audio: item.recording_url, numbers } : null
    const audio = deps.sealToLine(item.line_id, { ...numbers, audio_b64: item.audio_b64 })
    return audio ? { audio, numbers } : 'unreadable'
  }

  // Without any call id the envelope's own id serves, so the item gets a call row to itself. A
  // duration of 0 is kept.
  const callOf = (item: LineEnvelope) => ({
    callId: item.call_id ?? textOrNull(item.meta.call_id) ?? item.envelope_id,
    durationS: item.duration_s ?? numberOrNull(item.meta.duration_s),
  })

  const voicemail: FeedProcessor = async (item, context) => {
    const { envelope_id: id, line_id, created_at } = item
    const { callId, durationS } = callOf(item)
    // Checked before any audio is opened or sealed. A deleted recording must not come back when
    // its item is delivered again.
    if (store.hasVoicemail(id) || store.recordingIsDeleted(callId)) return 'known'
    const sound = audioOf(item, 'line_sync_voicemail_decrypt_failed')
    if (sound === null || sound === 'unreadable') return sound
    const call = { line_id, direction: 'inbound', ...sound.numbers, duration_s: durationS, created_at }
    store.storeItem(() => {
      store.saveVoicemailCall({ id: callId, outcome: 'voicemail', ...call })
      store.addVoicemail({ id, call_id: callId, audio: sound.audio, duration_s: durationS })
    })
    const from = sound.numbers.from_number
    if (from) contactEvents()?.voicemail(from, created_at, line_id)
    if (context.announce) deps.voicemailArrived(item, { callId, from, durationS }, context.isCurrent)
    return 'new'
  }

  const recording: FeedProcessor = async (item) => {
    const { envelope_id: id, line_id, created_at } = item
    const { callId, durationS } = callOf(item)
    if (store.recordingIsDeleted(callId)) return 'known'
    const known = store.hasVoicemail(id)
    // An item stored before still goes through saveCall, since its numbers may have become
    // readable in the meantime. Its audio isn't opened again, and addVoicemail is skipped.
    const sound = known
      ? { audio: '', numbers: contactNumbers(item) }
      : audioOf(item, 'line_sync_recording_decrypt_failed')
    if (sound === null || sound === 'unreadable') return sound
    const call = { line_id, direction: 'inbound', ...sound.numbers, duration_s: durationS, created_at }
    store.storeItem(() => {
      // 'answered' only fills a new row; saveCall leaves the outcome of an existing one alone.
      store.saveCall({ id: callId, outcome: 'answered', ...call })
      if (!known) store.addVoicemail({ id, call_id: callId, audio: sound.audio, duration_s: durationS })
    })
    return known ? 'known' : 'new'
  }

  const voicemailTranscript: FeedProcessor = async ({ ciphertext_b64, nonce_b64, meta }) => {
    const callId = textOrNull(meta.call_id)
    // Goes by call id and only updates a voicemail that is stored already. The text stays sealed.
    if (ciphertext_b64 && callId) store.setVoicemailTranscript(callId, ciphertext_b64, nonce_b64)
    return null
  }

  const aiCallTranscript: FeedProcessor = async (item) => {
    const { envelope_id: id, line_id, meta, created_at, ciphertext_b64 } = item
    if (!ciphertext_b64) return null
    const callId = textOrNull(meta.call_id) ?? id
    const numbers = eitherOf(contactNumbers(item), numbersIn(meta))
    return store.storeItem(() => {
      const call = { line_id, direction: 'inbound', ...numbers, duration_s: numberOrNull(meta.duration_s), created_at }
      // 'ai_handled' goes into a new row or replaces an 'answered' without answered_by_name. Any
      // other stored outcome stays, so a crisis isn't hidden.
      store.saveAiCall({ id: callId, outcome: 'ai_handled', ...call })
      return store.addTranscript(id, callId, ciphertext_b64, item.nonce_b64 ?? '') ? 'new' : 'known'
    })
  }

  return {
    call_log: callLog,
    voicemail,
    recording,
    voicemail_transcript: voicemailTranscript,
    ai_call_transcript: aiCallTranscript,
  }
}
