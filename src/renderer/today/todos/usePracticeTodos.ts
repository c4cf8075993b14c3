import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import type { LiveOptions } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import type { PracticeTodo } from '#shared/practice/practiceTodos.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { useNow } from '#ui/useNow.ts'

import type { ApprovedDeviceRow } from './todoRules.ts'

const KEY = ['today', 'todos'] as const
const NONE: PracticeTodo[] = []
/** A device approved by mistake is removed within moments; later there is Settings › Team. */
const APPROVED_MS = 10 * MINUTE_MS
/** Rows whose device was removed stay here, so that its earlier requests don't come back. */
const approvedRows = createStore<(ApprovedDeviceRow & { at: number; isRemoved?: boolean })[]>([])

export const refreshTodos = () => reloadQueries(KEY)
export const hideApproved = (id: string) =>
  approvedRows.set((rows) => rows.map((row) => (row.id === id ? { ...row, isRemoved: true } : row)))
export const noteApproved = (row: ApprovedDeviceRow) =>
  approvedRows.set((rows) => [...rows.filter(({ id }) => id !== row.id), { ...row, at: Date.now() }])

async function isGone({ ownDevice, requesterSub, deviceId }: ApprovedDeviceRow): Promise<boolean> {
  const { profile, team, users } = window.kivo
  if (!ownDevice && (await users.list()).every(({ user_id }) => user_id !== requesterSub)) return true
  const devices = ownDevice ? await profile.devices() : requesterSub && (await team.memberDevices(requesterSub))
  return !!devices && !!deviceId && devices.every(({ device_id }) => device_id !== deviceId)
}

/** A device may be removed anywhere, and its owner may leave. Only admins may read a colleague's devices. */
async function hideGone(): Promise<void> {
  for (const row of approvedRows.get())
    if (!row.isRemoved && (await isGone(row).catch(() => false))) hideApproved(row.id)
}

function readTodos() {
  void hideGone()
  return withTimeout(window.kivo.practiceTodos.list())
}

/** Whoever asked twice from a device has one request left after its approval, which leads nowhere. */
const isLeftOver = (
  { kind, data, created_at }: PracticeTodo,
  approved: readonly { deviceId: string | null; at: number }[],
) =>
  kind === 'link_request' &&
  approved.some(({ deviceId, at }) => deviceId && deviceId === data.device_id && !(Date.parse(created_at ?? '') > at))

/** The provider keeps this live; other callers share its result. A failed load keeps the last items. */
export function usePracticeTodos(live?: LiveOptions) {
  const now = useNow().getTime()
  const { data, failed, stale } = useLoad({ key: KEY, load: readTodos, live })
  const approved = useStore(approvedRows)
  const items = data?.available ? data.items : NONE
  return {
    status: !data ? ('unknown' as const) : data.available ? ('available' as const) : ('unavailable' as const),
    items: approved.length > 0 ? items.filter((todo) => !isLeftOver(todo, approved)) : items,
    failed: failed || stale,
    approved: approved.filter(({ at, isRemoved }) => !isRemoved && at > now - APPROVED_MS),
  }
}

export type PracticeTodos = ReturnType<typeof usePracticeTodos>

/** The service's list then covers closed lines and 911 addresses, so the screens make no rows of their own for those. */
export const serverOwnsSystemRows = ({ status }: PracticeTodos): boolean => status === 'available'

const hasUrgentTodo = ({ items }: PracticeTodos): boolean => items.some(({ severity }) => severity === 'urgent')

export function navDot(todos: PracticeTodos): 'coral' | 'tint' | undefined {
  if (hasUrgentTodo(todos)) return 'coral'
  return todos.items.some(({ severity }) => severity === 'attention') ? 'tint' : undefined
}
