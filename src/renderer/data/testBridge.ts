/*
 * Stubs the global `kivo` with two layers of proxies. Reading an area builds it on first use from
 * the methods the test gave, and reading a method the test left out creates a default for it.
 * Listeners registered through the defaults land in one map, keyed like `session.onLocked`, and
 * `push` calls them from there.
 */
import { vi } from 'vitest'

import type { KivoBridge } from '#shared/ipcChannels/index.ts'

type Played = { [Area in keyof KivoBridge]?: Partial<KivoBridge[Area]> }
type Listener = (...values: unknown[]) => void

/**
 * Installs a fake `window.kivo`. Calls that the test doesn't provide reject with NOT_PLAYED; events fire when the test
 * pushes them. `vi.unstubAllGlobals` removes it.
 */
export function playKivo(played: Played) {
  const listeners = new Map<string, Set<Listener>>()

  function areaOf(name: string, own: Record<string, unknown> = {}) {
    const made: Record<string, unknown> = { ...own }
    return new Proxy(made, {
      // `??=` stores the default, so repeated reads return the same function. A subscription
      // method that the test provides itself bypasses the map, so `push` doesn't reach its
      // listeners.
      get: (_target, method: string) =>
        (made[method] ??= /^on[A-Z]/.test(method)
          ? (listener: Listener) => {
              const heard = listeners.get(`${name}.${method}`) ?? new Set()
              listeners.set(`${name}.${method}`, heard.add(listener))
              return () => void heard.delete(listener)
            }
          : () => Promise.reject(new Error('NOT_PLAYED'))),
    })
  }

  const areas: Record<string, unknown> = {}
  const own = played as Record<string, Record<string, unknown>>
  vi.stubGlobal('kivo', new Proxy(areas, { get: (_target, name: string) => (areas[name] ??= areaOf(name, own[name])) }))

  return {
    /** `push('session', 'onLocked', 'idle_timeout')` */
    push: <Area extends keyof KivoBridge>(
      area: Area,
      method: keyof KivoBridge[Area] & string,
      ...values: unknown[]
    ) => {
      // Without a listener this does nothing.
      for (const listener of listeners.get(`${area}.${method}`) ?? []) listener(...values)
    },
  }
}
