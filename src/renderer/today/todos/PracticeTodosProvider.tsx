import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { useOnPathChange } from '#renderer/today/useOnPathChange.ts'

import { refreshTodos, usePracticeTodos } from './usePracticeTodos.ts'

/** Keeps the to-dos fresh for Today and the sidebar, whichever page is open. */
export function PracticeTodosProvider({ children }: PartProps['PracticeTodosProvider']) {
  usePracticeTodos({ signals: ['practice-todos', 'line'], pageEvents: ['kivo:practice-todos-stale'] })
  useOnPathChange(refreshTodos)
  return children
}
