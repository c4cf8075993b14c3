/*
 * Turns a page of sealed envelopes from a line's feed into stored texts and tells the rest of the
 * program what changed. A page first updates the texts that are stored already, then opens the new
 * ones, encrypts them again with this computer's key and stores them together; only those that
 * were really stored are told of. Each text fails on its own, and the returned map names the ids
 * that must be read again. The set of damaged ids is the state shared between pages: asking for a
 * repair fills it, and replacing the text empties it again.
 */
import { SERVICE } from '#main/calls/waiting/repliesStore.ts'
import type { ContactEvents } from '#main/core/lateBound.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { FeedContext, StillOpen } from '#main/lines/feed/feedProcessors.ts'
import type { LineEnvelope } from '#main/lines/feed/feedRecords.ts'
import type { OpenSealed, SealedItem } from '#main/lines/feed/openSealed.ts'
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import { senderKey } from '#shared/clients/phone.ts'
import { conversationId } from '#shared/messages/messages.ts'
import { listOf, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { optOutHint } from './optOutHints.ts'
import type { FeedText, StoredText, TextFeedStore } from './textFeedStore.ts'
import type { createSentNotice, TextNotice, UnsentText } from './textNotices.ts'
import { automaticKind, initialStatus, nextStatus, untilLook } from './textRules.ts'

export interface TextFeedDeps {
  store: TextFeedStore
  openSealedForLine: OpenSealed['openSealedForLine']
  openAll: OpenSealed['openAll']
  fields: Pick<FieldEncryption, 'encryptField' | 'encryptFieldFor'>
  /** Somebody wrote to a client, or to several at once. */
  written: (phone: string, at: number) => void
  events: () => Pick<ContactEvents, 'textingConsent'> | null
  notifyStored: (event: SignalEnvelopeEvent) => void
  /** A client's new text may raise a notice. */
  announceText: (text: TextNotice) => void
  /** A text was cancelled here, and its copy on the feed proves that the service had taken it before. */
  sentAnyway: ReturnType<typeof createSentNotice>
  /** A carrier refused these texts after it had taken them, as for a landline. */
  refused: (practiceId: string, texts: UnsentText[], isCurrent: () => boolean) => Promise<void>
  /** The same for those of a group text, which come one after the other. */
  refusedInGroup: (practiceId: string, texts: UnsentText[], isCurrent: () => boolean) => void
  isPartOfGroupText: (id: string) => boolean
  fetchAgain: (lineId: string, envelopeId: string) => void
  /**
   * Which of these ids were opened on this computer before. Their texts are stored as read even if
   * the feed brings them as new.
   */
  openedHere: (ids: string[]) => Set<string>
  /** The service's time. */
  now: () => number
  warn: LogEvent
}

/** Delivery statuses of texts that didn't reach the client, or not yet. */
const NEVER_LEFT: unknown[] = ['scheduled', 'cancelled', 'failed']

type SealedText = LineEnvelope & SealedItem
const isSealed = (item: LineEnvelope): item is SealedText => Boolean(item.ciphertext_b64)

/** A decrypted text, before it is encrypted again with this computer's key. */
interface OpenedText {
  item: LineEnvelope
  body: string
  input: FeedText
}

/** Takes the texts of a line's feed: what clients wrote, and the copies of what the practice sent from anywhere. */
export function createTextFeed({ store, fields, warn, ...deps }: TextFeedDeps) {
  /** Ids of stored texts that no longer decrypt. Each is looked for once: it may have left the feed. */
  const damaged = new Set<string>()

  function repairText(lineId: string, id: string): void {
    if (damaged.has(id)) return
    // Marked before the fetch, because the mark is what makes the next page open a text that is
    // stored already.
    damaged.add(id)
    deps.fetchAgain(lineId, id)
  }

  // Returns the ids to read again, each with 'failed', 'unreadable' or, for a scheduled text, how
  // long to wait before the next look.
  async function processSmsMessages(items: LineEnvelope[], context: FeedContext): Promise<StillOpen> {
    const stillOpen: StillOpen = new Map()
    const fail = (envelope_id: string, error: unknown) => {
      stillOpen.set(envelope_id, 'failed')
      warn('line_sync_process_failed', { envelope_id, type: 'sms_message', error: String(error) })
    }
    // The state before this page. Later steps compare against it, so it isn't refreshed until the
    // end.
    const known = store.storedTexts(items.map((item) => item.envelope_id))
    const sealed: SealedText[] = []
    const opened: OpenedText[] = []
    const refused: (UnsentText & Pick<StoredText, 'id'>)[] = []
    for (const item of items) {
      const { envelope_id: id } = item
      const stored = known.get(id)
      try {
        const isRefused = stored && readAgain(item, stored, context) === 'rejected'
        // readAgain returns a status only when it changed, so a text seen as failed twice is added
        // once. Automatic texts, such as reminders, are left out.
        if (isRefused && !stored.automatic) refused.push({ ...stored, line_id: item.line_id })
        // A stored text is opened again only to repair it or to fetch its files. Opening it on
        // every status change would be wasted work, as its body stays the same.
        if (isSealed(item) && (!stored || damaged.has(id) || stored.files_pending)) sealed.push(item)
      } catch (error) {
        fail(id, error)
      }
    }
    const openSealed = deps.openAll(sealed)
    for (const item of sealed) {
      const { envelope_id: id } = item
      const stored = known.get(id)
      try {
        const text = await open(item, openSealed, context)
        // A sign-out may happen during the await. Storing comes after the loop, so returning here
        // drops all new texts opened so far, and none lands in a database that has moved on to
        // somebody else.
        if (!context.isCurrent()) return stillOpen
        // Null means that the key didn't fit. An error in encrypting or replacing goes to the
        // catch and counts as 'failed' instead.
        if (!text) stillOpen.set(id, 'unreadable')
        else if (!stored) opened.push(text)
        else if (damaged.has(id) || text.input.attachmentsCount > 0) replaceStored(text)
      } catch (error) {
        fail(id, error)
      }
    }
    const inputs = opened.map(({ input }) => input)
    const openedHere = deps.openedHere(inputs.map(({ id }) => id))
    // Must come before storing, so that a text opened before a sign-out isn't counted as unread
    // when the feed brings it again.
    for (const input of inputs) if (openedHere.has(input.id)) input.status = 'read'
    // The store returns the very objects it was given, and the set finds them by identity. Passing
    // copies here would leave every text untold.
    const added = new Set(store.storeSmsMessages(inputs, ({ id }, error) => fail(id, error)))
    for (const text of opened) if (added.has(text.input)) tellOf(text, context)
    // A carrier refused these before this computer was on again.
    if (context.announce)
      for (const { input } of opened)
        if (added.has(input) && input.status === 'rejected' && !input.automatic)
          refused.push({ ...input, line_id: input.lineId, contact_phone: input.contactPhone })
    // Not awaited, so a slow notice doesn't hold up the page; a failure is only logged.
    if (refused.length > 0) tellOfRefused(refused, context).catch(warnOf(warn, 'text_notice_failed'))
    // On a page of new texts, this is the only way that one can wait for its time.
    if (known.size === 0 && !inputs.some(({ status }) => status === 'scheduled')) return stillOpen
    const now = deps.now()
    // Reads the statuses afresh, since the steps above may have settled or added scheduled texts.
    for (const { id, status, ...text } of store.storedTexts(items.map((item) => item.envelope_id)).values())
      if (status === 'scheduled') stillOpen.set(id, untilLook(text, now))
    return stillOpen
  }

  async function tellOfRefused(
    texts: (UnsentText & Pick<StoredText, 'id'>)[],
    { practiceId, isCurrent }: FeedContext,
  ): Promise<void> {
    const inGroups = texts.filter(({ id }) => deps.isPartOfGroupText(id))
    const alone = texts.filter((text) => !inGroups.includes(text))
    if (inGroups.length > 0) deps.refusedInGroup(practiceId, inGroups, isCurrent)
    if (alone.length > 0) await deps.refused(practiceId, alone, isCurrent)
  }

  /** Repairs a damaged text, and gives one that was sent from here its pictures. */
  function replaceStored({ input }: OpenedText): void {
    store.replaceSealedFields(input)
    // Only after the new fields are stored. If that step throws, the id stays marked and the next
    // page tries again.
    damaged.delete(input.id)
    deps.notifyStored({ type: 'sms', lineId: input.lineId })
  }

  /** The body of a stored text never changes; its status does. Returns the new one. */
  function readAgain(item: LineEnvelope, text: StoredText, { practiceId, isCurrent }: FeedContext) {
    const hint = text.direction === 'inbound' ? optOutHint(item.meta.opt_out) : null
    // Hints are compared as JSON text, so reading the same one again neither writes nor notifies.
    // A feed item without a hint leaves the stored one in place.
    const optOut = hint && JSON.stringify(hint)
    const next = nextStatus(text, item.meta.delivery_status, item.created_at)
    if (optOut && optOut !== text.opt_out) store.setOptOut(text.id, optOut)
    // The id is needed only while a text can still be cancelled. If the status hasn't changed but
    // the id is missing, it is filled in alone, without a notification.
    if (next) store.setStanding(text.id, next, next.status === 'scheduled' ? telnyxIdIn(item) : null)
    else if (text.lacks_provider_id) store.setStanding(text.id, text, telnyxIdIn(item))
    if (next || (optOut && optOut !== text.opt_out)) deps.notifyStored({ type: 'sms', lineId: item.line_id })
    if (next?.status === 'sent' && text.status === 'cancelled')
      deps
        .sentAnyway(practiceId, { ...text, line_id: item.line_id }, isCurrent)
        .catch(warnOf(warn, 'text_notice_failed'))
    // Contacts hear of a text once, when it first counts as sent. From scheduled to delivered is
    // reported, with the time at which it stands; from sent to delivered isn't, because it was
    // reported as sent.
    if (next && !text.automatic && text.status !== 'sent' && (next.status === 'sent' || next.status === 'delivered'))
      deps.written(text.contact_phone, next.created_at)
    return next?.status
  }

  /** The id for cancelling a scheduled text, which the response to its request may not have given. */
  function telnyxIdIn({ line_id, ciphertext_b64, key_version }: LineEnvelope): string | null {
    // A text that can't be opened gives null, so its change of status is still stored.
    try {
      const text = ciphertext_b64 && deps.openSealedForLine(line_id, { ciphertext_b64 }, key_version)
      return textOrNull(recordOf(text).telnyx_message_id)
    } catch {
      return null
    }
  }

  // Gives null only if decryption fails. Errors in encrypting for storage are thrown, and the
  // caller keeps the two apart.
  async function open(
    item: SealedText,
    openSealed: (sealed: SealedItem) => Promise<unknown>,
    { practiceId, older = false }: FeedContext,
  ): Promise<OpenedText | null> {
    const { envelope_id, line_id, meta, created_at } = item
    let text: Record<string, unknown>
    try {
      text = recordOf(await openSealed(item))
    } catch (error) {
      const hint = 'Message cannot be displayed — encryption key may have changed'
      warn('line_sync_decrypt_failed', { envelope_id, line_id, error: String(error), hint })
      return null
    }
    const directions = ['inbound', 'outbound'] as const
    // The sealed text's own word comes first, then the envelope's. With neither, the text counts
    // as a client's.
    const direction = oneOf(directions, text.direction) ?? oneOf(directions, meta.direction) ?? 'inbound'
    const inbound = direction === 'inbound'
    const contactPhone = textOf(inbound ? text.from_number : text.to_number)
    const body = textOf(text.body)
    const media = listOf(text.media)
    // The envelope's time wins over the sealed one. A missing or unreadable time gives NaN, which
    // becomes null below, and the text is treated as sent at once.
    const sendAt = Date.parse(textOrNull(meta.send_at) ?? textOf(text.send_at))
    const scheduled = Number.isFinite(sendAt)
    const automatic = inbound ? null : automaticKind(meta.automatic)
    const hint = inbound ? optOutHint(meta.opt_out) : null
    const send_at = scheduled ? sendAt : null
    const delivery = meta.delivery_status
    // Gives the status and the time at which the text stands. That can differ from its arrival:
    // one due at 13:00 that arrives at 12:00 stands at 13:00, so both times are stored.
    const standing = initialStatus({ direction, automatic, sendAt: send_at, delivery, createdAt: created_at })
    const bodyEnc = await fields.encryptField(practiceId, body)
    const attachmentsEnc =
      media.length > 0 ? await fields.encryptFieldFor(practiceId, 'attachments', JSON.stringify(media)) : null
    // An outbound text that names no sender is put down to the service. The contact hash is taken
    // only from inbound texts, and only with its expected prefix.
    const input: FeedText = {
      id: envelope_id,
      conversationId: conversationId(line_id, contactPhone),
      lineId: line_id,
      contactPhone,
      contactPhoneNorm: senderKey(contactPhone),
      arrivedAt: created_at,
      older,
      direction,
      automatic,
      status: standing.status,
      created_at: standing.created_at,
      bodyEnc,
      senderId: textOrNull(text.sender_id) ?? (inbound ? null : SERVICE),
      attachmentsEnc,
      attachmentsCount: media.length,
      send_at,
      telnyxMessageId: scheduled ? textOrNull(text.telnyx_message_id) : null,
      optOut: hint && JSON.stringify(hint),
      contactHash: inbound && item.from_hash?.startsWith('ph_') ? item.from_hash : null,
    }
    return { item, body, input }
  }

  function tellOf({ item, body, input }: OpenedText, { practiceId, announce, isCurrent }: FeedContext): void {
    const { envelope_id, line_id, meta } = item
    const { contactPhone, direction, created_at } = input
    deps.notifyStored({ type: 'sms', lineId: line_id })
    // Consent is recorded even for pages that aren't announced; only the notice depends on that.
    // An outbound text is reported as written only if it has left, isn't automatic and has a
    // sender other than the service.
    if (direction === 'inbound') {
      if (meta.texting_consent) deps.events()?.textingConsent(contactPhone, meta.texting_consent, envelope_id)
      const { conversationId, contactPhoneNorm: phone } = input
      if (announce)
        deps.announceText({
          id: envelope_id,
          lineId: line_id,
          conversationId,
          phone,
          at: created_at,
          body,
          practiceId,
          isCurrent,
        })
    } else if (!NEVER_LEFT.includes(meta.delivery_status) && !input.automatic && input.senderId !== SERVICE)
      deps.written(contactPhone, created_at)
  }

  // Clearing forgets which ids were looked for, so a text that is still damaged can be fetched
  // once more.
  return { processSmsMessages, repairText, clear: () => damaged.clear() }
}
