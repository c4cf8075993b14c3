/*
 * Chooses what callers hear while the line rings. The music is one field of the line's settings,
 * so the form is read out of the whole record and put back into it on saving, while only that
 * field is sent. Tracks appear only while the switch is on.
 */
import { Switch } from 'antd'

import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { isBuiltIn, remoteCopy, Tracks } from '#renderer/lineDialogs/RingbackMusicModal.tsx'
import type { HoldMusic } from '#shared/lines/lineSettings.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { Hint } from '#ui/Hint.tsx'

import { CardSave } from './CardSave.tsx'
import type { CardProps } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'
import type { LineSettings } from './useLineRecords.ts'

const ENABLE = 'Enable ringback music'
/**
 * Used for both the id and the audio address, so the two name the same track.
 */
const FIRST_TRACK = 'happy-acoustic'

/**
 * With neither a track nor an audio file stored, the first track is preselected and switched on,
 * even if the record says off. Once either is stored, only an explicit true counts as on. Other
 * stored fields are carried along by the spread.
 */
function musicOf(settings: LineSettings): HoldMusic {
  const stored = recordOf(settings.hold_music)
  const [track_id, audio_url] = [textOrNull(stored.track_id) ?? undefined, textOf(stored.audio_url)]
  if (!track_id && !audio_url)
    return { ...stored, enabled: true, track_id: FIRST_TRACK, audio_url: remoteCopy(FIRST_TRACK) }
  return { ...stored, enabled: stored.enabled === true, track_id, audio_url }
}

export function RingbackMusicCard({ lineId, from, onSaved }: CardProps<LineSettings>) {
  const { form: music, change, inNewest } = useCardForm(from.data, musicOf)
  return (
    <>
      <ControlRow title={ENABLE}>
        <Switch aria-label={ENABLE} checked={music.enabled} onChange={(enabled) => change({ enabled })} />
      </ControlRow>
      {music.enabled && (
        <>
          {!isBuiltIn(music) && <Hint>This line plays your own audio file. Choosing a track replaces it.</Hint>}
          <Tracks music={music} change={change} />
        </>
      )}
      <CardSave
        label="Save Ringback Music"
        savedText="Ringback music configured"
        failure="Failed to save ringback music"
        write={() =>
          from.save(
            (newest) => ({ ...newest, hold_music: inNewest(newest) }),
            (settings) =>
              window.kivo.lines.update(lineId, {
                hold_music: mapNewest(settings, ({ hold_music }) => recordOf(hold_music)),
              }),
          )
        }
        onSaved={onSaved}
      />
    </>
  )
}
