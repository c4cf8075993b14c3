/*
 * Works out whether one of the practice's own automations does its work, from its step types, its
 * trigger form and what the service can text. The hook returns a function, so one set of loaded
 * facts serves any number of flows.
 */
import { sendingOf, type Missing, type Sending } from '#renderer/practice/reminders/sending.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import type { AutomationSummary } from '#shared/automations/automation.ts'
import type { StepType } from '#shared/automations/stepTypes.ts'

import { useFormNames } from './useFormNames.ts'
import { useTextSteps } from './useTextSteps.ts'

const EMAIL: StepType = 'action.email_autoreply'
const TEXT: StepType = 'action.sms'

const FORM_GONE: Missing = {
  text: 'Its form was deleted',
  detail: 'Nothing starts this automation any more. Choose another form.',
}

const TEXTS_UNSENT: Missing = {
  text: 'Stops at its text',
  detail: 'Texts from automations aren’t sent yet, and each run stops there. Remove the “Send a text” step.',
}

/** Whether one of the practice's own automations does its work right now. */
export function useFlowSending(): (
  flow: Pick<AutomationSummary, 'enabled' | 'trigger_form_id' | 'step_types'>,
) => Sending {
  const facts = useSendingFacts()
  const { isDeleted } = useFormNames()
  const textSteps = useTextSteps()
  return ({ enabled: on, trigger_form_id, step_types: types }) => {
    // Only a definite false counts as stopped. Null or undefined means that nobody knows yet, and
    // the text step is then treated as working.
    const isStopped = textSteps === false && types.includes(TEXT)
    const sms = types.includes(TEXT) && !isStopped
    // For a flow with just a text step and textSteps false, both channels are false, doesMore is
    // true and broken is TEXTS_UNSENT. A deleted form takes precedence over that.
    return sendingOf(
      {
        on,
        channels: { email: types.includes(EMAIL), sms },
        doesMore: types.length === 0 || isStopped || types.some((type) => type !== EMAIL && type !== TEXT),
        broken: isDeleted(trigger_form_id) ? FORM_GONE : isStopped ? TEXTS_UNSENT : null,
      },
      facts,
    )
  }
}
