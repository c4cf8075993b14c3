import { addFlow } from '#standin/automations/flows.ts'
import { journeySettings, stallJourney } from '#standin/automations/journeys.ts'
import { emailContentOf } from '#standin/email/emailContentRecords.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { demoForm } from './demoForms.ts'
import { DAY, DEMO, minutesAgo } from './demoPractice.ts'

const TEAM_MAIL = {
  subject: 'New Kivo inquiry received',
  mode: 'no_phi',
  body_template: 'You have a new secure inquiry in Kivo. Open Kivo to view.',
  requested_fields: ['name', 'email', 'phone'],
}

function seed(world: World): void {
  const { practiceId } = DEMO
  const contact = demoForm(world, 'contact-us').form_id
  const intake = demoForm(world, 'new-client-intake').form_id
  const updated = (days: number) => ({ updated_at: minutesAgo(world, days * DAY) })

  addFlow(world, {
    ...updated(2),
    practiceId,
    name: 'Thank them and tell the front desk',
    trigger_form_id: contact,
    steps: [
      { type: 'action.email_notify', data: { ...TEAM_MAIL, to: ['front.desk@example.com'] } },
      {
        type: 'action.email_autoreply',
        data: {
          from_name: 'Willow Therapy',
          subject: 'Thanks for writing to {practice}',
          body_template: 'Hi {first_name},\n\nWe read every message and answer within one business day.',
        },
      },
      { type: 'action.tag', data: { tag: 'New client' } },
    ],
  })
  addFlow(world, {
    ...updated(9),
    practiceId,
    name: 'Pass intakes to the billing system',
    trigger_form_id: intake,
    steps: [{ type: 'action.webhook_notify', data: { url: 'https://billing.example.com/kivo' } }],
  })
  addFlow(world, {
    ...updated(40),
    practiceId,
    name: 'Holiday replies',
    enabled: false,
    trigger_form_id: contact,
    steps: [
      {
        type: 'action.email_autoreply',
        data: { subject: 'We’re back on January 5', body_template: 'We’ll answer when the office opens again.' },
      },
    ],
  })
  const sends = [
    { event: 'reminder', channel: 'sms', status: 'delivered', minutes: 95 },
    { event: 'reminder', channel: 'email', status: 'didnt_arrive', minutes: 95 },
    { event: 'booked', channel: 'email', status: 'delivered', minutes: 28 * 60 },
  ] as const
  const recent_sends = sends.map(({ minutes, ...send }, place) => ({
    ...send,
    message_id: `message_${place}`,
    at: minutesAgo(world, minutes),
  }))
  const appointmentEmails = emailContentOf(world, practiceId).builtins.find(({ key }) => key === 'appointment_emails')
  if (appointmentEmails)
    Object.assign(appointmentEmails, { recent_sends, sent_this_week: 14, didnt_arrive_this_week: 1 })
  Object.assign(journeySettings(world, practiceId), {
    enabled: true,
    booking_form_id: demoForm(world, 'request-a-visit').form_id,
    updated_at: minutesAgo(world, 6 * DAY),
  })
}

export function automationsDemo({ world }: DemoService): Demo {
  return {
    title: 'Automations',
    seed: () => seed(world),
    sealsTo: { scope_type: 'inbox', scope_id: DEMO.owner },
    actions: () => [
      {
        label: 'The newest inquiry doesn’t book',
        run: () => (stallJourney(world, DEMO.practiceId) ? 'It waits on Today.' : 'No inquiry has been answered yet.'),
      },
    ],
  }
}
