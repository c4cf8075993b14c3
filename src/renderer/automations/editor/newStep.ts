/*
 * Builds a new automation step with a random id and starting data that suits its type.
 */
import type { FlowNode } from '#shared/automations/flowSpec.ts'

interface StepContext {
  userEmail: string | undefined
  practiceName: string | undefined
}

function firstData(type: string, { userEmail, practiceName }: StepContext): Record<string, unknown> {
  switch (type) {
    case 'action.email_notify':
      // Without a known address the list starts empty, so somebody still has to be entered.
      return {
        to: userEmail ? [userEmail] : [],
        subject: 'New Kivo inquiry received',
        mode: 'no_phi',
        body_template: 'You have a new secure inquiry in Kivo. Open Kivo to view.',
        requested_fields: ['name', 'email', 'phone'],
      }
    case 'action.email_autoreply':
      return {
        from_name: practiceName ?? '',
        subject: 'Thanks for your inquiry',
        body_template: 'We received your inquiry and will respond soon.',
      }
    // 'closed' is the value that the editor shows as Done.
    case 'action.update_status':
      return { status: 'closed' }
    case 'action.tag':
      return { tag: '' }
    case 'action.webhook_notify':
      return { url: '' }
    // Any other type gets an empty message, so an unknown one doesn't throw and simply starts with
    // a field it may not use.
    default:
      return { body_template: '' }
  }
}

/** A step of one of the types that the menu offers. */
export const newStep = (type: string, context: StepContext): FlowNode => ({
  id: `step_${crypto.randomUUID()}`,
  type,
  position: { x: 0, y: 0 },
  data: firstData(type, context),
})
