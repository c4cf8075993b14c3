/*
 * Lists where the account is signed in and lets the user approve a waiting device or remove
 * others. One polled load feeds the rows and the count of other devices, and deviceRowText
 * supplies the words, tone and action of each row. Removals go through confirmRemoval, approvals
 * through ApproveDeviceModal. Both read the list again afterwards instead of editing it here.
 */
import { useState } from 'react'

import './deviceList.css'
import { CardLabel, RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { AccountDevice } from '#shared/account/account.ts'
import { plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm, type ConfirmOptions } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { ApproveDeviceModal } from './ApproveDeviceModal.tsx'
import { DeviceIcon } from './DeviceIcon.tsx'
import { deviceRowText } from './deviceWords.ts'

/**
 * Keyed by the tone from deviceRowText; a neutral row gets no class.
 */
const TONE_CLASS = { ok: 'kivo-device-list__ok', waiting: 'kivo-device-list__waiting', neutral: undefined }
/** People open this page first and then sign in on the other device. */
const POLL_MS = 15_000

export function DeviceList() {
  const saved = useSaved()
  const confirm = useConfirm()
  const now = useNow().getTime()
  // The device whose approval dialog is open, or null for none. It holds the device itself, so a
  // poll that drops the row doesn't close the dialog.
  const [approving, setApproving] = useState<AccountDevice | null>(null)
  const devices = useLoad({
    key: ['account', 'devices'],
    load: () => window.kivo.profile.devices(),
    live: { pollMs: POLL_MS },
  })

  // Shared by both removals, which leave out `run` because it is built here. `finally` passes a
  // failure on, so the confirm dialog still learns of it, and saved() follows just when confirm
  // answers yes.
  async function confirmRemoval(question: Omit<ConfirmOptions, 'run'>, remove: () => Promise<unknown>) {
    // Also after a failure, since the request may have gone through.
    const run = () => remove().finally(() => void devices.reload())
    if (await confirm({ ...question, danger: true, run })) saved()
  }

  // Takes the title from the row, so the question names the device in the words the user has just
  // read.
  const removeOne = (device: AccountDevice, title: string) =>
    confirmRemoval(
      {
        title: `Remove ${title}?`,
        text: 'It is signed out, stops ringing, and erases what Kivo saved on it the next time it connects. To use it again, sign in there and approve it.',
        confirmLabel: 'Remove',
      },
      () => window.kivo.profile.signOutDevice(device.device_id),
    )

  // The count words the button and nothing more. signOutOthers gets no list, so the rows on screen
  // don't decide which devices are signed out.
  const removeOthers = (count: number) =>
    confirmRemoval(
      {
        title: 'Remove all other devices?',
        text: 'They are signed out, stop ringing, and erase what Kivo saved on them the next time they connect. This computer stays signed in.',
        confirmLabel: `Remove ${plural(count, 'device')}`,
      },
      () => window.kivo.profile.signOutOthers(),
    )

  function row(device: AccountDevice) {
    // Of the actions, the controls look at “approve” alone. Remove is there for each device except
    // this computer, which shows a tag instead.
    const { title, sub, tone, action } = deviceRowText(device, now)
    const controls = (
      <RowEnd>
        {action === 'approve' && <ActionButton onClick={() => setApproving(device)}>Approve</ActionButton>}
        <LinkButton onClick={() => void removeOne(device, title)}>Remove</LinkButton>
      </RowEnd>
    )
    return (
      <SettingsRow
        key={device.device_id}
        icon={<DeviceIcon platform={device.platform} />}
        label={title}
        description={<span className={TONE_CLASS[tone]}>{sub}</span>}
        control={device.current ? <StatusTag>This computer</StatusTag> : controls}
      />
    )
  }

  // A service without a device list.
  if (devices.data === null) return null
  // Data is undefined before the first answer, unlike the null above. It counts as 0 here, so the
  // button for the others waits for the list.
  const others = devices.data?.filter(({ current }) => !current).length ?? 0
  return (
    <>
      <CardLabel>Where you are signed in</CardLabel>
      <SettingsSection>
        <Loaded from={devices} what="devices" placeholder={<SkeletonList rows={1} />}>
          {(list) => list?.map(row)}
        </Loaded>
        {others > 0 && (
          <SettingsRow
            label={
              <LinkButton tone="urgent" onClick={() => void removeOthers(others)}>
                Remove all other devices
              </LinkButton>
            }
          />
        )}
      </SettingsSection>
      {approving && (
        <ApproveDeviceModal
          device={approving}
          onClose={() => setApproving(null)}
          onDone={() => {
            setApproving(null)
            // Without this the row could offer Approve until the next poll, up to 15 seconds
            // later.
            void devices.reload()
            saved()
          }}
        />
      )}
    </>
  )
}
