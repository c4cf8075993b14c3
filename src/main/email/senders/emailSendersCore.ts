/*
 * Reads and changes the sending addresses through requests to the service, and keeps the address
 * keys in step with them. Rows from the service pass through `senderFrom`, which turns down what
 * it can't read, and `list` then adds what the keys know of the reader lists. A failed write is
 * logged and becomes a code, sometimes with a message. Adding or removing an address, or removing
 * a reader, starts a key sync in the background.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { domainFrom } from '#main/email/setup/emailSettingsRecords.ts'
import type { AddressKeyManager } from '#main/keys/addresses/addressKeyManagerCore.ts'
import type {
  EmailSender,
  ReaderChange,
  ReadersChanged,
  SenderChange,
  SenderFailure,
  SendersAnswer,
  SenderSaved,
  TeamSwitch,
  TeamSwitched,
} from '#shared/email/emailSenders.ts'
import {
  errorCodeIn,
  errorMessageIn,
  isRecordObject,
  oneOf,
  RECORD_ID,
  recordOf,
  textOr,
  textOrNull,
} from '#shared/values/read.ts'

export interface EmailSendersDeps {
  request: ApiRequest
  /** The signed-in person's id. */
  me: () => Promise<string | null>
  keys: Pick<AddressKeyManager, 'readerListState' | 'changeReaders' | 'noteSenders' | 'sync'>
  info: LogEvent
}

const MESSAGE_MAX = 200

function cleanSenders(value: unknown): EmailSender[] {
  // An unreadable row is left out and the rest of the list stays, as `flatMap` flattens the empty
  // array away. A value that is no array gives an empty list.
  return Array.isArray(value) ? value.flatMap((row) => senderFrom(row) ?? []) : []
}

/**
 * A row needs a valid `id`, `kind` and `local_part`; without one of them it is null. The other
 * fields fall back one by one.
 */
function senderFrom(value: unknown): EmailSender | null {
  const row = recordOf(value)
  const kind = oneOf(['practice', 'personal'], row.kind)
  const { id, local_part, readers, no_reader } = row
  if (typeof id !== 'string' || !RECORD_ID.test(id) || !kind || typeof local_part !== 'string') return null
  const text = (name: string) => textOr(row[name], null)
  // `readers` stays null when no array came, which keeps that case apart from an empty list.
  // `reader_list` starts as null and is filled in by `list`.
  return {
    id,
    kind,
    local_part,
    domain_id: text('domain_id'),
    domain: text('domain'),
    display_name: text('display_name'),
    display_name_state: text('display_name_state'),
    owner_sub: text('owner_sub'),
    my_signature: text('my_signature'),
    readers: Array.isArray(readers) ? readers.flatMap((sub) => textOrNull(sub) ?? []) : null,
    rotation_required: row.rotation_required === true,
    no_reader: isRecordObject(no_reader)
      ? { since: textOr(no_reader.since, null), reason: textOr(no_reader.reason, null) }
      : null,
    reader_list: null,
  }
}

function failureOf({ status, outcome, data }: ServiceAnswer): SenderFailure {
  if (outcome === 'notSent' && status === 0) return { ok: false, code: 'offline' }
  // The response was lost, so the change may have been made.
  if (outcome === 'unknown') return { ok: false, code: 'unknown' }
  const named = errorCodeIn(data) ?? ''
  // A well-formed code wins over the status. `NO_SESSION`, or a code with a sign such as a hyphen
  // in it, falls back to the status: `AUTH_MISSING` for a 401, `failed` for the rest.
  const code = named !== 'NO_SESSION' && /^\w{1,64}$/.test(named) ? named : status === 401 ? 'AUTH_MISSING' : 'failed'
  const message = errorMessageIn(data)
  // A text with `<` in it may be markup, and one of 201 characters is too long to show. In both
  // cases only the code is passed on.
  const isShown = message !== null && message.length <= MESSAGE_MAX && !message.includes('<')
  return { ok: false, code, ...(isShown ? { message } : {}) }
}

