import { andReload } from '#renderer/data/reading/queryClient.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { ApprovedDeviceRow } from './todoRules.ts'
import { hideApproved, refreshTodos } from './usePracticeTodos.ts'

const NOT_FROM_HERE = 'Remove it from Settings › Team instead.'

async function removeDevice({ ownDevice, requesterSub, deviceId }: ApprovedDeviceRow): Promise<void> {
  const { deviceLinks, team } = window.kivo
  if (!deviceId) throw new Error(NOT_FROM_HERE)
  if (ownDevice) {
    const links = (await deviceLinks.list()).filter((link) => link.device_id === deviceId && link.status === 'active')
    // Revoking nothing must not look like a removal.
    if (links.length === 0) throw new Error(NOT_FROM_HERE)
    await Promise.all(links.map(({ link_id }) => deviceLinks.revoke(link_id)))
  } else if (requesterSub) await team.removeMemberDevice(requesterSub, deviceId)
  else throw new Error(NOT_FROM_HERE)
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
