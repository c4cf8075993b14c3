/*
 * Turns picked files and a draft into one sent team message and keeps a local copy of it. Picking
 * hands out random tokens and remembers the paths behind them; sending looks those tokens up,
 * uploads the files and builds the request. The request goes through the unsettled store, which
 * supplies the id behind the idempotency key. After success the tokens are dropped, the message is
 * parsed from the body that was sent, and it is saved through the sync's own save.
 */
import { randomUUID } from 'node:crypto'
import { readFile, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'

import { linePath } from '#main/core/api/paths.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { dataOf, refusalOf } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import {
  dmPeer,
  IMAGE_TYPES,
  MAX_BODY,
  MAX_FILE_BYTES,
  MAX_FILES,
  threadKind,
  threadTarget,
  type PickedFile,
  type TeamChatCard,
  type TeamChatFile,
  type TeamChatMessage,
} from '#shared/team/teamChat.ts'
import { recordOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

import type { Member, TeamChatDeps } from './teamChatContext.ts'
import { failed, parseTeamPayload } from './teamChatRecords.ts'
import type { createTeamSync } from './teamSyncCore.ts'

/**
 * Keys are lower case and include the dot, because the lookup lowercases what extname returns.
 */
const TYPE_BY_EXT = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.pdf', 'application/pdf'],
  ['.txt', 'text/plain'],
  ['.csv', 'text/csv'],
  ['.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
])
/**
 * The keys are also the refusal codes named to the request, so a new entry here both declares a
 * code and gives its wording.
 */
const SEND_REFUSALS = new Map([
  ['NO_PRACTICE_KEY', 'Team chat opens once your practice’s key is set up.'],
  ['NOT_IN_CHANNEL', 'You’re not in this channel.'],
  ['RATE_LIMITED', 'Too many messages. Wait a moment.'],
])

export interface TeamChatDraft {
  body: string
  mentions: string[]
  /** Tokens of picked files. */
  files: string[]
  cards: TeamChatCard[]
}

/**
 * The path stays in this record; what pickFiles returns carries a token in its place.
 */
interface LocalFile extends Omit<PickedFile, 'token' | 'image'> {
  path: string
}

export interface TeamSendsDeps extends Pick<TeamChatDeps, 'request' | 'files' | 'changed' | 'now' | 'warn'> {
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  chooseFiles: () => Promise<string[]>
  requireMember: () => Promise<Member>
  /** Keeps a message that was sent here. */
  save: ReturnType<typeof createTeamSync>['save']
}

