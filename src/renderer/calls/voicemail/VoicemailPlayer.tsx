/*
 * Draws the controls for one voicemail: a play button, a position slider and the elapsed and total
 * time. The hook holds the playback state and drives the audio element through the props spread on
 * it, while the button, the slider and the automatic start only call its toggle and seek. An error
 * takes the place of the slider and the time, and disables the button.
 */
import './voicemailPlayer.css'
import { Slider } from 'antd'
import { useEffect, useEffectEvent } from 'react'

import { fmtClock } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PauseIcon, PlayIcon } from '#ui/icons/icons.ts'
import { KivoButtonLoadingIcon } from '#ui/loaders/KivoButtonLoadingIcon.tsx'

import { useVoicemailAudio } from './useVoicemailAudio.ts'

const AUTO_PLAY_DELAY_MS = 60

export interface VoicemailPlayerProps {
  /** A player serves one recording: use this as its key too. */
  voicemailId: string
  /**
   * In seconds; shown as the length until the fetched recording or the audio element gives its
   * own.
   */
  durationHint?: number | null | undefined
  /** Called once, when the sound has ended or the person stops it. */
  onHeard?: () => void
  /** Each new value presses the play button. */
  autoPlay?: number | undefined
}

/**
 * Rounds down, so 59.9 shows as 59 seconds; a missing value counts as 0.
 */
const clock = (seconds = 0) => fmtClock(Math.floor(seconds))

export function VoicemailPlayer({ voicemailId, durationHint, onHeard, autoPlay }: VoicemailPlayerProps) {
  const { audioProps, loading, ready, playing, error, position, duration, toggle, seek } = useVoicemailAudio(
    voicemailId,
    durationHint,
    onHeard,
  )

  // Sees the latest toggle, so the delayed press acts on the state at that moment and the effect
  // can depend on `autoPlay` alone.
  const press = useEffectEvent(toggle)
  useEffect(() => {
    if (autoPlay === undefined) return
    const timer = setTimeout(() => press(), AUTO_PLAY_DELAY_MS)
    // A newer value or an unmount within the delay cancels the press that is still waiting.
    return () => clearTimeout(timer)
  }, [autoPlay])

  const Icon = playing ? PauseIcon : PlayIcon
  return (
    <div className="kivo-voicemail-player">
      <audio {...audioProps} />
      {/* Not `disabled` while loading: that would drop the keyboard focus, and Space could not pause. */}
      <button
        type="button"
        className="kivo-voicemail-player__button"
        aria-label={playing ? 'Pause' : 'Play'}
        aria-disabled={loading}
        disabled={error !== null}
        onClick={toggle}
      >
        {loading ? <KivoButtonLoadingIcon /> : <Icon size={18} variant="filled" />}
      </button>
      {error ? (
        <ErrorLine>{error}</ErrorLine>
      ) : (
        <>
          <Slider
            className="kivo-voicemail-player__position"
            max={Math.floor(duration) || 1}
            value={position}
            disabled={!ready}
            ariaLabelForHandle="Position"
            ariaValueTextFormatterForHandle={(seconds) => `${clock(seconds)} of ${clock(duration)}`}
            tooltip={{ formatter: clock }}
            onChange={seek}
          />
          <span className="kivo-text-quiet kivo-voicemail-player__time">
            {ready && position > 0 && `${clock(position)} / `}
            {clock(duration)}
          </span>
        </>
      )}
    </div>
  )
}
