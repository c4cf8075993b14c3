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
 * A fake `signedInRequest`. The table maps "GET /lines?x=1" to a response or a network error; anything else gets 404.
 * It may change during the test.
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
