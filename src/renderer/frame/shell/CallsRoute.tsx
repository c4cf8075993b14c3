/*
 * Chooses between the calls page, a retry and the "no line" page by the lines the shell knows.
 * Known lines open the calls even if their last refresh failed.
 */
import { useNavigate } from 'react-router'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLineAdmins } from '#renderer/data/practice/useLineAdmins.ts'
import { LoadError } from '#ui/states/LoadError.tsx'
import { NoLineState } from '#ui/states/NoLineState.tsx'

import type { ShellProps } from './feature.ts'
import { ShellPage } from './ShellPage.tsx'

/** The calls, or what someone without a line can do about it. */
export function CallsRoute({ shell }: { shell: ShellProps }) {
  const navigate = useNavigate()
  const { admin, knownLines, linesStatus, onLinesChanged } = shell
  const without = kivoConfig.practiceScope && knownLines.length === 0
  // Hooks can't be skipped, so the flag tells it whether the names are needed.
  const adminNames = useLineAdmins(without && !admin)
  // Has to come first: an empty list of unknown status may just be a failed read.
  if (without && linesStatus === 'unknown') return <LoadError what="lines" onRetry={onLinesChanged} />
  if (without) return <NoLineState admin={admin} adminNames={adminNames} onOpenLines={() => void navigate('/lines')} />
  return <ShellPage name="CallsPage" shell={shell} address={{}} />
}
