/*
 * Shows the devices that a team member uses and lets the viewer remove them one at a time. Picking
 * a device swaps the list for a question about it, so the two never show together. Leaving the
 * question, by removing or by cancelling, leads back to the list and reads it again, while the
 * parent hears of the removal through onRemoved and words the message.
 */
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { DeviceRemoval, MemberDevice, TeamMember } from '#shared/team/team.ts'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { errText } from '#ui/errText.ts'
import { MonitorIcon, SmartphoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useNow } from '#ui/useNow.ts'

import { deviceDetail, deviceTitle, isPhone, removeBullets } from './deviceWords.ts'
import { teamErrorText } from './teamFailure.ts'
import { firstNameOf, memberName } from './teamWords.ts'

interface DevicesModalProps {
  member: TeamMember
  onClose: () => void
  onRemoved: (title: string, removal: DeviceRemoval) => void
}

export function DevicesModal({ member, onClose, onRemoved }: DevicesModalProps) {
  const now = useNow().getTime()
  // Null shows the list; a device shows the question about removing it.
  const [removing, setRemoving] = useState<MemberDevice | null>(null)
  const { user_id: userId } = member
  const first = firstNameOf(member)
  const title = `${memberName(member)}’s devices`
  // The user id is part of the key, so that one member's devices aren't taken for another's.
  const devices = useLoad({
    key: ['practice', 'memberDevices', userId],
    load: () => window.kivo.team.memberDevices(userId),
  })

  // This return must stay below the hooks, as React needs the same ones to run at each render.
  if (removing) {
    return (
      <DangerDialog
        key={removing.device_id}
        title={`Remove ${deviceTitle(removing)}?`}
        lede={`Use this when ${first} lost it or doesn’t use it any more.`}
        bullets={removeBullets(removing, first)}
        keepLabel="Cancel"
        confirmLabel="Remove device"
        errorText={teamErrorText}
        run={async () => {
          const removal = await window.kivo.team.removeMemberDevice(userId, removing.device_id)
          // Reached only if the call above succeeded; when it throws, the parent hears nothing.
          onRemoved(deviceTitle(removing), removal)
        }}
        onDone={() => {
          setRemoving(null)
          void devices.reload()
        }}
        onClose={() => {
          // Reads the list again even here, since a try that ended in an error may still have
          // reached the service.
          setRemoving(null)
          void devices.reload()
        }}
      />
    )
  }
  // The parts below are tested one by one, not as alternatives, so a stale load that still has
  // data shows its alert above the list. The text for no devices needs a loaded, empty array;
  // undefined data doesn't bring it up.
  return (
    <Dialog key="list" title={title} action={{ label: 'Done', onClick: onClose }} cancelLabel={null} onClose={onClose}>
      {devices.loading && <SkeletonList rows={2} label="Loading devices" />}
      {(devices.failed || devices.stale) && (
        <p role="alert">
          {errText(devices.error, 'Couldn’t load their devices.')}{' '}
          <LinkButton onClick={() => void devices.reload()}>Try again</LinkButton>
        </p>
      )}
      {devices.data?.length === 0 && <p>{first} isn’t signed in on any device.</p>}
      {devices.data && devices.data.length > 0 && (
        <ul className="kivo-team__devices" aria-label={title}>
          {devices.data.map((device) => (
            <li key={device.device_id}>
              {isPhone(device) ? <SmartphoneIcon size={20} /> : <MonitorIcon size={20} />}
              <div>
                <strong>{deviceTitle(device)}</strong>
                <p>{deviceDetail(device, now)}</p>
              </div>
              <LinkButton label={`Remove ${deviceTitle(device)}`} tone="urgent" onClick={() => setRemoving(device)}>
                Remove…
              </LinkButton>
            </li>
          ))}
        </ul>
      )}
    </Dialog>
  )
}
