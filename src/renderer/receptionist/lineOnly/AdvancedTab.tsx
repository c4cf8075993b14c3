/*
 * Edits the stored system prompt of the AI receptionist and offers a way back to the text of the
 * chosen practice type. Typing and reverting go through one setter, so both hand the dialog the
 * same pair of changed fields.
 */
import { PRACTICE_PRESETS } from '#renderer/receptionist/practicePresets.ts'
import { Hint } from '#ui/Hint.tsx'
import { ShieldIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { TextField } from '#ui/panel/PanelFields.tsx'

import type { TabProps } from './assistantRecord.ts'

const PROMPT_MAX = 20_000

export function AdvancedTab({ record, change }: TabProps) {
  const preset = PRACTICE_PRESETS.find(({ key }) => key === record.practice_type)
  // The assistant id is cleared together with the prompt, because the hint below says that editing
  // resets the assistant. A new prompt sent without this would go out with the old id.
  const setPrompt = (system_prompt: string) => change({ system_prompt, telnyx_assistant_id: null })
  return (
    <>
      {preset && (
        <div>
          <LinkButton onClick={() => setPrompt(preset.systemPrompt)}>Revert to default</LinkButton>
        </div>
      )}
      <TextField
        label="System prompt"
        code
        lines={[10, 10]}
        maxLength={PROMPT_MAX}
        hint="Editing resets the AI assistant on next call"
        value={record.system_prompt}
        onChange={setPrompt}
      />
      <Hint icon={<ShieldIcon size={16} />}>
        The AI always says it is an AI, is told not to collect health details, and gives the 988 Suicide & Crisis
        Lifeline number if a caller mentions a crisis. The AI receptionist runs on a telephony provider that has not
        signed a BAA with Kivo.
      </Hint>
    </>
  )
}
