/*
 * Offers two settings of the AI record: how long a call may last and free-text instructions. Both
 * show the record's value and send a single field through change on each edit, so no draft is kept
 * here. Without admin both stay readable but disabled.
 */
import './aiPanel.css'
import { Select } from 'antd'

import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { Hint } from '#ui/Hint.tsx'
import { TextField } from '#ui/panel/PanelFields.tsx'

import type { SoundsProps } from './Sounds.tsx'
import { DEFAULT_MAX_MINUTES } from './summaries.ts'

/**
 * Turns 20 into { value: 20, label: '20 minutes' }. The closed Select words its label from the
 * value itself, so a stored number outside this list, such as 25, still reads '25 minutes'.
 */
const LIMITS = [10, 15, 20, 30, 45, 60].map((value) => ({ value, label: `${value} minutes` }))
const INSTRUCTIONS_MAX = 3000

export function Advanced({ record, admin, change }: SoundsProps) {
  return (
    <>
      <ControlRow title="End a call after" note="If the AI can’t answer, callers can leave a voicemail.">
        <Select
          aria-label="End a call after"
          disabled={!admin}
          options={LIMITS}
          popupMatchSelectWidth={false}
          labelRender={({ value }) => `${value} minutes`}
          value={record.max_call_minutes ?? DEFAULT_MAX_MINUTES}
          onChange={(max_call_minutes) => change({ max_call_minutes })}
        />
      </ControlRow>
      <div className="kivo-ai-panel__text">
        <TextField
          label="Your instructions"
          lines={[3, 8]}
          maxLength={INSTRUCTIONS_MAX}
          disabled={!admin}
          placeholder="e.g. We’re a counseling practice. Keep answers short and kind."
          value={record.system_prompt ?? ''}
          onChange={(system_prompt) => change({ system_prompt })}
        />
        <Hint>Sets its tone. Your privacy rules and practice facts always apply.</Hint>
      </div>
    </>
  )
}
