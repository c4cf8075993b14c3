import { linePath } from '#main/core/api/paths.ts'
import { keepTrying } from '#main/core/async/keepTrying.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { isDecision, type ApiRequest, type Outcome } from '#main/core/signedInRequest.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import type { CardInput } from '#shared/ipcChannels/contacts.ts'

import { contactToPayload, EDITED, parseEditTimes, type ContactCardPayload, type EditTimes } from './cardRecords.ts'
import {
  SEALED_TEXTS,
  UNCHANGED,
  type CardRow,
  type CardsStore,
  type SealedColumns,
  type SealedText,
} from './cardsStore.ts'
import type { DeletionNotes } from './deletionNotes.ts'

export interface CardsDeps {
  store: CardsStore
  fields: Pick<FieldEncryption, 'encryptField' | 'decryptField'>
  deletions: DeletionNotes
  request: ApiRequest
  /** Those that the person is on. Colleagues may be on any of them. */
  lineIds: () => string[]
  /** Whether the line's whole feed has been read here, with the cards that its people have. */
  hasRead: (lineId: string) => boolean
  /** The lines as they were at the last look; null before the first one. */
  linesBefore: { get: (practiceId: string) => string[] | null; set: (practiceId: string, lineIds: string[]) => void }
  /** Starts `sendChanges`, and repeats it until all are sent. */
  startSending: () => void
  /** Null without the line's key. */
  sealToLine: (lineId: string, payload: unknown) => string | null
  /** Reads all cards on the lines' feeds once more. False when that has to be repeated. */
  readAgain: () => Promise<boolean>
  epochGuard: () => () => boolean
  newId: () => string
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Holds what somebody changes who is on no line, until they are on one. */
const NO_LINE = ''

const EMPTY = {
  ...(Object.fromEntries(SEALED_TEXTS.map((text) => [`${text}_enc`, null])) as SealedColumns),
  label: '',
  photo_b64: null,
  edited_at: null,
}

type Texts = Record<SealedText, string | undefined>

const textsOf = ({ displayName, label: _label, ...others }: CardInput): Partial<Texts> => ({
  display_name: displayName,
  ...others,
})

const columnOf = (field: (typeof EDITED)[number]) => (field === 'label' ? field : (`${field}_enc` as const))

/** When each field was edited last. */
function editTimes({ edited_at, updated_at }: CardRow): Required<EditTimes> {
  const earlier = parseEditTimes(edited_at)
  return Object.fromEntries(EDITED.map((field) => [field, earlier[field] ?? updated_at])) as Required<EditTimes>
}

/** Of two versions of a card, the newer one with what was edited later in the other. */
function merged(one: CardRow, other: CardRow): CardRow {
  const [newer, older] = one.updated_at < other.updated_at ? [other, one] : [one, other]
  const [times, others] = [editTimes(newer), editTimes(older)]
  const later = EDITED.filter((field) => others[field] > times[field])
  return {
    // Fields that nobody edits here are never emptied.
    ...(Object.fromEntries(
      Object.entries(newer).map(([name, value]) => [name, value ?? older[name as keyof CardRow]]),
    ) as CardRow),
    ...Object.fromEntries(
      EDITED.map((field) => [columnOf(field), (later.includes(field) ? older : newer)[columnOf(field)]]),
    ),
    edited_at: JSON.stringify({ ...times, ...Object.fromEntries(later.map((field) => [field, others[field]])) }),
  }
}

/** Names and notes for phone numbers, one card each, which the computers of a line share over its feed. */
export function createCards({ store, fields, deletions, warn, info, now, ...deps }: CardsDeps) {
  /** Numbers whose cards had a field that didn't open. Each is looked for once: it may have left the feed. */
  const soughtFor = new Set<string>()
  const damaged = new Set<string>()
  /** Something has changed since `sendChanges` began. */
  let hasNews = false

  /** Leaves out what isn't given. An empty string is stored as null. */
  async function sealed(practiceId: string, texts: Partial<Texts>): Promise<Partial<SealedColumns>> {
    const given = Object.entries(texts).filter(([, text]) => text !== undefined)
    const entries = given.map(async ([name, text]) => [
      `${name}_enc`,
      text ? await fields.encryptField(practiceId, text) : null,
    ])
    return Object.fromEntries(await Promise.all(entries)) as Partial<SealedColumns>
  }

  /** A field that can't be decrypted reads as empty; the card is still listed. */
  async function opened(practiceId: string, phone: string, value: Buffer | null): Promise<string> {
    if (!value) return ''
    return fields.decryptField(practiceId, value).then(String, (error: unknown) => {
      if (error instanceof FieldUnreadableError) repair(phone)
      return ''
    })
  }

  /** The feed's newest version replaces the card. */
  function repair(phone: string): void {
    if (soughtFor.has(phone)) return
    soughtFor.add(phone)
    damaged.add(phone)
    warn('contact_card_damaged')
    const isCurrent = deps.epochGuard()
    const isWanted = () => isCurrent() && damaged.has(phone)
    void keepTrying(async () => {
      const known = store.get(phone)
      if (known) store.save({ ...known, edited_at: null, updated_at: 0 })
      return deps.readAgain()
    }, isWanted).finally(() => damaged.delete(phone))
  }

  /** A card that is about to change. While it is damaged, the change would empty its fields on the other computers. */
  async function whole(practiceId: string, find: () => CardRow | null): Promise<CardRow | null> {
    const known = find()
    if (!known) return null
    await cardOf(practiceId, known)
    if (damaged.has(known.phone_norm) && !(await deps.readAgain())) throw new Error('CONTACT_DAMAGED')
    damaged.delete(known.phone_norm)
    return find()
  }

  async function cardOf(practiceId: string, row: CardRow): Promise<ContactCard> {
    const { id, phone_norm, label, photo_b64, created_at, updated_at } = row
    const entries = SEALED_TEXTS.map(async (name) => [name, await opened(practiceId, phone_norm, row[`${name}_enc`])])
    const texts = Object.fromEntries(await Promise.all(entries)) as Record<SealedText, string>
    return {
      ...texts,
      display_name: texts.display_name || [texts.first_name, texts.last_name].filter(Boolean).join(' '),
      id,
      phone_norm,
      photo_b64: photo_b64 ?? '',
      label: label ?? '',
      created_at,
      updated_at,
    }
  }

  async function send(lineId: string, type: string, payload: unknown): Promise<Outcome | 'noKey'> {
    const ciphertext_b64 = deps.sealToLine(lineId, payload)
    if (!ciphertext_b64) {
      warn('contacts_push_no_keypair', { line_id: lineId })
      return 'noKey'
    }
    const call = { method: 'POST', body: { type, ciphertext_b64 } }
    const answer = await deps.request(linePath(lineId, '/envelopes'), call)
    const { outcome, status } = answer
    if (outcome !== 'done') warn('contacts_push_failed', { line_id: lineId, status, outcome })
    return outcome === 'refused' && !isDecision(answer) ? 'unknown' : outcome
  }

  function share(phone_norm: string, changed_at: number): void {
    hasNews = true
    const lineIds = deps.lineIds()
    for (const line_id of lineIds.length > 0 ? lineIds : [NO_LINE])
      store.noteChange({ phone_norm, line_id, changed_at })
    deps.startSending()
  }

  /**
   * Colleagues on a line that the person has just joined may be on no other, and know none of the cards. Those that come on
   * the line's own feed needn't be sent there.
   */
  function noteNewLines(practiceId: string): void {
    const lineIds = deps.lineIds()
    if (lineIds.length === 0) return
    const before = deps.linesBefore.get(practiceId) ?? lineIds
    const added = lineIds.filter((id) => !before.includes(id))
    for (const lineId of added) store.noteAll(lineId)
    deps.linesBefore.set(practiceId, lineIds)
    if (added.length > 0) deps.startSending()
  }

  /**
   * Tells the lines' other computers of changed and deleted cards. Changes are kept until the service has taken them, also
   * across a restart. The newest version of a card wins, so neither repeats nor their order matter. Resolves with whether
   * all were sent. Those that wait for a line's key follow at its next sync.
   */
  async function sendChanges(practiceId: string): Promise<boolean> {
    const isCurrent = deps.epochGuard()
    hasNews = false
    let isDone = true
    for (const change of store.changes()) {
      if (hasNews) return sendChanges(practiceId)
      const { phone_norm, line_id, changed_at } = change
      if (line_id === NO_LINE) {
        if (deps.lineIds().length === 0) continue
        store.endChange(change)
        share(phone_norm, changed_at)
        return sendChanges(practiceId)
      }
      if (changed_at === UNCHANGED && !deps.hasRead(line_id)) {
        isDone = false
        continue
      }
      // Somebody else may have sent it meanwhile.
      if (!store.isOpen(change)) continue
      const row = store.get(phone_norm)
      const card = row && (await cardOf(practiceId, row))
      if (!isCurrent() || damaged.has(phone_norm)) return false
      const outcome = card
        ? await send(line_id, 'contact_card', contactToPayload(card, editTimes(row)))
        : await send(line_id, 'contact_delete', { phone_norm, deleted_at: changed_at })
      if (!isCurrent()) return false
      // Offline, or too many at once: the others would fare no better.
      if (outcome === 'notSent') return false
      if (outcome === 'done' || outcome === 'refused') store.endChange(change)
      else if (outcome !== 'noKey') isDone = false
    }
    return isDone
  }

  /** The time of this change for what it changes. Everything else keeps its own. */
  const timesAfter = (times: EditTimes, changed: object, at: number): string =>
    JSON.stringify({
      ...times,
      ...Object.fromEntries(EDITED.flatMap((field) => (columnOf(field) in changed ? [[field, at]] : []))),
    })

  /** A slow clock must not date this change before the version it replaces. */
  const timeAfter = (known: CardRow | null) => Math.max(now(), (known?.updated_at ?? 0) + 1)

  async function getByPhone(practiceId: string, phone: string): Promise<ContactCard | null> {
    const row = store.get(phone)
    return row && cardOf(practiceId, row)
  }

  async function create(
    practiceId: string,
    { phoneNorm, ...input }: CardInput & { phoneNorm: string },
  ): Promise<ContactCard> {
    const isCurrent = deps.epochGuard()
    const columns = await sealed(practiceId, textsOf(input))
    const known = await whole(practiceId, () => store.get(phoneNorm))
    // A colleague may have a card that isn't known here. Of one that was deleted, nothing comes back.
    const since = await deletions.last(practiceId, [phoneNorm])
    if (!isCurrent()) throw new Error('No active session')
    const at = timeAfter(known)
    const changes = { ...columns, ...(input.label && { label: input.label }) }
    const untouched = Object.fromEntries(EDITED.map((field) => [field, since]))
    const row: CardRow = {
      ...EMPTY,
      id: deps.newId(),
      created_at: at,
      ...known,
      phone_norm: phoneNorm,
      ...changes,
      edited_at: timesAfter(known ? editTimes(known) : untouched, changes, at),
      updated_at: at,
    }
    store.save(row)
    share(phoneNorm, at)
    return cardOf(practiceId, row)
  }

  async function update(practiceId: string, id: string, patch: CardInput): Promise<void> {
    const isCurrent = deps.epochGuard()
    const columns = await sealed(practiceId, textsOf(patch))
    const changes = { ...columns, ...(patch.label === undefined ? {} : { label: patch.label }) }
    const known = await whole(practiceId, () => store.byId(id))
    if (!isCurrent() || Object.keys(changes).length === 0) return
    // A colleague has removed it. What was written must not count as saved.
    if (!known) throw new Error('CONTACT_REMOVED')
    const at = timeAfter(known)
    const row = { ...known, ...changes, edited_at: timesAfter(editTimes(known), changes, at), updated_at: at }
    store.save(row)
    share(row.phone_norm, row.updated_at)
  }

  async function remove(practiceId: string, id: string): Promise<void> {
    const isCurrent = deps.epochGuard()
    const known = store.byId(id)
    if (!known) return
    const { phone_norm } = known
    const deleted_at = timeAfter(known)
    await deletions.note(practiceId, [phone_norm], deleted_at, isCurrent)
    if (!isCurrent()) return
    store.remove(phone_norm)
    share(phone_norm, deleted_at)
  }

  async function listAll(practiceId: string): Promise<ContactCard[]> {
    return Promise.all(store.all().map((row) => cardOf(practiceId, row)))
  }

  /** Only cards that were given a name have an entry. */
  async function batchLookupNames(practiceId: string, phones: string[]): Promise<Map<string, string>> {
    const rows = phones.length > 0 ? store.names(phones) : []
    const names = await Promise.all(
      rows.map(
        async (row) => [row.phone_norm, await opened(practiceId, row.phone_norm, row.display_name_enc)] as const,
      ),
    )
    return new Map(names.filter(([, name]) => name !== ''))
  }

  /** The newest version of a card wins, in whatever order they arrive. Returns whether this one was stored. */
  async function upsertFromSync(
    practiceId: string,
    card: ContactCardPayload,
    isCurrent = deps.epochGuard(),
  ): Promise<'new' | 'known' | null> {
    const { phone_norm, address, social, updated_at } = card
    const texts: Texts = {
      display_name: card.display_name,
      email: card.email ?? '',
      company: card.company ?? '',
      notes: card.notes ?? '',
      // These stay if they aren't sent.
      first_name: card.first_name,
      last_name: card.last_name,
      title: card.title,
      website: card.website,
      address: address && JSON.stringify(address),
      social: social && JSON.stringify(social),
    }
    const columns = await sealed(practiceId, texts)
    const deletedAt = await deletions.last(practiceId, [phone_norm])
    if (!isCurrent() || updated_at <= deletedAt) return null
    const known = store.get(phone_norm)
    const row: CardRow = {
      ...EMPTY,
      id: deps.newId(),
      created_at: updated_at,
      phone_norm,
      ...columns,
      label: card.label ?? '',
      photo_b64: card.photo_b64 ?? null,
      edited_at: JSON.stringify(card.edited_at ?? {}),
      updated_at,
    }
    if (known?.updated_at === updated_at) return 'known'
    const hasNews =
      !known || known.updated_at < updated_at || EDITED.some((field) => editTimes(row)[field] > editTimes(known)[field])
    if (hasNews) store.save(known ? merged(known, row) : row)
    return hasNews ? 'new' : null
  }

  /** A card that was made or changed after the deletion stays. Without a time, any card goes. */
  async function deleteFromSync(
    practiceId: string,
    phone: string,
    deletedAt = Infinity,
    isCurrent = deps.epochGuard(),
  ): Promise<'new' | 'known'> {
    const isNews = Number.isFinite(deletedAt) && (await deletions.note(practiceId, [phone], deletedAt, isCurrent))
    const known = store.get(phone)
    if (known && isCurrent() && known.updated_at <= deletedAt) store.remove(phone)
    return isNews ? 'new' : 'known'
  }

  /** Sends every card to a line, for computers that joined it later. */
  async function pushAll(practiceId: string, lineId: string): Promise<number> {
    const rows = store.all()
    let pushed = 0
    for (const row of rows.filter(({ phone_norm }) => phone_norm !== '')) {
      const card = contactToPayload(await cardOf(practiceId, row), editTimes(row))
      if (!damaged.has(row.phone_norm) && (await send(lineId, 'contact_card', card)) === 'done') pushed += 1
    }
    info('contacts_push_all_done', { total: rows.length, pushed })
    return pushed
  }

  return {
    create,
    getByPhone,
    update,
    remove,
    listAll,
    batchLookupNames,
    phones: store.phones,
    upsertFromSync,
    deleteFromSync,
    pushAll,
    sendChanges,
    noteNewLines,
    /** The line's feed has brought a card that is known here. */
    noteHeld: (phone_norm: string, line_id: string) => store.endChange({ phone_norm, line_id, changed_at: UNCHANGED }),
    /** How many contacts the other computers don't know as they are here. */
    countUnsent: () =>
      new Set(store.changes().flatMap((change) => (change.changed_at === UNCHANGED ? [] : change.phone_norm))).size,
    clear: () => {
      soughtFor.clear()
      damaged.clear()
    },
  }
}

export type ContactCards = ReturnType<typeof createCards>
