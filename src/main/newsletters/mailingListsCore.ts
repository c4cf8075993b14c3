import { succeeded } from '#main/core/api/succeeded.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { signedInDownload } from '#main/core/signedInDownload.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type {
  ListChanged,
  ListExported,
  ListFields,
  ListRefusal,
  ListSaved,
  MailingListsAnswer,
  MembersPage,
  MembersQuery,
} from '#shared/mailingLists.ts'
import type { NewsletterState } from '#shared/newsletters/newsletters.ts'
import { errorCodeIn, errorMessageIn } from '#shared/read.ts'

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
import { NEWSLETTERS_OFF, toNewsletterState } from './newsletterRecords.ts'

export interface MailingListsDeps {
  request: ApiRequest
  /** The line-only build has no lists. */
  practiceScope: boolean
  download: typeof signedInDownload
  startSaving: typeof startSaving
  now: () => number
  warn: LogEvent
}

/** Lists hint at who is a client, so the server shows them to owners and admins only. */
export function createMailingListsService(deps: MailingListsDeps) {
  const { request, practiceScope, download, startSaving, now, warn } = deps

  function refused(what: string, { status, data }: ServiceAnswer): ListRefusal {
    const code = errorCodeIn(data)
    warn('mailing_lists_failed', { what, status, code })
    return { ok: false, ...listErrorFrom(status, code, errorMessageIn(data)), ...(code && { code }) }
  }

  function failed(what: string, { status, data }: ServiceAnswer): Error {
    const code = errorCodeIn(data)
    warn('mailing_lists_failed', { what, status, code })
    return new Error(listErrorFrom(status, code).error)
  }

  async function list(): Promise<MailingListsAnswer> {
    if (!practiceScope) return { available: false }
    const answer = await request('/mailing-lists')
    if (answer.outcome === 'done') return { available: true, lists: toLists(answer.data) }
    if (answer.status === 404) return { available: false }
    const error = failed('list', answer)
    if (answer.status === 403) return { available: false }
    throw error
  }

  function saved(what: string, answer: ServiceAnswer): ListSaved {
    const list = answer.outcome === 'done' && toList(answer.data)
    return list ? { ok: true, list, warnings: listWarningsFrom(answer.data) } : refused(what, answer)
  }

  async function change(what: string, path: string, call: Parameters<ApiRequest>[1]): Promise<ListChanged> {
    const answer = await request(path, call)
    return answer.outcome === 'done' ? { ok: true } : refused(what, answer)
  }
  const memberPath = (listId: string, memberId: string) => `${listPath(listId)}/members/${encodeURIComponent(memberId)}`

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
    const error = failed('newsletter_state', answer)
    if (answer.status === 403) return NEWSLETTERS_OFF
    throw error
  }

  /** The file's content is personal data: it is neither logged nor kept. */
  async function exportCsv(listId: string): Promise<ListExported> {
    const save = startSaving()
    const answer = await download(`${listPath(listId)}/export`, 'text/csv')
    if (!succeeded(answer)) {
      const { status } = answer
      warn('mailing_lists_failed', { what: 'export', status })
      const code = errorCodeIn(answer.data)
      return { ok: false, ...listErrorFrom(status, code), ...(code && { code }) }
    }
    const lists = await list().catch(() => null)
    const name = lists?.available && lists.lists.find(({ list_id }) => list_id === listId)?.name
    const written = await save({
      title: 'Export subscribers',
      name: exportFileName(
        filenameFromDisposition(answer.headers['content-disposition'] ?? null),
        name || 'list',
        now(),
      ),
      filterName: 'CSV file',
      bytes: answer.bytes,
    })
    if ('error' in written) throw new Error(`EXPORT_NOT_WRITTEN: ${written.error}`)
    return { ok: true, saved: 'path' in written }
  }

  return {
    list,
    members,
    newsletterState,
    exportCsv,
    create: async (fields: Partial<ListFields> & { name: string }) =>
      saved('create', await request('/mailing-lists', { method: 'POST', body: listBody(fields) })),
    update: async (listId: string, patch: Partial<ListFields>) =>
      saved('update', await request(listPath(listId), { method: 'PATCH', body: listBody(patch) })),
    remove: (listId: string, confirmName?: string) =>
      change('remove', listPath(listId), {
        method: 'DELETE',
        ...(confirmName && { body: { confirm_name: confirmName } }),
      }),
    unsubscribeMember: (listId: string, memberId: string) =>
      change('unsubscribe', `${memberPath(listId, memberId)}/unsubscribe`, { method: 'POST', body: {} }),
    removeMember: (listId: string, memberId: string) =>
      change('remove_member', memberPath(listId, memberId), { method: 'DELETE' }),
    markSeen: (listId: string) => change('seen', `${listPath(listId)}/seen`, { method: 'POST', body: {} }),
  }
}
