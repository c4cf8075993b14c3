import './sounds.css'
import { useId } from 'react'

import { Labelled, TextField } from '#renderer/formBuilder/panel/PanelFields.tsx'
import { spokenUrl } from '#renderer/lines/spokenUrl.ts'
import { AI_VOICES, voiceOf, voiceSample } from '#renderer/receptionist/voices.ts'
import type { AiAssistantConfig } from '#shared/receptionist.ts'
import { PlayIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { usePreview } from '#ui/playUrl.ts'

import { DEFAULT_GREETING } from './summaries.ts'
import { ToggleRow } from './ToggleRow.tsx'
import type { ChangeRecord } from './useAiRecord.ts'

const GREETING_MAX = 300

export interface SoundsProps {
  record: AiAssistantConfig
  admin: boolean
  change: ChangeRecord
}

export function Sounds({ record, admin, change }: SoundsProps) {
  const group = useId()
  const { playing, play } = usePreview()
  const chosen = voiceOf(record.voice)
  return (
    <>
      <Labelled label="Voice">
        <div className="kivo-sounds" role="radiogroup" aria-label="Voice">
          {AI_VOICES.map((voice) => (
            <div key={voice.id} className="kivo-sounds__voice" data-chosen={voice === chosen}>
              <label>
                <input
                  type="radio"
                  name={group}
                  checked={voice === chosen}
                  disabled={!admin}
                  onChange={() => change({ voice: voice.id })}
                />
                <strong>{voice.label}</strong>
                <span>{voice.tone}</span>
              </label>
              <button
                type="button"
                className="kivo-btn-icon"
                aria-label={`Hear ${voice.label}`}
                disabled={playing === voice.id}
                onClick={() => play(voice.id, () => voiceSample(voice))}
              >
                <PlayIcon size={16} />
              </button>
            </div>
          ))}
        </div>
      </Labelled>
      <div>
        <TextField
          label="First thing it says"
          lines={[2, 5]}
          maxLength={GREETING_MAX}
          disabled={!admin}
          value={record.greeting ?? DEFAULT_GREETING}
          onChange={(greeting) => change({ greeting })}
        />
        <LinkButton
          icon={<PlayIcon size={14} />}
          disabled={playing === 'greeting'}
          onClick={() => play('greeting', () => spokenUrl(chosen.telnyx, record.greeting || DEFAULT_GREETING))}
        >
          {playing === 'greeting' ? 'Playing…' : 'Listen'}
        </LinkButton>
      </div>
      <ToggleRow
        title="Let it finish the greeting"
        sub="Callers can’t talk over the first sentence"
        checked={record.let_finish_greeting !== false}
        disabled={!admin}
        onChange={(let_finish_greeting) => change({ let_finish_greeting })}
      />
    </>
  )
}
