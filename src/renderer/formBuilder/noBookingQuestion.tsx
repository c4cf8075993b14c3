/*
 * Builds the confirmation asked before a form is published without its booking calendar, including
 * what else depends on that booking step.
 */
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import type { FormRow } from '#shared/forms/forms.ts'
import type { ConfirmOptions } from '#ui/dialogs/useConfirm.ts'

export const noBookingQuestion = ({ form_id, name }: FormRow): ConfirmOptions => ({
  title: `Publish ${name} without its booking calendar?`,
  text: (
    <>
      Clients can’t pick a time with it any more.
      <NeededBy thing={{ kind: 'bookingStep', id: form_id }} />
    </>
  ),
  confirmLabel: 'Publish',
})
