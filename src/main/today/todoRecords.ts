/*
 * Reads the service's to-do answer into typed items with counts, and can add one item that is
 * known locally. Rows without an id or title go first, then repeated ids, then link requests that
 * a newer one replaces. Counts the service doesn't give are taken from the items left after that,
 * so the filtering has to come before the counting.
 */
import type { PracticeTodo, PracticeTodoAction, PracticeTodosResult } from '#shared/practice/practiceTodos.ts'
import { listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const KEY_BACKUP_CHANGED_ID = 'key_backup_changed'

/** Only this computer can know that the recovery code was changed elsewhere. */
const KEY_BACKUP_CHANGED: PracticeTodo = {
  id: KEY_BACKUP_CHANGED_ID,
  kind: 'key_backup_changed',
  severity: 'info',
  audience: 'personal',
  title: 'Type your new recovery code',
  detail: 'It changed on another device. Type it here to keep this computer backed up.',
  compact: { title: 'Type your new recovery code', detail: 'It changed on another device.', label: 'Type code' },
  action: { kind: 'confirm_recovery_code', target: null, label: 'Type code' },
  secondary: null,
  created_at: null,
  data: {},
}

/**
 * An action lacking its kind or label is dropped whole, while a missing target is allowed.
 */
function actionFromApi(value: unknown): PracticeTodoAction | null {
  const action = recordOf(value)
  const [kind, label] = [textOrNull(action.kind), textOrNull(action.label)]
  return kind && label ? { kind, target: textOrNull(action.target), label } : null
}

function todoFromApi(value: unknown): PracticeTodo | null {
  const row = recordOf(value)
  const [id, title] = [textOrNull(row.id), textOrNull(row.title)]
  // Repeats are found by the id, so a made-up one could hide or double a row; such rows are left
  // out instead.
  if (!id || !title) return null
  const kind = textOrNull(row.kind) ?? 'unknown'
  const detail = textOf(row.detail)
  const compact = recordOf(row.compact)
  // Nothing but a problem with 911 may look like an emergency.
  const severities = kind.startsWith('e911') ? (['urgent', 'info'] as const) : (['info'] as const)
  // A severity that the kind doesn't allow becomes attention: urgent stays for e911_missing but
  // not for texting_paused. An audience other than personal counts as practice.
  return {
    id,
    kind,
    severity: oneOf(severities, row.severity) ?? 'attention',
    audience: row.audience === 'personal' ? 'personal' : 'practice',
    title,
    detail,
    compact: {
      title: textOrNull(compact.title) ?? title,
      detail: textOrNull(compact.detail) ?? detail,
      label: textOrNull(compact.label),
    },
    action: actionFromApi(row.action),
    secondary: actionFromApi(row.secondary),
    created_at: textOrNull(row.created_at),
    data: recordOf(row.data),
  }
}

/**
 * Requester, title and detail together stand for one computer. JSON keeps the parts apart, so "a"
 * with "bc" doesn't equal "ab" with "c". Other kinds give null and are never superseded.
 */
const deviceOf = ({ kind, title, detail, data }: PracticeTodo) =>
  kind === 'link_request' ? JSON.stringify([data.requester_sub, title, detail]) : null

/** Whoever signs out and in again while they wait asks anew, and nobody can approve the request before that. */
function isSuperseded(todo: PracticeTodo, index: number, all: readonly PracticeTodo[]): boolean {
  const device = deviceOf(todo)
  const askedAt = todo.created_at ?? ''
  // Comparing the times as text gives their order as long as they are written in the same ISO
  // form; a request without a time counts as the oldest. On a tie the later row wins, so two equal
  // requests can't remove each other and one always stays.
  return all.some((other, at) => {
    const otherAskedAt = other.created_at ?? ''
    return (
      device !== null &&
      deviceOf(other) === device &&
      (otherAskedAt > askedAt || (otherAskedAt === askedAt && at > index))
    )
  })
}

export function toPracticeTodosResult(value: unknown): PracticeTodosResult {
  const body = recordOf(value)
  const items = listOf(body.items)
    .flatMap((item) => todoFromApi(item) ?? [])
    .filter(({ id }, index, all) => all.findIndex((other) => other.id === id) === index)
    .filter((todo, index, all) => !isSuperseded(todo, index, all))
  // A count from the service wins even where it differs from the rows listed. Zero is accepted as
  // given; a negative or missing number is not.
  const count = (name: string, counts: (todo: PracticeTodo) => boolean) => {
    const given = numberOrNull(recordOf(body.counts)[name])
    return given !== null && given >= 0 ? given : items.filter(counts).length
  }
  return {
    available: true,
    items,
    counts: {
      practice: count('practice', ({ audience }) => audience === 'practice'),
      personal: count('personal', ({ audience }) => audience === 'personal'),
      total: count('total', () => true),
      urgent: count('urgent', ({ severity }) => severity === 'urgent'),
    },
    generated_at: textOrNull(body.generated_at),
  }
}

export function withKeyBackupChanged(result: PracticeTodosResult): PracticeTodosResult {
  if (!result.available) return result
  const { items, counts } = result
  // Any of these already tells the person about the backup, so neither the list nor the counts
  // change.
  const isCovered = items.some(
    ({ id, kind }) => id === KEY_BACKUP_CHANGED_ID || kind === 'recovery_code_missing' || kind === 'key_backup_off',
  )
  if (isCovered) return result
  // The counts are raised and not recounted, because the service's numbers may exceed the rows: a
  // total of 7 becomes 8 even with two items listed. The item is personal and not urgent, so the
  // other counts stay.
  return {
    ...result,
    items: [...items, KEY_BACKUP_CHANGED],
    counts: { ...counts, personal: counts.personal + 1, total: counts.total + 1 },
  }
}
