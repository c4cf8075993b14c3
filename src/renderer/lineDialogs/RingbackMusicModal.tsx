/*
 * Edits the music that callers hear while they wait: none, a built-in track or a URL of the user's
 * own. Both sources end up in one HoldMusic value, where choosing a track sets `track_id` and
 * `audio_url` together and typing a URL clears `track_id`. LineDialog reads, merges and writes
 * that value, and asks `refusalOf` on Save and once more on the merged record.
 */
import { Input } from 'antd'

import './tracks.css'
import { useState } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { TRACKS, type HoldMusic } from '#shared/lines/lineSettings.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon, LinkIcon, PlayIcon, StopIcon } from '#ui/icons/icons.ts'
import { TabBar } from '#ui/TabBar.tsx'
import { usePreview } from '#ui/usePreview.ts'

import { MasterSwitch } from './FormParts.tsx'
import { LineDialog, type LineModalProps } from './LineDialog.tsx'

const CDN_BASE = `${kivoConfig.tunesUrl}/v1`
/**
 * Loaded eagerly, so the map from path to audio URL is there from the start. Its keys are relative
 * paths that must have the same form as the one Tracks builds from a track's id.
 */
const PREVIEWS = import.meta.glob<string>('./tunes/*.mp3', { eager: true, import: 'default' })
const SOURCES = [
  { value: 'track', label: 'Choose a track' },
  { value: 'own', label: 'Custom URL' },
] as const

export const remoteCopy = (trackId: string) => `${CDN_BASE}/${trackId}.mp3`
/**
 * Either match is enough: a record that holds only the URL of a track counts as built in, and so
 * does one with a known id.
 */
export const isBuiltIn = ({ track_id, audio_url }: HoldMusic) =>
  TRACKS.some(({ id }) => id === track_id || remoteCopy(id) === audio_url)

// Music that is on without a source would leave callers in silence.
function refusalOf(music: HoldMusic): string | null {
  if (!music.enabled || isBuiltIn(music) || /^https:\/\/\S/.test(music.audio_url)) return null
  return music.audio_url ? 'Audio URL must start with https://' : 'Choose a track or enter an audio URL.'
}

interface EditorProps {
  music: HoldMusic
  change: (fields: Partial<HoldMusic>) => void
}

export function RingbackMusicModal(props: LineModalProps) {
  const { id } = props.line

  async function read(): Promise<HoldMusic> {
    const stored = recordOf(recordOf(await window.kivo.lines.getSettings(id)).hold_music)
    // Null becomes undefined, the same form in which typing a URL clears the id.
    const track_id = textOrNull(stored.track_id) ?? undefined
    return { ...stored, enabled: stored.enabled === true, audio_url: textOf(stored.audio_url), track_id }
  }

  // Only `hold_music` is sent on save, so the line's other settings are no part of the update.
  return (
    <LineDialog
      {...props}
      title="Ringback Music"
      savedText="Ringback music saved"
      read={read}
      write={(hold_music) => window.kivo.lines.update(id, { hold_music })}
      refusalOf={refusalOf}
    >
      {(music, change) => (
        <>
          <MasterSwitch
            title="Enable ringback music"
            note="Callers hear music while waiting for you to pick up"
            checked={music.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          {music.enabled && <Sources music={music} change={change} />}
        </>
      )}
    </LineDialog>
  )
}

function Sources({ music, change }: EditorProps) {
  // Worked out once, on mounting: no URL or a built-in one opens the tracks, anything else the URL
  // field. Later edits don't move the tab, and changing the tab alone leaves the record as it is.
  // The master switch unmounts this part, so turning it off and on picks the tab afresh.
  const [source, setSource] = useState<'track' | 'own'>(!music.audio_url || isBuiltIn(music) ? 'track' : 'own')
  return (
    <>
      <TabBar aria-label="Music source" items={SOURCES} value={source} onChange={setSource} />
      {source === 'track' ? (
        <Tracks music={music} change={change} />
      ) : (
        <Labelled label="Audio file URL (HTTPS, MP3)">
          <Input
            aria-label="Audio file URL (HTTPS, MP3)"
            prefix={<LinkIcon size={14} />}
            placeholder="https://yourpractice.example/hold-music.mp3"
            value={music.audio_url}
            onChange={({ target }) => change({ audio_url: target.value.trim(), track_id: undefined })}
          />
          <Hint>Must be publicly accessible. Kivo streams it during calls.</Hint>
        </Labelled>
      )}
    </>
  )
}

/**
 * Playing a preview doesn't touch the record; only the button with the name chooses. The chosen
 * mark goes by `track_id` alone, so a record that matches a track just by its URL shows none.
 */
export function Tracks({ music, change }: EditorProps) {
  const { playing, play, stop } = usePreview()
  return (
    <ul className="kivo-tracks" aria-label="Tracks">
      {TRACKS.map(({ id, name, description }) => (
        <li key={id} className="kivo-tracks__row" data-chosen={id === music.track_id}>
          <ActionButton
            look="icon"
            aria-label={`${playing === id ? 'Stop' : 'Play'} ${name}`}
            onClick={() => (playing === id ? stop() : play(id, async () => PREVIEWS[`./tunes/${id}.mp3`] ?? ''))}
          >
            {playing === id ? <StopIcon size={16} /> : <PlayIcon size={16} />}
          </ActionButton>
          <button
            type="button"
            className="kivo-tracks__choose"
            aria-pressed={id === music.track_id}
            onClick={() => change({ track_id: id, audio_url: remoteCopy(id) })}
          >
            {name} <span className="kivo-text-quiet kivo-tracks__description">{description}</span>
            {id === music.track_id && <CheckIcon size={16} />}
          </button>
        </li>
      ))}
    </ul>
  )
}
