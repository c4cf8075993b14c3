/*
 * Shows one switch for the form's new_client_inquiry flag and a button that leads to the
 * automations page. The switch keeps no state of its own: it shows the flag of the form row it is
 * given.
 */
import { AUTOMATIONS_PATH } from '#renderer/frame/shell/navigation.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SwitchField } from '#ui/panel/PanelFields.tsx'

import { useFormRecord } from './useFormRecord.ts'

interface AutomationFieldsProps {
  form: FormRow
  onServerChange: () => Promise<void>
  onNavigate: (path: string) => void
}

/**
 * Only true shows as on, so a row without the flag shows as off.
 */
export function AutomationFields({ form, onServerChange, onNavigate }: AutomationFieldsProps) {
  const record = useFormRecord(form, onServerChange)
  return (
    <>
      <SwitchField
        label="New client inquiry"
        hint="Whoever sends this form asks to become a client. The new client journey answers them, if it’s on."
        checked={form.new_client_inquiry === true}
        disabled={record.busy}
        onChange={(new_client_inquiry) => record.run({ new_client_inquiry }, 'Saved')}
      />
      <LinkButton onClick={() => onNavigate(AUTOMATIONS_PATH)}>Open Automations</LinkButton>
    </>
  )
}
