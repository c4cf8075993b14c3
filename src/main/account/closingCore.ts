/*
 * Files and reads two kinds of request, account deletion and practice closing, which differ only
 * in path, body and parser. submit sends one and returns the request as the service filed it. If
 * the outcome is unknown, it reads the same path again rather than sending twice. The two status
 * methods read those paths too and give null when there is nothing on file.
 */
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { CloseRequest, DeletionRequest, DeletionStatus } from '#shared/account/account.ts'
import { isRecordObject, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { bodyOf, bodyOfWrite, OUTCOME_UNKNOWN } from './accountAnswers.ts'

const DELETE_PATH = '/account/delete-request'
const CLOSE_PATH = '/practice/close-request'

/**
 * A row without a date still counts as a request, with requested_at null; null here means that
 * none is on file.
 */
const deletionRequestFrom = (row: unknown): DeletionRequest | null =>
  isRecordObject(row) ? { requested_at: textOrNull(row.requested_at) } : null

function closeRequestFrom(row: unknown): CloseRequest | null {
  if (!isRecordObject(row)) return null
  return {
    requested_at: textOrNull(row.requested_at),
    status: textOrNull(row.status),
    closed_at: textOrNull(row.closed_at),
    numbers_released_on: textOrNull(row.numbers_released_on),
    export_until: textOrNull(row.export_until),
  }
}

/** Requests to delete an account or close a practice. The service confirms with the person before it acts on either. */
export function createClosing({ request }: { request: ApiRequest }) {
  const read = (path: string) => request(path, { deviceHeader: false })

  /** When the response is lost or unreadable, the request on file at the same path settles the outcome. */
  async function submit<Filed>(path: string, body: object, parse: (row: unknown) => Filed | null): Promise<Filed> {
    // Lets the request code judge a response by the same parser that is applied below.
    const usable = (data: unknown) => parse(recordOf(data).request) !== null
    const answer = await request(path, { method: 'POST', body, deviceHeader: false, usable })
    // The second read's data is taken as it is. If that read fails as well, no request is found in
    // it, and the person is told that the outcome is unknown, not that it failed. A plain refusal
    // throws its own message in bodyOfWrite.
    const settled = answer.outcome === 'unknown' ? recordOf((await read(path)).data) : bodyOfWrite(answer)
    const filed = parse(settled.request)
    if (!filed) throw new Error(OUTCOME_UNKNOWN)
    return filed
  }

  async function deletionStatus(): Promise<DeletionStatus | null> {
    const answer = await read(DELETE_PATH)
    // A 404 is the normal answer when nothing was requested, so it must be caught before bodyOf
    // throws.
    if (answer.status === 404) return null
    const body = bodyOf(answer)
    return {
      request: deletionRequestFrom(body.request),
      owner_of: listOf(body.owner_of).map((practice) => ({ name: textOf(recordOf(practice).name) })),
    }
  }

  async function closeStatus(): Promise<CloseRequest | null> {
    const answer = await read(CLOSE_PATH)
    // Here a 401 counts as no request as well, while other failures still throw.
    return answer.status === 404 || answer.status === 401 ? null : closeRequestFrom(bodyOf(answer).request)
  }

  return {
    deletionStatus,
    requestDeletion: () => submit(DELETE_PATH, { confirm: 'DELETE' }, deletionRequestFrom),
    closeStatus,
    requestClose: (confirmName: string) => submit(CLOSE_PATH, { confirm_name: confirmName }, closeRequestFrom),
  }
}
