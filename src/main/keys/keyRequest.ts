import type { ApiResponse } from '#main/core/api/makeClient.ts'

/** One signed-in call: status 0 when no answer came, 401 when nobody is signed in. */
export type KeyRequest = (path: string, call?: { method?: string; body?: unknown }) => Promise<ApiResponse>

/**
 * Whether a response is inconclusive, so that an empty result proves nothing. Refusals and the legal hold are
 * conclusive.
 */
export const isInconclusive = ({ status }: ApiResponse): boolean =>
  status === 0 || (status >= 400 && ![403, 404, 409, 428].includes(status))
