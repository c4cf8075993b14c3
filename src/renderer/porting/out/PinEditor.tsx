/*
 * Asks for a transfer PIN and passes it to the parent, which does the saving and reports back
 * through `saving` and `error`. What is typed lives only in local state, so it is gone once the
 * dialog unmounts.
 */
import { Button, Input } from 'antd'
import { useState } from 'react'

import { formatLineNumber } from '#shared/clients/phone.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'

import { pinProblem } from './transferPin.ts'

export interface PinEditorProps {
  number: string
  hasPin: boolean
  saving: boolean
  error: string | null
  /** Null removes the PIN. */
  onSave: (pin: string | null) => void
  /**
   * Called when the dialog is closed without a choice.
   */
  onCancel: () => void
}

/** Mounted while it is open. */
export function PinEditor({ number, hasPin, saving, error, onSave, onCancel }: PinEditorProps) {
  // Holds digits only, 6 at most, because the input handler strips the rest before storing:
  // pasting "12-34 567" gives "123456".
  const [pin, setPin] = useState('')
  // Set when the field is first left, so nobody is told of a problem while still typing the first
  // digits. The save button doesn't wait for it.
  const [touched, setTouched] = useState(false)
  // Worked out anew on each render. Null means the PIN can be saved; anything else disables the
  // button and, once touched, is the field's error.
  const problem = pinProblem(pin, number)
  return (
    <Dialog
      title={hasPin ? 'Change the transfer PIN' : 'Choose a transfer PIN'}
      centered
      closeButton={false}
      busy={saving}
      error={error}
      action={{
        label: 'Save PIN',
        busyLabel: 'Saving…',
        disabled: problem !== null,
        onClick: () => onSave(pin),
      }}
      onClose={onCancel}
    >
      <p className="kivo-dialog__text">
        Your new provider will need it to move {formatLineNumber(number)}. Choose 6 digits that aren’t in the number and
        aren’t easy to guess. Kivo doesn’t keep a copy.
      </p>
      <Field label="Transfer PIN" error={touched && (problem ?? false)}>
        {(control) => (
          <Input
            {...control}
            autoFocus
            inputMode="numeric"
            autoComplete="off"
            value={pin}
            onChange={({ target }) => setPin(target.value.replaceAll(/\D/g, '').slice(0, 6))}
            onBlur={() => setTouched(true)}
          />
        )}
      </Field>
      {hasPin && (
        <Button danger disabled={saving} onClick={() => onSave(null)}>
          Remove PIN
        </Button>
      )}
    </Dialog>
  )
}
