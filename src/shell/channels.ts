import type { DesktopShell, ShellPage } from './api.ts'

type Handler = Parameters<DesktopShell['handle']>[1]

/** What the pages' bridges reach: one handler answers a channel, any number may listen to it. */
export function createChannels() {
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Set<Handler>>()

  return {
    handle: (channel: string, handler: Handler): void => {
      if (handlers.has(channel)) throw new Error(`Two handlers for ${channel}`)
      handlers.set(channel, handler)
    },
    listen: (channel: string, listener: Handler) => {
      const heard = listeners.get(channel) ?? new Set()
      listeners.set(channel, heard.add(listener))
      return () => void heard.delete(listener)
    },
    receive: (page: ShellPage, channel: string, values: unknown[], wantsAnswer: boolean): unknown => {
      const from = { page, url: page.url }
      if (!wantsAnswer) {
        for (const listener of listeners.get(channel) ?? []) {
          // Nobody waits for an answer that could tell of it.
          try {
            listener(from, ...values)
          } catch (error) {
            console.error(error)
          }
        }
        return null
      }
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return handler(from, ...values)
    },
  }
}
