import type { ApiRequest, ServiceCall } from '#main/core/signedInRequest.ts'
import { recordOf } from '#shared/values/read.ts'

import { bodyOrThrow, type Failing } from './bodyOrThrow.ts'

export interface AskDeps {
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<unknown>
}

/** One request to the service: resolves with the body on success, or throws the error that the screen shows. */
export function createAsk({ request, requireSession }: AskDeps) {
  return async (path: string, tag: string, failing: Failing, call?: ServiceCall): Promise<unknown> => {
    await requireSession()
    return bodyOrThrow(tag, await request(path, call), failing)
  }
}

/** Unwraps the record from the envelope that most responses use. */
export const recordIn = (body: unknown): unknown => recordOf(body).data ?? null
