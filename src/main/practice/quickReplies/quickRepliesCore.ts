/*
 * Keeps the practice's quick replies in step between the service and a copy on this computer.
 * Calls wait their turn in one queue and are tied to the session they began in, so a practice
 * switch stops them before they store anything. Reads and writes both get the whole list back,
 * which is numbered and, once the migration is done, cached. Until then, a read first tries to
 * import the replies found only on this computer.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { dataOf, hasAnswered, type ApiRequest, type ServiceCall } from '#main/core/signedInRequest.ts'
import type { QuickRepliesState, QuickReply } from '#shared/messages/quickReplies.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { errorIn, idOf, listOf, recordOf, textOf } from '#shared/values/read.ts'

import type { CachedReply, QuickRepliesStore } from './quickRepliesStore.ts'
import { errorOf } from './quickReplyErrors.ts'
import { isSeeded, sameReply, trimmed } from './templates.ts'

const PATH = '/practice/quick-replies'

const FAILED = 'Something went wrong. Try again.'

export interface QuickRepliesDeps extends QuickRepliesStore {
  api: ApiRequest
  epochGuard: () => () => boolean
}

/**
 * canEdit stays as the service sent it, because the readers below treat an absent value
 * differently.
 */
interface Listed {
  items: CachedReply[]
  canEdit: unknown
}

/** The practice's quick replies. The service's list is the truth; this computer's copy answers while it can't be had. */
export function createQuickReplies({ api, epochGuard, ...cache }: QuickRepliesDeps) {
  // One at a time: two reads would both import, and a slow read would overwrite what a later write stored.
  const inTurn = createInTurn()

  // The guard is taken when the call is made, not when its turn comes. Work queued before a
  // practice switch is then dropped before it sends anything.
  function run<T>(work: (assertCurrent: () => void) => Promise<T>): Promise<T> {
    const isCurrent = epochGuard()
    const assertCurrent = () => {
      if (!isCurrent()) throw new Error('No active session')
    }
    return inTurn(PATH, async () => {
      assertCurrent()
      return work(assertCurrent)
    })
  }

  // The session is checked right after the wait, before a caller can store or import the answer.
  // listed is null when no usable list came back, while answer keeps the reason.
  async function ask(path: string, call: ServiceCall, assertCurrent: () => void) {
    const answer = await api(path, { ...call, usable: (data) => Array.isArray(recordOf(data).quick_replies) })
    assertCurrent()
    return { answer, listed: listedIn(dataOf(answer)) }
  }

  function take({ items, canEdit }: Listed): QuickRepliesState {
    // Before the migration, the cache may hold replies that exist nowhere else, and writing the
    // service's list over them would lose them.
    if (cache.migrated()) cache.writeCache(items)
    return { replies: numbered(items), can_edit: canEdit !== false, source: 'practice' }
  }

  // A caller may pass in a request it has already started; otherwise the default starts one.
  async function read(assertCurrent: () => void, asked = ask(PATH, {}, assertCurrent)): Promise<QuickRepliesState> {
    const { listed } = await asked
    // can_edit is null because the cached copy can't tell whether the user may edit.
    if (!listed) return { replies: numbered(cache.readCache()), can_edit: null, source: 'cache' }
    if (cache.migrated()) return take(listed)

    // Leaves out untouched templates and replies the practice already has. What remains was
    // written on this computer and is worth importing.
    const own = cache.readCache().filter((row) => !isSeeded(row) && !listed.items.some((one) => sameReply(one, row)))
    let whole: Listed | null = listed
    if (own.length > 0) {
      // An import needs a clear true. Without it the own rows stay cached, as the store isn't
      // marked, and a later read by someone who may edit can still import them.
      if (listed.canEdit !== true) return take({ ...listed, canEdit: false })
      const call = { method: 'POST', body: { replies: own.map(trimmed) } }
      // The import's answer replaces the list read before, since it includes the added replies. A
      // failed import makes this null.
      whole = (await ask(`${PATH}/import`, call, assertCurrent)).listed
    }
    // Marked only when nothing was left to import or the import gave a list. It comes before take,
    // which then writes the cache; after a failure the store stays unmarked and the next read
    // tries again.
    if (whole) cache.markMigrated()
    return take(whole ?? listed)
  }

  // Each change is answered with the full list, so a success updates the cache without a second
  // read.
  function write(path: string, call: ServiceCall): Promise<QuickReply[]> {
    return run(async (assertCurrent) => {
      const { answer, listed } = await ask(path, call, assertCurrent)
      if (listed) return take(listed).replies
      if (answer.outcome === 'unknown') throw new Error('UNKNOWN')
      // The reply may have been deleted elsewhere, so the list is read again to bring the cache up
      // to date. The error is still thrown afterwards.
      if (errorIn(answer.data).code === 'NOT_FOUND') await read(assertCurrent)
      throw errorIn(answer.data).code === 'NO_SESSION' ? new Error(FAILED) : errorOf(answer)
    })
  }

  const pathOf = (id: string) => `${PATH}/${idInPath(id)}`
  const state = () => run((assertCurrent) => read(assertCurrent))

  /** Resolves with whether the service answered. */
  const refresh = () =>
    run(async (assertCurrent) => {
      // The request is started once and awaited twice, by read and then here, so refresh can look
      // at the raw answer without sending another.
      const asked = ask(PATH, {}, assertCurrent)
      await read(assertCurrent, asked)
      return hasAnswered((await asked).answer)
    })

  async function create(label: string, body: string): Promise<QuickReply> {
    const replies = await write(PATH, { method: 'POST', body: { label, body } })
    // The answer is a list and doesn't say which reply is new. The last match is taken in case an
    // equal one existed before, and the last item if the service changed the text.
    const created = replies.findLast((reply) => sameReply(reply, { label, body })) ?? replies.at(-1)
    if (!created) throw new Error(FAILED)
    return created
  }

  async function update(id: string, label: string, body: string): Promise<void> {
    await write(pathOf(id), { method: 'PATCH', body: { label, body }, repeatable: true })
  }

  async function remove(id: string): Promise<void> {
    // Unlike update and reorder, which set a fixed value, a delete isn't marked repeatable.
    await write(pathOf(id), { method: 'DELETE' })
  }

  async function reorder(ids: string[]): Promise<void> {
    await write(`${PATH}/order`, { method: 'PUT', body: { ids }, repeatable: true })
  }

  // list goes through state, so it can import and fall back to the cache as well.
  return { state, refresh, list: async () => (await state()).replies, create, update, remove, reorder }
}

function listedIn(data: unknown): Listed | null {
  if (data === null) return null
  const { quick_replies, can_edit } = recordOf(data)
  // An item without a usable id is dropped, since it couldn't be changed or removed later. Labels
  // and bodies are read as text.
  const items = listOf(quick_replies).flatMap((item) => {
    const { id, label, body } = recordOf(item)
    const ownId = idOf(id)
    return ownId ? { id: ownId, label: textOf(label), body: textOf(body) } : []
  })
  return { items, canEdit: can_edit }
}

/**
 * The order comes from the position in the list, starting at 0, so no sort_order needs to be
 * stored or read.
 */
const numbered = (items: CachedReply[]): QuickReply[] => items.map((item, sort_order) => ({ ...item, sort_order }))
