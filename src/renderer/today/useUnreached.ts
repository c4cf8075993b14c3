import { useLoad } from '#renderer/data/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { linesOfOthers } from '#shared/lines.ts'
import type { UnreachedByGroup } from '#shared/messages.ts'

const KEY = ['today', 'unreached'] as const

const NONE: UnreachedByGroup[] = []

export type Unreached = ReturnType<typeof useUnreached>

/** Group texts that carriers refused for some people. They may come to a closed door, so somebody calls them. */
export function useUnreached({ admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>) {
  const {
    data = NONE,
    loading,
    failed,
    stale,
    reload,
  } = useLoad({
    key: KEY,
    load: () => window.kivo.messages.unreachedByGroups(),
    live: { signals: ['sms', 'calls'], pollMs: false },
  })
  const others = linesOfOthers(knownLines, admin)
  return {
    groups: data.filter(({ line_id }) => !others.has(line_id)),
    loading,
    failed: failed || stale,
    markDone: async ({ ids }: UnreachedByGroup) => {
      await window.kivo.messages.markUnreachedDone(ids)
      await reload()
    },
  }
}