/** The practice's sending addresses. Who can read them is up to the address keys. */
export function createEmailSenders({ request, me, keys, info }: EmailSendersDeps) {
  // Not awaited, so a slow or failed sync neither holds up nor fails a change that the service has
  // already made.
  const settleKeys = () => void keys.sync().catch(() => {})

  // The log gets the code as the service gave it, while the caller gets the one that `failureOf`
  // settles on.
  function failed(event: string, answer: ServiceAnswer, meta: Record<string, unknown> = {}): SenderFailure {
    info(event, { ...meta, status: answer.status, code: errorCodeIn(answer.data) })
    return failureOf(answer)
  }

  async function list(): Promise<SendersAnswer> {
    const answer = await request('/email/senders')
    const { status, data } = answer
    // For a read, status 0 is enough to say offline, whatever the `outcome`: no change can have
    // been made, unlike in `failureOf`.
    if (status === 0) return { state: 'offline' }
    if (status === 404) return { state: 'off' }
    if (status >= 400 || !isRecordObject(data)) {
      info('email_senders_list_failed', { status, code: errorCodeIn(data) })
      return { state: 'error' }
    }
    const senders = cleanSenders(data.senders)
    // The status isn't checked here. Without a readable `settings` record the senders still come
    // back, with `settings` as null.
    const settings = recordOf((await request('/email/settings')).data).settings
    const domain = domainFrom(recordOf(settings).domain)
    const sub = await me()
    // Only the signed-in person's own personal addresses are looked up, one after another. A
    // failed lookup marks that address as `unknown` and the loop goes on.
    for (const sender of senders)
      if (sub && sender.kind === 'personal' && sender.owner_sub === sub)
        sender.reader_list = await keys.readerListState(sender.id).catch(() => 'unknown' as const)
    keys.noteSenders(
      senders.filter(({ kind, owner_sub }) => kind === 'practice' || owner_sub === sub).map(({ id }) => id),
    )
    // The domain is passed on only when it is `connected`; one that is still `checking` comes back
    // as null.
    return {
      state: 'ok',
      senders,
      settings: isRecordObject(settings)
        ? {
            status: textOr(settings.status, 'not_set_up'),
            address: textOr(settings.address, null),
            team_regular_allowed: settings.team_regular_allowed === true,
            domain: domain?.status === 'connected' ? { id: domain.id, domain: domain.name } : null,
          }
        : null,
      me: sub,
    }
  }

  function send(change: SenderChange): Promise<ServiceAnswer> {
    if (change.op === 'add') {
      // `op` only steers this function, so it stays out of the body.
      const { op: _op, owner_sub, ...body } = change
      return request('/email/senders', { method: 'POST', body: { ...body, ...(owner_sub ? { owner_sub } : {}) } })
    }
    const path = `/email/senders/${idInPath(change.sender_id)}`
    if (change.op === 'rename') return request(path, { method: 'PATCH', body: { display_name: change.display_name } })
    if (change.op === 'signature')
      return request(`${path}/signature`, { method: 'PUT', body: { signature: change.signature } })
    // Whatever has no branch above ends up here, so a new `op` needs its own branch, or it would
    // delete the address.
    return request(path, { method: 'DELETE' })
  }

  async function save(change: SenderChange): Promise<SenderSaved> {
    const answer = await send(change)
    if (answer.outcome !== 'done') return failed('email_senders_save_failed', answer, { op: change.op })
    // A new address needs its key, and what is left of a removed one has to go.
    if (change.op === 'add' || change.op === 'remove') settleKeys()
    // The change is done even if the new sender can't be read from the answer. The result is then
    // still `ok`, without a `sender`.
    const sender = change.op === 'add' ? senderFrom(recordOf(answer.data).sender) : null
    return { ok: true, ...(sender ? { sender } : {}) }
  }

  async function readers(change: ReaderChange): Promise<ReadersChanged> {
    if (change.op === 'set') {
      const { sender_id, readers: wanted, added, confirm_all } = change
      // The key manager makes this change and reports on it, so there is no request and no
      // `settleKeys` here, unlike for `remove`.
      const result = await keys.changeReaders(sender_id, wanted, added, { confirmAll: confirm_all === true })
      if (!result.ok) return { ok: false, code: result.code }
      return { ok: true, readers: result.readers, rotated: result.rotated, handover: result.handover }
    }
    const [sender, sub] = [change.sender_id, change.sub].map(idInPath)
    const answer = await request(`/email/senders/${sender}/readers/${sub}`, { method: 'DELETE' })
    if (answer.outcome !== 'done') return failed('email_reader_remove_failed', answer)
    settleKeys()
    return { ok: true }
  }

  async function saveSettings({ team_regular_allowed, confirm }: TeamSwitch): Promise<TeamSwitched> {
    const body = { team_regular_allowed, ...(confirm ? { confirm } : {}) }
    const answer = await request('/email/settings', { method: 'PUT', body })
    if (answer.outcome !== 'done') return failed('email_settings_save_failed', answer)
    const settings = recordOf(recordOf(answer.data).settings)
    // Gives back what the service answered, not what was asked for. An unreadable answer counts as
    // not allowed.
    return { ok: true, team_regular_allowed: settings.team_regular_allowed === true }
  }

  return { list, save, readers, saveSettings }
}
