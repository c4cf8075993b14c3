/*
 * Fills the demo practice with packets of forms and with sends of them at different stages, then
 * offers buttons that move a waiting send along. Seeding runs from packet to send to submission,
 * because a send copies its items from the packet and a submission is tied to its send. The demo
 * keeps no list of its own: links and actions work out the waiting sends from the world on each
 * call, so a send that ends or is completed drops out of both.
 */
import { addDays, HOUR_MS } from '#shared/time/day.ts'
import { addBundle, type Bundle } from '#standin/forms/packets.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'
import { assign, assignments, intakePath, packetFactsOf, progressOf, type Assignment } from '#standin/forms/sends.ts'
import { timestamp, type World } from '#standin/world.ts'

import type { Demo, DemoAction, DemoService } from './demo.ts'
import { demoForm, type DemoFormSlug } from './demoForms.ts'
import { CLIENTS, DAY, DEMO, minutesAgo, worldAgo } from './demoPractice.ts'
import { consentAnswers } from './formsDemo.ts'

function seed(world: World): void {
  const { practiceId } = DEMO
  const daysAgo = (days: number) => worldAgo(world, days * DAY)
  // Gives 17:00 local time on the day that many days from now. A negative count gives a deadline
  // already past, as -5 does for the expired send.
  const dueIn = (days: number) => new Date(new Date(addDays(world.now(), days)).setHours(17, 0, 0, 0)).toISOString()
  const packet = (name: string, slugs: DemoFormSlug[], rest: Partial<Bundle>) => {
    const items = slugs.map((slug, order_index) => ({
      form_id: demoForm(world, slug).form_id,
      required: true,
      order_index,
    }))
    return addBundle(daysAgo(30), { practiceId, name, items, ...rest })
  }
  // `rest` is spread last, so a caller can override what comes from the packet or the client. The
  // deadline is the one field it has to give.
  const send = (
    days: number,
    bundle: Bundle,
    client: typeof CLIENTS.maya,
    rest: Pick<Assignment, 'deadline_at'> & Partial<Assignment>,
  ) =>
    assign(daysAgo(days), {
      practiceId,
      bundle_id: bundle.bundle_id,
      bundle_name: bundle.name,
      items: bundle.items,
      recipient_name: client.name,
      recipient_email: client.email,
      recipient_phone: client.phone,
      ...rest,
    })
  // Plays the first `count` consent answers, each as a submission carrying the facts of this send,
  // so that it belongs to the packet and does not stand alone.
  const sign = (days: number, sent: Assignment, client: typeof CLIENTS.maya, count: number) => {
    for (const [slug, answers] of consentAnswers(daysAgo(days), client).slice(0, count)) {
      const { form_id } = demoForm(world, slug)
      playSubmission(daysAgo(days), form_id, answers, { packet: packetFactsOf(sent, form_id) })
    }
  }

  const newClient = packet('New adult client', ['consent-to-treatment', 'new-client-intake', 'telehealth-agreement'], {
    description: 'A few forms before your first visit. They take about ten minutes.',
  })
  const consents = packet('Consent forms', ['consent-to-treatment', 'telehealth-agreement'], {})
  packet('Couples intake', [], { enabled: false })

  send(12, newClient, CLIENTS.jordan, { deadline_at: dueIn(-5), ended: 'expired' })
  // The deadline is the first full hour at least 19 hours ahead: at 10:20 UTC, 10.33 + 19 rounds
  // up to 30, so 06:00 the next day. The reminder of two days ago then lies just under three days
  // before it, which fits its `days_before_deadline` of 3.
  const theo = send(6, newClient, CLIENTS.theo, {
    deadline_at: new Date(Math.ceil(world.now() / HOUR_MS + 19) * HOUR_MS).toISOString(),
    reminders_sent: [{ sent_at: minutesAgo(world, 2 * DAY), type: 'auto', days_before_deadline: 3 }],
  })
  sign(2, theo, CLIENTS.theo, 1)
  sign(1.1, send(3, consents, CLIENTS.grace, { deadline_at: dueIn(4) }), CLIENTS.grace, 2)
  send(0.2, newClient, CLIENTS.noah, { deadline_at: dueIn(7) })
}

export function sentFormsDemo({ world }: DemoService): Demo {
  const waiting = () =>
    assignments(world).filter(
      (send) => send.practiceId === DEMO.practiceId && !send.ended && progressOf(world, send).status !== 'completed',
    )
  const labelOf = ({ recipient_name, bundle_name }: Assignment) => `${recipient_name}: ${bundle_name}`
  const action = (label: string, change: (send: Assignment) => unknown): DemoAction => ({
    label,
    fields: [
      {
        name: 'id',
        label: 'Send',
        value: waiting().map((send) => ({ value: send.assignment_id, label: labelOf(send) })),
      },
    ],
    // Searches the waiting sends again, because the choices were listed when the action was built
    // and the send may have ended since.
    run({ id }) {
      const send = waiting().find(({ assignment_id }) => assignment_id === id)
      if (!send) return 'That send is no longer waiting.'
      change(send)
      return 'Forms › Sent shows it when Kivo next has the focus.'
    },
  })

  return {
    title: 'Sent forms',
    seed: () => seed(world),
    sealsTo: { scope_type: 'inbox', scope_id: DEMO.owner },
    links: () => waiting().map((send) => ({ label: labelOf(send), href: intakePath(send) })),
    // A send's first automatic reminder is recorded as 3 days before the deadline and later ones
    // as 1 day before.
    actions: () => [
      action('Email the automatic reminder', ({ reminders_sent }) =>
        reminders_sent.push({
          sent_at: timestamp(world),
          type: 'auto',
          days_before_deadline: reminders_sent.length > 0 ? 1 : 3,
        }),
      ),
      action('Let it expire', (send) => Object.assign(send, { ended: 'expired', deadline_at: timestamp(world) })),
    ],
  }
}
