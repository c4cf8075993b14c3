import { createSignedInRequest } from '#main/core/signedInRequest.ts'

import type { ApiResponse, CallOptions } from './makeClient.ts'

type Played = ApiResponse | Error
type Route = Played | ((call: CallOptions) => Played | Promise<Played>)

export const gives = (data: unknown): ApiResponse => ({ status: 200, data })
export const refuses = (status: number, code = 'REFUSED', message = ''): ApiResponse => ({
  status,
  data: { error: { code, message } },
})

/**
 * The signed-in request over a service that a test plays: "GET /lines?x=1" and its answer, or the error of a request
 * without one. What the table doesn't name answers 404. The table may change while the test runs.
 */
export function createTestRequest(routes: Record<string, Route>) {
  const seen: { path: string; body?: unknown }[] = []
  const request = createSignedInRequest({
    token: async () => 'token',
    client: async (target, call = {}) => {
      const path = `${call.method ?? 'GET'} ${target}`
      seen.push(call.body === undefined ? { path } : { path, body: call.body })
      const route = routes[path] ?? refuses(404, 'ROUTE_NOT_FOUND')
      const answer = typeof route === 'function' ? await route(call) : route
      if (answer instanceof Error) throw answer
      return answer
    },
  })
  return { request, seen, paths: () => seen.map(({ path }) => path) }
}
