import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import { useClosedLines } from '#renderer/lines/closed/useClosedLines.ts'
import { useNow } from '#ui/useNow.ts'

import { useNeedYou } from './needYou/useNeedYou.ts'
import { useWaitlistOpenings } from './needYou/useWaitlistOpenings.ts'
import { navDot, serverOwnsSystemRows, usePracticeTodos } from './todos/usePracticeTodos.ts'
import { useInquiries } from './useInquiries.ts'
import { useLostNumbers } from './useLostNumbers.ts'
import { useUnreached } from './useUnreached.ts'

export function useNavSigns(shell: ShellProps): NavSigns {
  const { counts, shut } = useNeedYou()
  const { all, calls } = counts
  const unread = shut ? 'tint' : undefined
  const todos = usePracticeTodos()
  const closed = useClosedLines(shell)
  const inquiries = useInquiries().forms.length
  const openings = useWaitlistOpenings(useNow().getTime()).rows.length
  const lost = useLostNumbers(shell.admin).length
  const { refused, absences, paused } = useUnreached(shell)
  const closedCount = serverOwnsSystemRows(todos) ? 0 : closed.rows.length
  return {
    counts: {
      dashboard: all + closedCount + lost + inquiries + openings + refused.length + absences.length + paused.length,
      calls,
    },
    dots: { dashboard: navDot(todos), calls: unread, messages: unread },
  }
}
