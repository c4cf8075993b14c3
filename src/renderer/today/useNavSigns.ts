import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import { useClosedLines } from '#renderer/lines/closed/useClosedLines.ts'

import { useNeedYou } from './needYou/useNeedYou.ts'
import { navDot, serverOwnsSystemRows, usePracticeTodos } from './todos/usePracticeTodos.ts'

export function useNavSigns(shell: ShellProps): NavSigns {
  const { counts, shut } = useNeedYou()
  const { all, calls } = counts
  const unread = shut ? 'tint' : undefined
  const todos = usePracticeTodos()
  const closed = useClosedLines(shell)
  const closedCount = serverOwnsSystemRows(todos) ? 0 : closed.rows.length
  return {
    counts: { dashboard: all + closedCount, calls },
    dots: { dashboard: navDot(todos), calls: unread, messages: unread },
  }
}
