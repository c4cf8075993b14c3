/*
 * Edits a line's temporary forward without keeping any state: each edit goes out through onChange
 * as a complete new value, and null stands for no forward. Without one, only the button that
 * creates it is shown. Removing it sends null, which brings that button back.
 */
import { Button, Input } from 'antd'

import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import { Moment } from '#renderer/lineDialogs/TimeFields.tsx'
import { UsPhone } from '#renderer/numbers/UsPhone.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { TrashIcon } from '#ui/icons/icons.ts'

import { newTemporaryForward, type TemporaryForward } from './routingRule.ts'

interface TemporaryForwardEditorProps {
  forward: TemporaryForward | null
  onChange: (forward: TemporaryForward | null) => void
}

export function TemporaryForwardEditor({ forward, onChange }: TemporaryForwardEditorProps) {
  // Merges the changed fields into the current forward, so a new end leaves the number, the name
  // and the start as they were. While there is no forward it does nothing, so only the set-up
  // button can create one.
  const change = (fields: Partial<TemporaryForward>) => forward && onChange({ ...forward, ...fields })
  // Builds the two optional text fields. The label is also the input's accessible name, and
  // `field` decides which property is read and written.
  const text = (field: 'forward_to_name' | 'reason', label: string, placeholder: string) => (
    <Labelled label={label}>
      <Input
        aria-label={label}
        placeholder={placeholder}
        value={forward?.[field]}
        onChange={({ target }) => change({ [field]: target.value })}
      />
    </Labelled>
  )
  return (
    <>
      <Hint>Override all routing for a set period. Useful when someone is out of office.</Hint>
      {forward ? (
        <>
          <UsPhone
            label="Forward to"
            autoFocus={!forward.forward_to}
            value={forward.forward_to}
            onChange={(forward_to) => change({ forward_to })}
          />
          {text('forward_to_name', 'Name (optional)', 'Dr. Rivera')}
          <Row>
            <Moment label="Starts" value={forward.starts_at} onChange={(starts_at) => change({ starts_at })} />
            <Moment label="Ends" value={forward.ends_at} onChange={(ends_at) => change({ ends_at })} />
          </Row>
          {text('reason', 'Reason (optional)', 'Out of office')}
          <div>
            <Button danger type="text" icon={<TrashIcon size={14} />} onClick={() => onChange(null)}>
              Remove temporary forward
            </Button>
          </div>
        </>
      ) : (
        <Button type="dashed" block onClick={() => onChange(newTemporaryForward(Date.now()))}>
          Set up temporary forward
        </Button>
      )}
    </>
  )
}
