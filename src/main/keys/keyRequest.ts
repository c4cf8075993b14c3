import type { ApiResponse } from '#main/core/api/makeClient.ts'

/** One signed-in call: status 0 when no answer came, 401 when nobody is signed in. */
export type KeyRequest = (path: string, call?: { method?: string; body?: unknown }) => Promise<ApiResponse>

/**
 * Whether an answer leaves it open what there is, so that nothing read is not nothing there. Refusals settle it, and so
 * does the legal hold, which the person ends by accepting.
 */
export const leavesOpen = ({ status }: ApiResponse): boolean =>
  status === 0 || (status >= 400 && ![403, 404, 409, 428].includes(status))
