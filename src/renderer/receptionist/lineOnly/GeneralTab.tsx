/*
 * Edits how the receptionist sounds and starts a call. Most inputs here hand `change` the one
 * field they edit, straight away. Choosing a practice type is the exception: it rewrites several
 * fields at once, after a question if it would replace the prompt of an earlier type, and it keeps
 * lists of services and insurers that already hold something.
 */
import './assistant.css'
import { AI_LANGUAGES, PRACTICE_PRESETS, type PracticePreset } from '#renderer/receptionist/practicePresets.ts'
import { VoiceChoice } from '#renderer/receptionist/VoiceChoice.tsx'
import { voiceSample, type AiVoice } from '#renderer/receptionist/voices.ts'
import { AI_GREETING_MAX } from '#shared/practice/receptionist.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { SelectField, TextField } from '#ui/panel/PanelFields.tsx'
import { usePreview } from '#ui/usePreview.ts'

import { knowledgeOf, type TabProps } from './assistantRecord.ts'

/**
 * In seconds, as the record stores them: 300 is shown as "5 minutes".
 */
const CALL_LIMITS = [
  { value: 120, label: '2 minutes' },
  { value: 300, label: '5 minutes' },
  { value: 600, label: '10 minutes' },
  { value: 900, label: '15 minutes' },
]

export function GeneralTab({ record, change }: TabProps) {
  const confirm = useConfirm()
  const { playing, play, stop } = usePreview()

  // Compares, asks, and then makes a single `change` with everything, so that a declined question
  // leaves the record as it was.
  async function applyPreset({ key, systemPrompt, defaults }: PracticePreset) {
    // It would throw away what was written since. "Revert to default" does that on purpose.
    if (key === record.practice_type) return
    // Both must be there for the question to come up. With no type stored yet, the first choice
    // goes through unasked, even if there is a prompt.
    const replaces = !!record.system_prompt && !!record.practice_type
    const question = {
      title: 'Change practice type?',
      text: 'This will update your system prompt and greeting.',
      confirmLabel: 'Continue',
    }
    if (replaces && !(await confirm(question))) return
    // `knowledge_base` is replaced as a whole, so the fields not touched here have to be spread
    // back in. A list with even one service of the practice's own stays as it is; an empty one
    // gets a copy of the preset's.
    const knowledge = knowledgeOf(record)
    change({
      practice_type: key,
      system_prompt: systemPrompt,
      greeting: defaults.greeting,
      knowledge_base: {
        ...knowledge,
        services: knowledge.services.length > 0 ? knowledge.services : [...defaults.services],
        insurance_accepted:
          knowledge.insurance_accepted.length > 0 ? knowledge.insurance_accepted : [...defaults.insurance],
      },
      telnyx_assistant_id: null,
    })
  }

  const choose = ({ id }: AiVoice) => change({ voice: id })
  // Serves both the play and the stop button. The voice is chosen in either case, and `playing`
  // decides whether a sample is stopped or started.
  function hear(voice: AiVoice) {
    choose(voice)
    if (playing) stop()
    else play(voice.id, () => voiceSample(voice))
  }

  return (
    <>
      <Labelled label="Practice type">
        <div className="kivo-assistant__chips">
          {PRACTICE_PRESETS.map((preset) => (
            <button
              key={preset.key}
              type="button"
              className="kivo-assistant__chip"
              aria-pressed={preset.key === record.practice_type}
              onClick={() => void applyPreset(preset)}
            >
              <preset.Icon size={16} />
              {preset.label}
            </button>
          ))}
        </div>
        {!record.practice_type && <Hint>Select to tailor how the AI assistant answers calls</Hint>}
      </Labelled>
      <Labelled label="Voice">
        <VoiceChoice value={record.voice} onChange={choose} playing={playing} onPlay={hear} onStop={hear} />
      </Labelled>
      <SelectField
        label="Language"
        options={AI_LANGUAGES}
        value={record.language ?? 'en'}
        onChange={(language) => change({ language })}
      />
      <SelectField
        label="Max call length"
        options={CALL_LIMITS}
        value={record.max_call_duration_s}
        onChange={(max_call_duration_s) => change({ max_call_duration_s })}
      />
      <TextField
        label="Greeting"
        lines={[2, 5]}
        maxLength={AI_GREETING_MAX}
        placeholder="Hello, thank you for calling..."
        value={record.greeting}
        onChange={(greeting) => change({ greeting })}
      />
    </>
  )
}
