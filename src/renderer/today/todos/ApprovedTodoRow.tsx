/*
 * Shows a device approved a moment ago, with a link to take the approval back. Removal runs inside
 * the confirmation dialog, and the row is hidden only after the dialog reports success. The store
 * and the to-do list are then brought up to date, in that order.
 */
import { andReload } from '#renderer/data/reading/queryClient.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { ApprovedDeviceRow } from './todoRules.ts'
import { hideApproved, refreshTodos } from './usePracticeTodos.ts'

/**
 * One's own device is signed out through the profile, a colleague's through the team, which also
 * needs their user id. If the needed id is missing, it throws rather than letting the caller hide
 * a device that still has access.
 */
async function removeDevice({ ownDevice, requesterSub, deviceId }: ApprovedDeviceRow): Promise<void> {
  const { profile, team } = window.kivo
  // Approved anew, a device that only lost its keys would get those of its lines, but neither contacts nor forms.
  if (deviceId && ownDevice) await profile.signOutDevice(deviceId)
  else if (deviceId && requesterSub) await team.removeMemberDevice(requesterSub, deviceId)
  else throw new Error('Remove it from Settings › Team instead.')
}

export function ApprovedTodoRow({ row, removable }: { row: ApprovedDeviceRow; removable: boolean }) {
  const confirm = useConfirm()
  const label = `Remove ${row.deviceLabel}`

  async function remove() {
    const removed = await confirm({
      title: row.ownDevice ? `Remove your ${row.deviceLabel}?` : `Remove this ${row.deviceLabel}?`,
      text: row.ownDevice
        ? 'It stops getting calls and texts and has to be approved again.'
        : 'It stops getting calls and texts and is signed out. They can ask again from it.',
      confirmLabel: label,
      cancelLabel: 'Keep it',
      danger: true,
      run: () => andReload(['today', 'todos'], removeDevice(row)),
    })
    if (!removed) return
    // Marks the stored row before the list is read again, so the device is already out of sight
    // when the new list arrives.
    hideApproved(row.id)
    await refreshTodos()
  }

  return (
    <TaskRow
      icon={CheckIcon}
      tone="done"
      title={row.title}
      detail={row.detail}
      actions={removable && <LinkButton onClick={() => void remove()}>{label}</LinkButton>}
    />
  )
}
