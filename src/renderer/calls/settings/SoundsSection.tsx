/*
 * Shows the sound settings of this computer: the ringtone, the call devices and the notification
 * sound. The preferences are read once here, and the cards get the values with a way to save
 * changes to them. One read of the audio devices serves both the ringtone's speaker choice and the
 * call devices. The volume alone is held back before saving, because a slider reports many values
 * during one drag.
 */
import './sounds.css'
import { Button, Select, Slider } from 'antd'
import { useRef, useState } from 'react'

import { CardLabel, RowEnd, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { usePrefs } from '#renderer/account/settings/usePrefs.ts'
import { useActiveCall } from '#renderer/calls/client/useActiveCall.ts'
import { RINGTONES, startRingtone } from '#renderer/calls/sound/ringtone.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { ComputerPrefs } from '#shared/account/computerPrefs.ts'
import { isRingingHere } from '#shared/calls/calls.ts'
import { PlayIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { CallDevicesCard } from './CallDevicesCard.tsx'
import { DeviceSelect } from './DeviceSelect.tsx'
import { useAudioDevices } from './useAudioDevices.ts'

type Sounds = ComputerPrefs['sounds']

/**
 * Counted from the last movement, since each one restarts the wait.
 */
const VOLUME_SAVE_MS = 300
const RINGTONE_CHOICES = RINGTONES.map(({ id, label }) => ({ value: id, label }))
/**
 * Stored in ring_device where a speaker's name would otherwise stand, so these values are part of
 * the saved data and not just labels.
 */
const RING_THROUGH = [
  { value: 'same', label: 'Same as calls' },
  { value: 'default', label: 'Computer’s speakers' },
]

export function SoundsSection() {
  const [, save, read] = usePrefs()
  const { data: devices } = useAudioDevices()
  return (
    <SectionLayout title="Sounds" sub="On this computer.">
      <Loaded from={read} what="settings" placeholder={null}>
        {({ sounds }) => (
          <>
            <CardLabel>Ringtone</CardLabel>
            <RingtoneCard
              sounds={sounds}
              speakers={devices?.speakers}
              change={(changes, onSettled) => save({ sounds: changes }, onSettled)}
            />
            <CardLabel>Calls</CardLabel>
            <CallDevicesCard devices={devices} />
            <SettingsSection>
              <SwitchRow
                label="Notification sound"
                description="Plays with texts, voicemails and chats."
                checked={sounds.notification_sound}
                onChange={(on) => save({ sounds: { notification_sound: on } })}
              />
            </SettingsSection>
          </>
        )}
      </Loaded>
    </SectionLayout>
  )
}

interface RingtoneCardProps {
  sounds: Sounds
  speakers: string[] | undefined
  /**
   * Only the volume passes onSettled: it needs to know when the slider can go back to showing the
   * saved value.
   */
  change: (changes: Partial<Sounds>, onSettled?: () => void) => void
}

function RingtoneCard({ sounds, speakers, change }: RingtoneCardProps) {
  // A preview would replace the ringtone of a real call, and then fall silent.
  const ringing = useActiveCall(isRingingHere)
  // Holds the slider's position from the first movement until its save has settled. Null means
  // that the saved volume is shown.
  const [unsavedPercent, setUnsavedPercent] = useState<number | null>(null)
  const volumeSave = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Volumes are saved from 0 to 1 and shown as whole percents. The rounding matters: 0.29 * 100
  // gives 28.999999999999996 in floating point.
  const percent = unsavedPercent ?? Math.round(sounds.volume * 100)

  /** The save also goes out when the section has closed by then. */
  function slide(to: number): void {
    setUnsavedPercent(to)
    clearTimeout(volumeSave.current)
    // Sliding to 40 and then to 60 within the wait saves only 0.6. If the slider has moved on to
    // 70 before that save settles, the shown value is no longer 60, so it is left alone and the
    // handle doesn't jump back. The 70 is cleared by its own save.
    volumeSave.current = setTimeout(() => {
      change({ volume: to / 100 }, () => setUnsavedPercent((shown) => (shown === to ? null : shown)))
    }, VOLUME_SAVE_MS)
  }

  return (
    <SettingsSection>
      <SettingsRow
        label="Sound"
        control={
          <RowEnd>
            <Button
              aria-label="Play the ringtone"
              icon={<PlayIcon size={14} />}
              disabled={ringing}
              onClick={() => void startRingtone({ ...sounds, volume: percent / 100 }, { once: true })}
            />
            <Select
              className="kivo-sounds__device"
              aria-label="Ringtone"
              options={RINGTONE_CHOICES}
              value={sounds.ringtone}
              onChange={(ringtone) => change({ ringtone })}
            />
          </RowEnd>
        }
      />
      <SettingsRow
        label="Ring through"
        description="Ring out loud even when you wear a headset."
        control={
          <DeviceSelect
            label="Ring through"
            fixed={RING_THROUGH}
            devices={speakers}
            value={sounds.ring_device}
            onChange={(device) => change({ ring_device: device })}
          />
        }
      />
      <SettingsRow
        label="Volume"
        control={
          <div className="kivo-sounds__volume">
            <Slider
              className="kivo-sounds__slider"
              ariaLabelForHandle="Ringtone volume"
              ariaValueTextFormatterForHandle={(value) => `${value}%`}
              tooltip={{ open: false }}
              value={percent}
              onChange={slide}
            />
            <span className="kivo-sounds__percent">{percent}%</span>
          </div>
        }
      />
    </SettingsSection>
  )
}
