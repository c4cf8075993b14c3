/*
 * Draws one group of to-dos: those that can wait, or those that can't, together with recently
 * approved devices. At most one request per group is open for approval, and its row is swapped for
 * the approval form. Approving puts a row in the shared store at the same position, then closes
 * the form and refreshes the list. Folding applies to the merged rows, so approved devices take up
 * places too.
 */
import { useState } from 'react'

import { TodayCard } from '#renderer/today/TodayCard.tsx'
import type { PracticeTodo } from '#shared/practice/practiceTodos.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { ApprovedTodoRow } from './ApprovedTodoRow.tsx'
import { ApproveInline } from './ApproveInline.tsx'
import { TodoRow, type TodoRowProps } from './TodoRow.tsx'
import {
  approvedRow,
  canRemoveApproved,
  canWait,
  COLLAPSED_ROWS,
  mergeApproved,
  showMoreLabel,
  todosGroupTitle,
  type GroupRow,
} from './todoRules.ts'
import { noteApproved, refreshTodos, type PracticeTodos } from './usePracticeTodos.ts'

interface PracticeTodosGroupProps extends Pick<TodoRowProps, 'onNavigate' | 'reopenLine'> {
  todos: PracticeTodos
  /** Those that can wait stand in a group of their own, below the day. */
  later: boolean
  admin: boolean
}

export function PracticeTodosGroup({ todos, later, admin, ...actions }: PracticeTodosGroupProps) {
  const items = todos.items.filter((todo) => canWait(todo) === later)
  // Approved devices belong to the group that can't wait, because link requests aren't among the
  // kinds that can. Without this check they would appear in both groups.
  const approved = later ? [] : todos.approved
  const [expanded, setExpanded] = useState(false)
  // Kept here, because the service's list drops the request before the approval's response is in.
  const [approving, setApproving] = useState<PracticeTodo | null>(null)
  // A request that has left the list is put back in front while its form is open. Otherwise the
  // form would unmount before onAnswered could record the approval.
  const listed = approving && !items.some(({ id }) => id === approving.id) ? [approving, ...items] : items
  const rows = mergeApproved(listed, approved)
  if (rows.length === 0) return null

  // A request open beyond the first three rows unfolds the group, so its form isn't cut off. With
  // nothing open findIndex gives -1, and expanded alone decides.
  const showsAll =
    expanded || rows.findIndex((row) => row.type === 'todo' && row.todo.id === approving?.id) >= COLLAPSED_ROWS
  const toggleLabel = showMoreLabel(rows.length, showsAll)

  function renderRow(row: GroupRow, index: number) {
    if (row.type === 'approved')
      return (
        <ApprovedTodoRow key={row.approved.id} row={row.approved} removable={canRemoveApproved(row.approved, admin)} />
      )
    const { todo } = row
    if (todo.id !== approving?.id)
      return <TodoRow key={todo.id} todo={todo} onApprove={() => setApproving(todo)} {...actions} />
    function answered(answer: 'approve' | 'deny') {
      // The index is the row's place among the merged rows, so the approved device appears where
      // its request stood. Refusals leave no row behind.
      if (answer === 'approve') noteApproved(approvedRow(todo, index))
      setApproving(null)
      void refreshTodos()
    }
    return <ApproveInline key={todo.id} todo={todo} onCancel={() => setApproving(null)} onAnswered={answered} />
  }

  // Title and count come from the to-dos alone. A group holding just approved devices still shows,
  // but without a number.
  return (
    <TodayCard title={todosGroupTitle(items)} note={items.length > 0 && items.length}>
      <ul>{(showsAll ? rows : rows.slice(0, COLLAPSED_ROWS)).map(renderRow)}</ul>
      {toggleLabel && (
        <LinkButton expanded={showsAll} onClick={() => setExpanded(!showsAll)}>
          {toggleLabel}
        </LinkButton>
      )}
    </TodayCard>
  )
}
