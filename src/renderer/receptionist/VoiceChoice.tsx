/*
 * Draws the known voices as one radio group, each with a button that plays its sample. It holds no
 * state of its own: the parent passes the stored value and the id of the voice now playing, and
 * hears of a choice or a sample through the callbacks. Playing a sample doesn't choose its voice.
 */
import { useId } from 'react'

import './voiceChoice.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PlayIcon, StopIcon } from '#ui/icons/icons.ts'

import { AI_VOICES, voiceOf, type AiVoice } from './voices.ts'

export interface VoiceChoiceProps {
  /** As stored. */
  value: unknown
  /**
   * Blocks the choice only; samples can still be played.
   */
  disabled?: boolean
  onChange: (voice: AiVoice) => void
  /** The id of the voice whose sample plays. */
  playing: string | null
  onPlay: (voice: AiVoice) => void
  /** Stops the sample; without it a sample plays to its end. */
  onStop?: (voice: AiVoice) => void
}

export function VoiceChoice({ value, disabled = false, onChange, playing, onPlay, onStop }: VoiceChoiceProps) {
  // Radios with one name exclude each other, so each mounted picker needs its own.
  const group = useId()
  const chosen = voiceOf(value)
  return (
    <div className="kivo-voice-choice" role="radiogroup" aria-label="Voice">
      {AI_VOICES.map((voice) => {
        // Holds the `onStop` callback itself, not a boolean, so the click can call it. Without
        // `onStop` it is falsy, and the button of the playing voice is disabled instead.
        const stop = playing === voice.id && onStop
        return (
          <div key={voice.id} className="kivo-voice-choice__voice" data-chosen={voice === chosen}>
            <label>
              <input
                type="radio"
                name={group}
                checked={voice === chosen}
                disabled={disabled}
                onChange={() => onChange(voice)}
              />
              <strong>{voice.label}</strong>
              <span>{voice.tone}</span>
            </label>
            <ActionButton
              look="icon"
              aria-label={`${stop ? 'Stop' : 'Hear'} ${voice.label}`}
              disabled={playing === voice.id && !stop}
              onClick={() => (stop || onPlay)(voice)}
            >
              {stop ? <StopIcon size={16} /> : <PlayIcon size={16} />}
            </ActionButton>
          </div>
        )
      })}
    </div>
  )
}
