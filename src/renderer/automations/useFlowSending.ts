import { sendingOf, type Missing, type Sending } from '#renderer/practice/reminders/sending.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import type { AutomationSummary } from '#shared/automations/automation.ts'
import type { StepType } from '#shared/automations/stepTypes.ts'

import { useFormNames } from './useFormNames.ts'

const EMAIL: StepType = 'action.email_autoreply'
const TEXT: StepType = 'action.sms'

const FORM_GONE: Missing = {
  text: 'Its form was deleted',
  detail: 'Nothing starts this automation any more. Choose another form.',
}

/** Whether one of the practice's own automations does its work right now. */
export function useFlowSending(): (
  flow: Pick<AutomationSummary, 'enabled' | 'trigger_form_id' | 'step_types'>,
) => Sending {
  const facts = useSendingFacts()
  const { isDeleted } = useFormNames()
  return ({ enabled: on, trigger_form_id, step_types: types }) =>
    sendingOf(
      {
        on,
        channels: { email: types.includes(EMAIL), sms: types.includes(TEXT) },
        doesMore: types.length === 0 || types.some((type) => type !== EMAIL && type !== TEXT),
        broken: isDeleted(trigger_form_id) ? FORM_GONE : null,
      },
      facts,
    )
}
