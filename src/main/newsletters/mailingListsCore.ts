/*
 * Carries out the operations on mailing lists through the signed-in API and turns each outcome
 * into an answer for the interface. Reads throw when they fail, while changes return a refusal
 * with `ok: false` that the form can show. If the answer to a create, update or delete is lost,
 * the lists are read again to learn whether it took effect. An export goes from the download
 * through withoutFormulas to the save function. Requests, saving, logging and the clock come in
 * through `deps`, so tests can replace them.
 */
import { holds } from '#main/core/api/holds.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { signedInDownload } from '#main/core/signedInDownload.ts'
import { refusalOf, type ApiRequest, type ServiceAnswer, type ServiceCall } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import type {
  ListChanged,
  ListExported,
  ListFields,
  ListRefusal,
  ListSaved,
  MailingList,
  MailingListsAnswer,
  MembersPage,
  MembersQuery,
} from '#shared/email/mailingLists.ts'
import type { NewsletterState } from '#shared/newsletters/newsletters.ts'
import { errorCodeIn } from '#shared/values/read.ts'

import { exportFileName, filenameFromDisposition } from './exportFileName.ts'
import {
  listBody,
  listErrorFrom,
  listPath,
  listWarningsFrom,
  membersPath,
  toList,
  toLists,
  toMembersPage,
} from './mailingListRecords.ts'
import { UNCERTAIN } from './newsletterFailures.ts'
import { NEWSLETTERS_OFF, toNewsletterState } from './newsletterRecords.ts'
import { withoutFormulas } from './withoutFormulas.ts'

export interface MailingListsDeps {
  request: ApiRequest
  /** The line-only build has no lists. */
  practiceScope: boolean
  unsettled: Pick<typeof unsettled, 'send'>
  /** The earliest that the service's clock can have read at a local time. */
  earliestAt: (localTime: number) => number
  download: typeof signedInDownload
  startSaving: typeof startSaving
  today: () => Promise<string>
  warn: LogEvent
}

