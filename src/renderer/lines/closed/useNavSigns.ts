/*
 * Puts the number of lines still closed on the dashboard entry, none at zero.
 */
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'

import { useClosedLines } from './useClosedLines.ts'

export function useNavSigns(shell: ShellProps): NavSigns {
  return { counts: { dashboard: useClosedLines(shell).rows.length || undefined } }
}
