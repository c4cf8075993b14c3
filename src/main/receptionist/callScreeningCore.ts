/*
 * Loads and saves a line's call screening settings at the service, normalizing them in both
 * directions. Reading and saving share one ask, which turns failures into errors under the tag of
 * the caller and lets a single kind of 404 through.
 */
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { linePath } from '#main/core/api/paths.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import {
  normalizeScreeningConfig,
  normalizeScreeningState,
  type ScreeningConfig,
  type ScreeningState,
} from '#shared/calls/callScreening.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { errorCodeIn, isRecordObject, recordOf } from '#shared/values/read.ts'

/**
 * Ids that are empty or begin with local_ are unknown to the service and must not be sent.
 */
const isStored = (id: string) => id !== '' && !id.startsWith('local_')

/** How a line asks new callers who they are before it rings. The service keeps the settings and does the asking. */
export function createCallScreening({ request }: { request: ApiRequest }) {
  async function ask(lineId: string, tag: string, call: ServiceCall): Promise<ServiceAnswer> {
    const answer = await request(linePath(lineId, '/call-screening'), call)
    if (errorCodeIn(answer.data) === 'NO_SESSION') throw new Error(apiErrorText('call_screening_failed', 401, null))
    // A 404 without an error code means that nothing is there to read. With a code it is a
    // failure, and when saving, even a bare 404 throws.
    const isMissing = answer.status === 404 && !errorCodeIn(answer.data)
    if (answer.outcome === 'done' || (isMissing && !call.method)) return answer
    throw asApiError(tag, answer)
  }

  return {
    get: async (lineId: string): Promise<ScreeningState | null> => {
      const { outcome, data } = await ask(lineId, 'call_screening_get_failed', { usable: isRecordObject })
      // The only answer that gets here without being done is that bare 404.
      return outcome === 'done' ? normalizeScreeningState(data) : null
    },
    save: async (lineId: string, given: ScreeningConfig): Promise<ScreeningConfig> => {
      const config = normalizeScreeningConfig(given)
      // A category without an id is new to the service, which answers with the id that it gave.
      const categories = config.categories.map(({ id, ...category }) => (isStored(id) ? { id, ...category } : category))
      const call = { method: 'PUT', body: { config: { ...config, categories } }, repeatable: true }
      const { data } = await ask(lineId, 'call_screening_save_failed', call)
      const stored = recordOf(data).config
      // The stored version carries the new ids; without it, the normalized input is returned with
      // its local ids.
      return isRecordObject(stored) ? normalizeScreeningConfig(stored) : config
    },
  }
}
