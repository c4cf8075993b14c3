import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import type { UnreachedByText } from '#shared/messages/messages.ts'

import { useLeftOut, type UntoldVisit } from './useLeftOut.ts'

const KEY = ['today', 'unreached'] as const

const NONE: UnreachedByText[] = []

export interface UnreachedGroup extends UnreachedByText {
  /** Of a group text that cancelled visits. Not all of these clients have a phone. */
  visits?: UntoldVisit[]
}

export type Unreached = ReturnType<typeof useUnreached>

/** Texts that didn't reach some people. They may come to a closed door, so somebody calls them. */
export function useUnreached({ admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>) {
  const {
    data = NONE,
    loading,
    failed,
    stale,
    reload,
  } = useLoad({
    key: KEY,
    load: () => window.kivo.messages.unreachedByTexts(),
    live: { signals: ['sms', 'calls', 'people'], pollMs: false },
  })
  const leftOut = useLeftOut(knownLines)
  const others = linesOfOthers(knownLines, admin)
  const groups: UnreachedGroup[] = [...data, ...leftOut.groups]
  return {
    groups: groups.filter(({ line_id }) => !others.has(line_id)),
    paused: leftOut.paused,
    loading: loading || leftOut.loading,
    failed: failed || stale || leftOut.failed,
    markDone: async ({ ids, visits }: UnreachedGroup) => {
      if (visits) return leftOut.markDone(ids)
      await window.kivo.messages.markTextsDone(ids)
      await reload()
    },
  }
}
