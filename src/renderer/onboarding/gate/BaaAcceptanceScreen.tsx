/*
 * Shows the HIPAA agreement and collects a typed name and a ticked box as the signature. The box
 * enables the button, and a click then checks the name before useSubmit runs onSubmit. A missing
 * name and the error held by useSubmit appear in the same alert.
 */
import { useState } from 'react'

import type { ScreenKit } from './gateScreenKit.tsx'
import { getStepCopy } from './stepCopy.ts'
import { useSubmit } from './useSubmit.ts'

export interface BaaAcceptanceScreenProps {
  ui: ScreenKit
  /**
   * Gets the name without surrounding spaces. The acceptance itself isn't passed on, since nothing
   * can be submitted until the box is ticked.
   */
  onSubmit: (acceptance: { signerName: string }) => Promise<unknown>
}

export function BaaAcceptanceScreen({ ui, onSubmit }: BaaAcceptanceScreenProps) {
  const copy = getStepCopy('baa_acceptance')
  const [name, setName] = useState('')
  const [accepted, setAccepted] = useState(false)
  // setError is taken as well, so that the click handler can report a blank name, such as one of
  // spaces only, without calling onSubmit.
  const { error, setError, submitting, submit } = useSubmit(() => onSubmit({ signerName: name.trim() }))

  return (
    <ui.ScreenLayout>
      <ui.Card>
        <ui.Text size="small" secondary align="center">
          Step 2 of 2
        </ui.Text>
        <ui.Title align="center">{copy.title}</ui.Title>
        <ui.Text secondary align="center">
          {copy.subtitle}
        </ui.Text>
        <ui.Divider />
        <ui.Text strong>HIPAA Business Associate Agreement</ui.Text>
        <ui.Text size="small" secondary>
          Required to handle protected health information.
        </ui.Text>
        <ui.Spacer />
        <ui.Input label="Your full legal name" placeholder="Your full legal name" value={name} onChange={setName} />
        <ui.Spacer />
        <ui.Checkbox checked={accepted} onChange={setAccepted}>
          I accept the BAA on behalf of my practice
        </ui.Checkbox>
        <ui.Spacer />
        {error && <ui.Alert type="error" message={error} />}
        <ui.Spacer />
        <ui.Button
          primary
          block
          size="large"
          loading={submitting}
          disabled={!accepted}
          onClick={() => (name.trim() ? submit() : setError('Please enter your name to sign the HIPAA agreement'))}
        >
          {copy.action}
        </ui.Button>
      </ui.Card>
    </ui.ScreenLayout>
  )
}