/** Sends messages, with the files that the person picked. */
export function createTeamSends(deps: TeamSendsDeps) {
  const { request, files, changed, now, warn, requireMember } = deps
  // Filled by pickFiles and emptied only by a successful send. It lives in memory, so tokens from
  // before a restart are unknown.
  const picked = new Map<string, LocalFile>()

  async function pickFiles(): Promise<PickedFile[]> {
    const chosen: PickedFile[] = []
    // The limit applies before the check below, so a folder or a vanished file among the first
    // MAX_FILES still uses up a place.
    for (const path of (await deps.chooseFiles()).slice(0, MAX_FILES)) {
      const found = await stat(path).catch(() => null)
      if (!found?.isFile()) continue
      const token = randomUUID()
      // Judged by extension alone: "Scan.PDF" becomes ".pdf" and so application/pdf, while a name
      // without an extension falls back to the general binary type.
      const type = TYPE_BY_EXT.get(extname(path).toLowerCase()) ?? 'application/octet-stream'
      const file = { name: basename(path), type, size: found.size }
      picked.set(token, { ...file, path })
      chosen.push({ ...file, token, image: IMAGE_TYPES.includes(type) })
    }
    return chosen
  }

  async function requestBody(thread: string, me: Member, { body, mentions, cards, files: tokens }: TeamChatDraft) {
    // Every token is checked before the first upload, so one unknown or oversized file stops the
    // send with nothing uploaded.
    const chosen = tokens.map((token) => {
      const file = picked.get(token)
      if (!file) throw failed('Pick the file again')
      if (file.size > MAX_FILE_BYTES) throw failed(`${file.name} is over 25 MB`)
      return file
    })
    const uploaded: TeamChatFile[] = []
    // One after another in token order, which both attachments and extras.files then keep.
    for (const { path, name, type } of chosen) {
      const bytes = await readFile(path).catch(() => null)
      if (!bytes) throw failed('Pick the file again')
      // It may have grown since it was picked.
      if (bytes.length > MAX_FILE_BYTES) throw failed(`${name} is over 25 MB`)
      uploaded.push(await files.upload({ name, type, bytes }))
      // The session can end during an upload; stopping here keeps the rest from going out for a
      // member who is no longer current.
      if (!me.isCurrent()) throw failed('Not signed in')
    }
    const extras = {
      ...(uploaded.length > 0 ? { files: uploaded } : {}),
      ...(cards.length > 0 ? { cards } : {}),
    }
    const kind = threadKind(thread)
    // A line's thread adds neither channel_id nor recipient_id, since the request path already
    // names the line. Empty extras are left out altogether.
    return {
      body,
      mentions,
      attachments: uploaded.map(({ blob_id }) => blob_id),
      ...(Object.keys(extras).length > 0 ? { extras } : {}),
      ...(kind === 'channel' ? { channel_id: threadTarget(thread) } : {}),
      ...(kind === 'dm' ? { recipient_id: dmPeer(thread, me.sub) } : {}),
    }
  }

  /** Trying again sends the same request under the same key, files included, until the service has decided on it. */
  async function send(thread: string, given: TeamChatDraft): Promise<TeamChatMessage> {
    const me = await requireMember()
    const kind = threadKind(thread)
    if (!kind) throw failed('Unknown conversation')
    // A longer body is cut without an error, and the cut text is also what the local copy shows.
    const draft = { ...given, body: given.body.slice(0, MAX_BODY) }
    const path = kind === 'line' ? linePath(threadTarget(thread), '/team/send') : '/team/messages'
    const answer = await deps.unsettled.send(
      {
        operation: 'team message',
        target: thread,
        // A file that is picked again gets another token.
        content: { ...draft, files: draft.files.map((token) => picked.get(token) ?? token) },
        outlivesRestart: true,
      },
      async (id) => ({
        ...(await requestBody(thread, me, draft)),
        idempotency_key: `tm_${id.replaceAll('-', '')}`,
      }),
      async ({ body }) => {
        const answered = await request(path, {
          method: 'POST',
          body,
          refusals: [...SEND_REFUSALS.keys()],
          // The message_id becomes the local copy's id, so an answer without one is not usable.
          usable: (data) => textOrNull(recordOf(data).message_id) !== null,
        })
        // The files as they were uploaded, perhaps by an earlier attempt.
        return answered.outcome === 'done' ? { ...answered, data: { ...recordOf(answered.data), body } } : answered
      },
    )
    const data = recordOf(dataOf(answer))
    const id = textOrNull(data.message_id)
    if (!id) {
      // The wording comes from the table first, then from the service's own message, then from the
      // general text; `||` lets an empty message fall through as well.
      const { code, message } = refusalOf(answer)
      throw failed(SEND_REFUSALS.get(code) ?? (message || 'Couldn’t send. Try again.'))
    }
    // Dropped only after success, so a failed send can be tried again with the same tokens. Using
    // one after this gives "Pick the file again".
    for (const token of draft.files) picked.delete(token)
    const created_at = timeOrNull(data.created_at) ?? now()
    const meta = { id, thread, sender_id: me.sub, mentions_me: false, created_at }
    // Goes through the same parser as messages that arrive by sync, and reads the body that was
    // sent instead of the draft, because only that body has the uploaded files with their keys.
    const message = parseTeamPayload({ type: 'team_message', ...recordOf(data.body) }, meta)
    if (!message) throw failed('Couldn’t send. Try again.')
    // It is sent, whatever becomes of the local copy; the next sync brings it.
    await attempt(() => deps.save(me, message), warnOf(warn, 'team_message_not_stored'))
    // If the session ended meanwhile, the message is still returned to the caller, but no change
    // is announced.
    if (me.isCurrent()) changed()
    return message
  }

  return { pickFiles, send }
}
