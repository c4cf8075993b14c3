/*
 * Lets a person choose the microphone and speaker for calls, with a live level beside one and a
 * test tone beside the other. The loaded audio preferences feed both selects, the meter and the
 * tone. A choice is saved first, and the answer then replaces the loaded preferences, so what is
 * shown is what was stored.
 */
import { useEffect, useState } from 'react'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { SETTING_FAILED } from '#renderer/account/settings/usePrefs.ts'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { applySpeaker } from '#renderer/calls/sound/remoteAudio.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useLockCovers } from '#renderer/frame/shell/lockCover.ts'
import type { AudioPreferences } from '#shared/calls/calls.ts'
import { usePageVisible } from '#ui/ai/usePageVisible.ts'
import { cx } from '#ui/cx.ts'
import { MicIcon, PlayIcon, SpeakerIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { useToast } from '#ui/useToast.ts'

import { playTestTone, useLevel } from './audioChecks.ts'
import { DeviceSelect } from './DeviceSelect.tsx'

const BARS = 10
const COMPUTERS_DEFAULT = [{ value: '', label: 'Computer’s default' }]

/** From the closing of the window until someone uses it again. */
function useWindowClosed(): boolean {
  const [closed, setClosed] = useState(false)
  useEffect(() => {
    // The controller itself is passed as the listener options: addEventListener reads its signal,
    // so one abort removes all three listeners.
    const listening = new AbortController()
    for (const event of ['focus', 'pointerdown', 'keydown'])
      window.addEventListener(event, () => setClosed(false), listening)
    const stop = window.kivo.system.onWindowClosed(() => setClosed(true))
    return () => {
      listening.abort()
      stop()
    }
  }, [])
  return closed
}

/**
 * Listens only while the page is visible, its window hasn't been closed and no lock covers it, so
 * the microphone isn't held open behind a hidden meter. A level of 0.46 lights five of the ten
 * bars, since 4.6 rounds to 5, and is announced as 46.
 */
function LevelMeter({ microphone }: { microphone: string | null }) {
  const [visible, closed, locked] = [usePageVisible(), useWindowClosed(), useLockCovers()]
  const level = useLevel(microphone, visible && !closed && !locked)
  return (
    <div
      className="kivo-sounds__meter"
      role="meter"
      aria-label="Microphone level"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(level * 100)}
    >
      {Array.from({ length: BARS }, (_, bar) => (
        <span key={bar} className={cx('kivo-sounds__bar', bar < Math.round(level * BARS) && 'kivo-sounds__bar--lit')} />
      ))}
    </div>
  )
}

export function CallDevicesCard({ devices }: { devices: { microphones: string[]; speakers: string[] } | undefined }) {
  const saved = useSaved()
  const toast = useToast()
  const chosen = useLoad({ key: ['calls', 'audioPreferences'], load: () => window.kivo.audio.getPreferences() })
  // Both are null while the preferences are loading as well as when no device is chosen.
  const { inputDeviceId: microphone = null, outputDeviceId: speaker = null } = chosen.data ?? {}

  // The patch names only the device that changed. The speaker is applied after the save has
  // succeeded, not before. When the save fails, the loaded preferences stay untouched, so the
  // select goes on showing the earlier device beside the error toast.
  function choose(patch: Partial<AudioPreferences>): void {
    window.kivo.audio.setPreferences(patch).then(
      (preferences) => {
        chosen.set(preferences)
        void applySpeaker()
        saved()
      },
      () => toast.error(SETTING_FAILED),
    )
  }

  return (
    <SettingsSection>
      <SettingsRow
        icon={<MicIcon size={18} />}
        label="Microphone"
        control={
          <RowEnd>
            <LevelMeter microphone={microphone} />
            <DeviceSelect
              label="Microphone"
              fixed={COMPUTERS_DEFAULT}
              devices={devices?.microphones}
              value={microphone ?? ''}
              onChange={(name) => choose({ inputDeviceId: name || null })}
            />
          </RowEnd>
        }
      />
      <SettingsRow
        icon={<SpeakerIcon size={18} />}
        label="Speaker"
        control={
          <RowEnd>
            <LinkButton icon={<PlayIcon size={14} />} onClick={() => void playTestTone(speaker)}>
              Play a test
            </LinkButton>
            <DeviceSelect
              label="Speaker"
              fixed={COMPUTERS_DEFAULT}
              devices={devices?.speakers}
              value={speaker ?? ''}
              onChange={(name) => choose({ outputDeviceId: name || null })}
            />
          </RowEnd>
        }
      />
    </SettingsSection>
  )
}
