/*
 * Reads and records a person's acceptance of legal documents, and loads the list of subprocessors,
 * through a request function that is passed in. A readable status or acceptance also goes to
 * `follow`, so that the hold on other requests keeps step with what the service last said. A
 * failed status read gives null, while a failed acceptance or list throws a message for the
 * person. An acceptance whose outcome is unclear falls back on the status read.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, refusalOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { LegalDocument, LegalStatus, SubprocessorList } from '#shared/account/legal.ts'

import { legalStatusFromApi } from './legalRecords.ts'

/** Names this application to the service; it never changes. */
const CLIENT = 'kivo_line_desktop'

export interface LegalDeps {
  request: ApiRequest
  signedIn: () => Promise<boolean>
  /** Updates the legal hold on other requests from the service's response. */
  follow: (status: unknown) => void
  info: LogEvent
  warn: LogEvent
}

export function createLegal({ request, signedIn, follow, info, warn }: LegalDeps) {
  /** Null while nobody is signed in or the service can't tell. */
  async function status(): Promise<LegalStatus | null> {
    if (!(await signedIn())) return null
    // A refusal isn't thrown here: its body doesn't parse as a status, so it ends as a warning and
    // null, and the hold stays as it was.
    const answer = await request('/legal/status')
    const body = dataOf(answer)
    const known = legalStatusFromApi(body)
    if (known) follow(body)
    else warn('legal_status_failed', { status: answer.status })
    return known
  }

  async function accept(documents: LegalDocument[]): Promise<LegalStatus> {
    const body = { documents, client: CLIENT }
    const answer = await request('/legal/accept', { method: 'POST', body })
    const accepted = legalStatusFromApi(dataOf(answer))
    if (accepted) {
      info('legal_accepted', { documents })
      follow(answer.data)
      return accepted
    }
    const { code, message } = refusalOf(answer)
    // The acceptance may have arrived without its answer.
    const now = code === 'UNKNOWN' ? await status() : null
    // Both lists count, since a document that is merely due isn't accepted yet either. After
    // `accept(['terms'])`, a status with `required: []` and `due: ['terms']` still throws, while
    // one with `terms` in neither list is returned as success. That status read has already
    // updated the hold.
    if (now && !documents.some((document) => [...now.required, ...(now.due ?? [])].includes(document))) return now
    throw new Error(message ?? `Couldn’t record acceptance (HTTP ${answer.status})`)
  }

  async function subprocessors(): Promise<SubprocessorList> {
    const answer = await request('/legal/subprocessors')
    const body = dataOf(answer)
    if (namesSubprocessors(body)) return body
    warn('legal_subprocessors_failed', { status: answer.status })
    throw new Error(refusalOf(answer).message ?? 'The subprocessor list couldn’t be loaded. Try again.')
  }

  return { status, accept, subprocessors }
}

/**
 * An empty array passes, so a list that names nobody isn't taken for a failed load.
 */
const namesSubprocessors = (body: unknown): body is SubprocessorList =>
  typeof body === 'object' && body !== null && 'subprocessors' in body && Array.isArray(body.subprocessors)
