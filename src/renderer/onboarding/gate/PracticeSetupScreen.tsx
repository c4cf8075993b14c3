/*
 * Asks for the practice's name and type and passes them to `onSubmit`. Enter and the button both
 * run `send`, which stops a blank name before `useSubmit` is involved. Both the blank-name message
 * and a refusal land in the same `error`, so one alert serves for the two.
 */
import { useState } from 'react'

import type { ScreenKit } from './gateScreenKit.tsx'
import { getStepCopy } from './stepCopy.ts'
import { useSubmit } from './useSubmit.ts'

export interface PracticeSetup {
  name: string
  type: 'solo' | 'group'
}

export interface PracticeSetupScreenProps {
  ui: ScreenKit
  onSubmit: (setup: PracticeSetup) => Promise<unknown>
}

/**
 * `as const` keeps the values as the literals 'solo' and 'group', so that the choice fits
 * `PracticeSetup['type']`.
 */
const TYPES = [
  { value: 'solo', label: 'Solo practice', description: 'Just you — one clinician, one login' },
  { value: 'group', label: 'Group practice', description: 'Multiple clinicians with their own accounts' },
] as const

export function PracticeSetupScreen({ ui, onSubmit }: PracticeSetupScreenProps) {
  const copy = getStepCopy('practice_setup')
  // Entries live in this component's state and a failed submit doesn't touch them, so the person
  // can send them again unchanged.
  const [name, setName] = useState('')
  const [type, setType] = useState<PracticeSetup['type']>('solo')
  // Trimmed on the way out only: ' Juniper ' stays in the field as typed and is sent as 'Juniper'.
  const { error, setError, submitting, submit } = useSubmit(() => onSubmit({ name: name.trim(), type }))
  const send = () => (name.trim() ? submit() : setError('Please enter your practice name'))

  return (
    <ui.ScreenLayout>
      <ui.Card>
        <ui.Text size="small" secondary align="center">
          Step 1 of 2
        </ui.Text>
        <ui.Title align="center">{copy.title}</ui.Title>
        <ui.Text secondary align="center">
          {copy.subtitle}
        </ui.Text>
        <ui.Spacer size={24} />
        <ui.Text strong>Practice name</ui.Text>
        <ui.Input
          label="Practice name"
          placeholder="e.g. Willow Counseling"
          autoFocus
          value={name}
          onChange={setName}
          onSubmit={send}
        />
        <ui.Spacer />
        <ui.Text strong>Practice type</ui.Text>
        <ui.Choice aria-label="Practice type" options={TYPES} value={type} onChange={setType} />
        <ui.Spacer />
        {error && <ui.Alert type="error" message={error} />}
        <ui.Spacer />
        <ui.Button primary block size="large" loading={submitting} onClick={send}>
          {copy.action}
        </ui.Button>
      </ui.Card>
    </ui.ScreenLayout>
  )
}
