import type { IpcRegistry } from '#main/ipc/ipcRegistry.ts'

export type UpdateBlocker = 'call' | 'sending' | 'uploading'
type Work = Exclude<UpdateBlocker, 'call'>

/** A handler that never settles must not hold back updates for ever. */
const STALE_MS = 600_000

/** What a restart would interrupt, judged by the channel's name, such as "secureChat:sendMessage". */
export function blockerForChannel(channel: string): Work | null {
  if (/listSendable/i.test(channel)) return null
  if (/upload/i.test(channel)) return 'uploading'
  return /(?:^|[:a-z])send/i.test(channel) ? 'sending' : null
}

/** Counts the sends and uploads that the screens have started. */
export function createUpdateGuard(now: () => number = Date.now) {
  const running = new Map<number, { kind: Work; channel: string; since: number }>()
  let started = 0

  function begin(kind: Work, channel: string): () => void {
    const id = (started += 1)
    running.set(id, { kind, channel, since: now() })
    return () => void running.delete(id)
  }

  return {
    begin,
    blockers: (): Work[] => [
      ...new Set([...running.values()].filter(({ since }) => now() - since < STALE_MS).map(({ kind }) => kind)),
    ],
    channels: (): string[] => [...running.values()].map(({ channel }) => channel),
    /** Handlers registered from now on are counted. */
    install: (registry: IpcRegistry): void => {
      const { handle } = registry
      registry.handle = (channel, handler) => {
        const kind = blockerForChannel(channel)
        if (!kind) return handle(channel, handler)
        handle(channel, async (from, argument) => {
          const end = begin(kind, channel)
          try {
            return await handler(from, argument)
          } finally {
            end()
          }
        })
      }
    },
  }
}

export const updateGuard = createUpdateGuard()
