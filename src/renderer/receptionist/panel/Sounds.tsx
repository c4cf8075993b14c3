/*
 * Sets the AI's voice, its greeting and whether callers can talk over that greeting. Edits go
 * straight to the record through change. One usePreview serves the voice samples and the Listen
 * button, told apart by a key that is either the voice's id or 'greeting'.
 */
import './aiPanel.css'
import { spokenUrl } from '#renderer/lines/spokenUrl.ts'
import { VoiceChoice } from '#renderer/receptionist/VoiceChoice.tsx'
import { voiceOf, voiceSample } from '#renderer/receptionist/voices.ts'
import { AI_GREETING_MAX, type AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { Labelled } from '#ui/Field.tsx'
import { PlayIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { TextField } from '#ui/panel/PanelFields.tsx'
import { usePreview } from '#ui/usePreview.ts'

import { DEFAULT_GREETING } from './summaries.ts'
import { ToggleRow } from './ToggleRow.tsx'
import type { ChangeRecord } from './useAiRecord.ts'

/**
 * The link and transfer pages extend these props, so a member added here is required of them too.
 */
export interface SoundsProps {
  record: AiAssistantConfig
  admin: boolean
  change: ChangeRecord
}

/**
 * An unset let_finish_greeting counts as on; only false turns the switch off.
 */
export function Sounds({ record, admin, change }: SoundsProps) {
  const { playing, play } = usePreview()
  // Handed to play uncalled, so no address is built on render. A cleared greeting is previewed
  // with the default through ||, while the field uses ?? and stays empty, so that it can be
  // cleared and typed anew.
  const greeting = () => spokenUrl(voiceOf(record.voice).telnyx, record.greeting || DEFAULT_GREETING)
  return (
    <>
      <Labelled label="Voice">
        <VoiceChoice
          value={record.voice}
          disabled={!admin}
          onChange={({ id }) => change({ voice: id })}
          playing={playing}
          onPlay={(voice) => play(voice.id, () => voiceSample(voice))}
        />
      </Labelled>
      <div className="kivo-ai-panel__text">
        <TextField
          label="First thing it says"
          lines={[2, 5]}
          maxLength={AI_GREETING_MAX}
          disabled={!admin}
          value={record.greeting ?? DEFAULT_GREETING}
          onChange={(text) => change({ greeting: text })}
        />
        <LinkButton
          icon={<PlayIcon size={14} />}
          disabled={playing === 'greeting'}
          onClick={() => play('greeting', greeting)}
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
