/*
 * Lets the user pick the microphone and the speaker for calls. The names of the devices and the
 * stored choice are loaded separately and meet in the two rows. A choice is saved at once, without
 * a save button, and the answer replaces the loaded preferences before the speaker is applied.
 */
import { Button } from 'antd'

import { DeviceSelect } from '#renderer/calls/settings/DeviceSelect.tsx'
import { useAudioDevices } from '#renderer/calls/settings/useAudioDevices.ts'
import { applySpeaker } from '#renderer/calls/sound/remoteAudio.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { AudioPreferences } from '#shared/calls/calls.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { MicIcon, RefreshIcon, SpeakerIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

/**
 * The standard error name for a refused permission, and an older one that some browsers used.
 */
const DENIED = ['NotAllowedError', 'PermissionDeniedError']

const failureText = (error: Error | null) =>
  DENIED.includes(error?.name ?? '')
    ? 'Microphone permission denied. Enable it in System Settings to make and receive calls.'
    : 'Unable to access audio devices. Please check your system settings.'

/** Which microphone and speaker of this computer calls use. */
export function AudioSettings() {
  const devices = useAudioDevices()
  const chosen = useLoad({ key: ['calls', 'audioPreferences'], load: () => window.kivo.audio.getPreferences() })
  const choose = useAction((patch: Partial<AudioPreferences>) => window.kivo.audio.setPreferences(patch), {
    failure: 'That setting couldn’t be changed.',
    // The preferences are shown first and the speaker is applied without waiting for it. This also
    // runs after a change of the microphone.
    onDone(preferences) {
      chosen.set(preferences)
      void applySpeaker()
    },
  })
  // Reads both again, so the button stays busy until the slower one is done, or one fails.
  const refresh = useAction(() => Promise.all([devices.reload(), chosen.reload()]))
  // One line stands for both loads, and a failure to read the devices goes first.
  const error = devices.error ?? chosen.error

  // The select can't hold null, so the default device is '' on screen and null in the preferences:
  // `?? ''` translates one way and `|| null` the other.
  const row = (field: keyof AudioPreferences, label: string, Icon: typeof MicIcon, names: string[] | undefined) => (
    <SettingsRow
      icon={<Icon size={18} />}
      label={label}
      control={
        <DeviceSelect
          label={label}
          fixed={[{ value: '', label: `Default ${label.toLowerCase()}` }]}
          devices={names}
          value={chosen.data?.[field] ?? ''}
          onChange={(name) => choose.run({ [field]: name || null })}
        />
      }
    />
  )

  return (
    <SettingsSection
      title="Audio Devices"
      action={
        <Button type="text" size="small" icon={<RefreshIcon size={14} />} loading={refresh.busy} onClick={refresh.run}>
          Refresh
        </Button>
      }
    >
      {error && <ErrorLine>{failureText(error)}</ErrorLine>}
      {row('inputDeviceId', 'Microphone', MicIcon, devices.data?.microphones)}
      {row('outputDeviceId', 'Speaker', SpeakerIcon, devices.data?.speakers)}
    </SettingsSection>
  )
}