/** Lists hint at who is a client, so the server shows them to owners and admins only. */
export function createMailingListsService(deps: MailingListsDeps) {
  const { request, practiceScope, download, startSaving, today, warn } = deps

  function refused(what: string, answer: ServiceAnswer): ListRefusal {
    const { code, status, message } = refusalOf(answer)
    warn('mailing_lists_failed', { what, status, code })
    // Comes before the lookup of a sentence: with an unknown outcome, wording that says the change
    // failed could be untrue.
    if (code === 'UNKNOWN') return { ok: false, error: UNCERTAIN, code }
    return { ok: false, ...listErrorFrom(status, errorCodeIn(answer.data), message), code }
  }

  // Logs the failure and returns the error without throwing it, so a caller can log and still
  // decide on another result, as `list` does for 403.
  function failed(what: string, { status, data }: ServiceAnswer): Error {
    const code = errorCodeIn(data)
    warn('mailing_lists_failed', { what, status, code })
    return new Error(listErrorFrom(status, code).error)
  }

  async function list(): Promise<MailingListsAnswer> {
    if (!practiceScope) return { available: false }
    const answer = await request('/mailing-lists')
    if (answer.outcome === 'done') return { available: true, lists: toLists(answer.data) }
    // A 404 means that there are no lists here and isn't logged. A 403 gives the same result but
    // is logged first, by `failed` below.
    if (answer.status === 404) return { available: false }
    const error = failed('list', answer)
    if (answer.status === 403) return { available: false }
    throw error
  }

  async function allLists(): Promise<MailingList[]> {
    const answer = await list()
    // Being unavailable must not look like having no lists: `remove` would take an empty array as
    // proof that the list is gone.
    if (!answer.available) throw new Error('LISTS_UNAVAILABLE')
    return answer.lists
  }

  function saved(what: string, answer: ServiceAnswer): ListSaved {
    // A finished answer without a readable list isn't a success either, and goes to `refused`.
    const list = answer.outcome === 'done' && toList(answer.data)
    return list ? { ok: true, list, warnings: listWarningsFrom(answer.data) } : refused(what, answer)
  }

  const holdsList = (data: unknown) => toList(data) !== null
  // Dresses a list found by reading again as a service answer, so that `saved` handles both alike.
  // Its warnings come out empty, since the record has none.
  const answerWith = (made: MailingList | undefined): ServiceAnswer | null =>
    made ? { status: 200, outcome: 'done', data: made } : null

  /** After a lost answer the list is looked for by its name, which the service would refuse a second time. */
  async function create(fields: Partial<ListFields> & { name: string }): Promise<ListSaved> {
    const body = listBody(fields)
    // The content is the cleaned body, so the name compared below is the trimmed one that was
    // sent. A list counts as the result only if it also isn't older than the attempt: an earlier
    // list with the same name is no proof. A missing creation date parses to NaN, and any
    // comparison with NaN is false, so such a list isn't accepted.
    const answer = await deps.unsettled.send(
      { operation: 'create mailing list', target: 'practice', content: body },
      () => body,
      () => request('/mailing-lists', { method: 'POST', body, usable: holdsList }),
      async ({ at }) =>
        answerWith(
          (await allLists()).find(
            ({ name, created_at }) => name === body.name && Date.parse(created_at ?? '') >= deps.earliestAt(at),
          ),
        ),
    )
    return saved('create', answer)
  }

  async function update(listId: string, patch: Partial<ListFields>): Promise<ListSaved> {
    const body = listBody(patch)
    const answer = await request(listPath(listId), { method: 'PATCH', body, usable: holdsList })
    // Reads again only when the outcome is unknown. If that read fails too, the empty array finds
    // nothing and the uncertain answer stands.
    const lists = answer.outcome === 'unknown' ? await allLists().catch(() => []) : []
    // The id alone proves nothing, because the list existed before. It is the comparison with the
    // sent values that shows whether the change arrived.
    const changed = lists.find((one) => one.list_id === listId && holds(one, body))
    return saved('update', answerWith(changed) ?? answer)
  }

  async function remove(listId: string, confirmName?: string): Promise<ListChanged> {
    // The name is sent only if the user typed it. Without one, the service can refuse with
    // LIST_HAS_MEMBERS, whose sentence asks for it.
    const call = { method: 'DELETE', ...(confirmName && { body: { confirm_name: confirmName } }) }
    const answer = await change('remove', listPath(listId), call)
    if (answer.ok || answer.code !== 'UNKNOWN') return answer
    const lists = await allLists().catch(() => null)
    // `every` is true for an empty array, so having no lists left confirms the delete. A failed
    // read gives null, then undefined, and keeps the uncertain answer.
    return lists?.every(({ list_id }) => list_id !== listId) ? { ok: true } : answer
  }

  // The shared path for changes whose answer carries nothing to read. An unknown outcome is
  // returned as such; `remove` alone goes on to check it.
  async function change(what: string, path: string, call: ServiceCall): Promise<ListChanged> {
    const answer = await request(path, call)
    return answer.outcome === 'done' ? { ok: true } : refused(what, answer)
  }
  const memberPath = (listId: string, memberId: string) => `${listPath(listId)}/members/${idInPath(memberId)}`

  async function members(listId: string, query: MembersQuery): Promise<MembersPage> {
    const answer = await request(membersPath(listId, query))
    if (answer.outcome === 'done') return toMembersPage(answer.data)
    throw failed('members', answer)
  }

  /** Rejects when nobody can tell: an outage doesn't mean that the practice has no newsletters. */
  async function newsletterState(): Promise<NewsletterState> {
    if (!practiceScope) return NEWSLETTERS_OFF
    const answer = await request('/newsletters')
    if (answer.outcome === 'done') return toNewsletterState(answer.data)
    if (answer.status === 404) return NEWSLETTERS_OFF
    // Logged before the 403 is answered, so a refusal of access leaves a trace even though the
    // caller just sees newsletters as off.
    const error = failed('newsletter_state', answer)
    if (answer.status === 403) return NEWSLETTERS_OFF
    throw error
  }

  /** The file's content is personal data: it is neither logged nor kept. */
  async function exportCsv(listId: string): Promise<ListExported> {
    // The save function is obtained before the download but called only after it succeeds, so a
    // refused export writes no file.
    const save = startSaving()
    const answer = await download(`${listPath(listId)}/export`, 'text/csv')
    if (!succeeded(answer)) {
      const { status } = answer
      warn('mailing_lists_failed', { what: 'export', status })
      const code = errorCodeIn(answer.data)
      return { ok: false, ...listErrorFrom(status, code), ...(code && { code }) }
    }
    // This read serves the file name alone, and the name only matters if the header suggests
    // nothing usable. Its failure therefore doesn't stop the export; 'list' stands in.
    const lists = await list().catch(() => null)
    const name = lists?.available && lists.lists.find(({ list_id }) => list_id === listId)?.name
    const written = await save({
      title: 'Export subscribers',
      name: exportFileName(
        filenameFromDisposition(answer.headers['content-disposition'] ?? null),
        name || 'list',
        await today(),
      ),
      isNeutral: true,
      filterName: 'CSV file',
      bytes: withoutFormulas(answer.bytes),
    })
    // A result with neither `error` nor `path` is no failure: it returns `ok: true` with `saved:
    // false`.
    if ('error' in written) throw new Error(`EXPORT_NOT_WRITTEN: ${written.error}`)
    return { ok: true, saved: 'path' in written }
  }

  return {
    list,
    members,
    newsletterState,
    exportCsv,
    create,
    update,
    remove,
    unsubscribeMember: (listId: string, memberId: string) =>
      change('unsubscribe', `${memberPath(listId, memberId)}/unsubscribe`, { method: 'POST', body: {} }),
    removeMember: (listId: string, memberId: string) =>
      change('remove_member', memberPath(listId, memberId), { method: 'DELETE' }),
    markSeen: (listId: string) => change('seen', `${listPath(listId)}/seen`, { method: 'POST', body: {} }),
  }
}
