/*
 * Shows what rings for the signed-in person on this line, with a switch for each listed device and
 * a button that pauses or resumes their calls. The row for the computer only reports its state. A
 * switch first saves through window.kivo and then puts the result into the ringing load, which is
 * where the facts and so this list come from.
 */
import { Switch } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { COMPUTER_LABEL, myDevices, withDeviceRings, type ComputerRing } from '#renderer/lines/routing/whoRings.ts'
import { deviceKind } from '#shared/account/devices.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LaptopIcon, SmartphoneIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { PAUSE_HINT } from './LineBanners.tsx'
import type { LineFacts } from './useLineFacts.ts'

/**
 * Typed over ComputerRing, so TypeScript asks for a note here as soon as that type gains a state.
 */
const COMPUTER_NOTE: Record<ComputerRing, string> = {
  rings: 'rings through the line',
  line_closed: 'not while the line is closed',
  not_ringing: 'not right now · calls aren’t set to ring',
}

export interface MyDevicesProps {
  lineId: string
  facts: LineFacts
  onPause: () => void
  onResume: () => void
}

export function MyDevices({ lineId, facts, onPause, onResume }: MyDevicesProps) {
  const { ringing, ringingLoad, deviceId, computerRing, myCalls, paused } = facts
  // Shown while a device's request runs, so that a refusal takes back only that switch.
  const [wanted, setWanted] = useState<Record<string, boolean>>({})
  const toggle = useAction(
    async (id: string, rings: boolean) => {
      // Has to come before the request: while the device is busy its switch shows this value. For
      // a device that rings, switching it off shows off at once; if the save fails, the record was
      // never touched, and the switch goes back to on when the device is no longer busy.
      setWanted((all) => ({ ...all, [id]: rings }))
      await window.kivo.lineControls.setDeviceRings(lineId, id, rings)
      // Works on the record as it is now and not as it was at the click, so two devices switched
      // in quick succession both keep their change.
      ringingLoad.set((record) => record && withDeviceRings(record, id, rings))
    },
    { failure: 'Couldn’t save. Try again.', keyOf: (id) => id, check: ringingLoad.reload },
  )
  // Stands after the hooks, which must run on every render. Without a state for the computer, and
  // with the person not among those the line rings, there is nothing to show or switch.
  if (!computerRing && !ringing?.people.some(({ me }) => me)) return null

  const devices = myDevices(ringing, deviceId)
  return (
    <SettingsSection
      title="Rings for you on"
      description={paused ? 'Your calls are paused on every line.' : 'Only you see and change this'}
      action={
        // The banner with the same button is usually scrolled out of sight here.
        myCalls && (
          <ActionButton
            look="quiet"
            title={paused ? undefined : PAUSE_HINT}
            onClick={() => (paused ? onResume() : onPause())}
          >
            {paused ? 'Resume calls' : 'Pause my calls'}
          </ActionButton>
        )
      }
    >
      {computerRing && (
        <SettingsRow
          icon={<LaptopIcon size={18} />}
          label={COMPUTER_LABEL}
          value={
            <StatusTag tone={computerRing === 'rings' ? 'tint' : 'muted'}>{COMPUTER_NOTE[computerRing]}</StatusTag>
          }
        />
      )}
      {devices.map(({ device_id: id, label, platform, rings }) => (
        <SettingsRow
          key={id}
          icon={deviceKind(platform) === 'computer' ? <LaptopIcon size={18} /> : <SmartphoneIcon size={18} />}
          label={label}
          control={
            <Switch
              aria-label={`Ring on ${label}`}
              checked={toggle.isBusy(id) ? !!wanted[id] : rings}
              onChange={(on) => toggle.run(id, on)}
            />
          }
        />
      ))}
      {!computerRing && devices.length === 0 && (
        <SettingsRow label="No devices yet. Sign in on a computer or phone to ring here." />
      )}
    </SettingsSection>
  )
}
