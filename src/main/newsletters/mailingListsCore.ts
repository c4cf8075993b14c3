import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { ListRefusal, MailingListsAnswer } from '#shared/mailingLists.ts'
import { errorCodeIn, errorMessageIn } from '#shared/read.ts'

import { listErrorFrom, toLists } from './mailingListRecords.ts'

export interface MailingListsDeps {
  request: ApiRequest
  /** The line-only build has no lists. */
  practiceScope: boolean
  warn: LogEvent
}

/** Lists hint at who is a client, so the server shows them to owners and admins only. */
export function createMailingListsService({ request, practiceScope, warn }: MailingListsDeps) {
  async function list(): Promise<MailingListsAnswer> {
    if (!practiceScope) return { available: false }
    const { outcome, status, data } = await request('/mailing-lists')
    if (outcome === 'done') return { available: true, lists: toLists(data) }
    const code = errorCodeIn(data)
    if (status !== 404) warn('mailing_lists_failed', { what: 'list', status, code })
    if (status === 404 || status === 403) return { available: false }
    throw new Error(listErrorFrom(status, code))
  }

  async function markSeen(listId: string): Promise<{ ok: true } | ListRefusal> {
    const path = `/mailing-lists/${encodeURIComponent(listId)}/seen`
    const { outcome, status, data } = await request(path, { method: 'POST', body: {} })
    if (outcome === 'done') return { ok: true }
    const code = errorCodeIn(data)
    warn('mailing_lists_failed', { what: 'seen', status, code })
    return { ok: false, error: listErrorFrom(status, code, errorMessageIn(data)), ...(code && { code }) }
  }

  return { list, markSeen }
}
