/*
 * Gives the practice a filled-in business record, a mailing address, a colleague's role and one
 * open invite, then offers actions that play what others would do to them. Seeding and actions
 * change the same records in the world. The invite actions are built from the invites open at that
 * moment, so an invite that is no longer open loses its action when the list is next built.
 */
import { randomUUID } from 'node:crypto'

import { DAY_MS } from '#shared/time/day.ts'
import { acceptInvite, invitesOf } from '#standin/lineMembers.ts'
import { addressesOf, handoverRecords } from '#standin/practice/handover.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'

import type { Demo, DemoService } from './demo.ts'
import { DEMO, minutesAgo } from './demoPractice.ts'

const { practiceId, colleague } = DEMO

export function practiceDemo({ world }: DemoService): Demo {
  // Callers write straight to the object this returns, so it has to be the stored record and not a
  // copy.
  const details = () => practiceDetailsOf(world, practiceId)

  /** Colleagues hand their addresses over from a phone, which the stand-in can't play with real keys. */
  function handOver(): string {
    const { successors, byPhone } = handoverRecords(world)
    // An address waits when the successors record has an entry under its id. Those ids go to
    // byPhone; addresses without a successor are left alone, and with none waiting nothing is
    // added.
    const waiting = addressesOf(world, practiceId, colleague).filter(({ id }) => successors[id])
    byPhone.push(...waiting.map(({ id }) => id))
    return waiting.length > 0
      ? 'The removal goes on by itself.'
      : 'Sam has no address that waits for someone. Remove Sam in Settings › Team first.'
  }

  return {
    title: 'Practice and team',
    seed: () => {
      Object.assign(details().business, {
        legal_name: 'Willow Counseling PLLC',
        entity_type: 'pllc',
        ein_last4: '4821',
        street: '1200 SW Willow St',
        city: 'Portland',
        state: 'OR',
        postal_code: '97205',
        website: 'willowcounseling.example',
        specialty: 'therapy',
        brand_registered: true,
        brand_status: 'approved',
      })
      details().mailing = { line1: 'PO Box 1180', line2: '', city: 'Portland', state: 'OR', postal_code: '97207' }
      // Both practice and person must match, so the colleague's role in another practice stays as
      // it is.
      for (const one of world.records.memberships)
        if (one.practiceId === practiceId && one.sub === colleague) one.role = 'clinician'
      // Created 26 × 60 = 1,560 minutes ago and valid for six more days, so it is still open when
      // the demo starts.
      invitesOf(world).push({
        invite_id: randomUUID(),
        practiceId,
        intended_email: 'kim.ito@example.com',
        role: 'scheduler',
        line_ids: [DEMO.frontDesk],
        status: 'OPEN',
        created_at: minutesAgo(world, 26 * 60),
        expires_at: new Date(world.now() + 6 * DAY_MS).toISOString(),
      })
    },
    actions: () => [
      {
        label: 'The carriers haven’t registered the business yet',
        run: () => {
          // Undoes just the two registration fields that seeding set; the name, address and the
          // rest stay.
          Object.assign(details().business, { brand_registered: false, brand_status: null })
          return 'Its details can be changed in Settings › Practice details.'
        },
      },
      {
        label: 'The practice has no time zone',
        run: () => {
          details().timezone = null
          return 'Nobody has chosen one. The service counts in Central time until someone does.'
        },
      },
      { label: 'Sam’s phone hands over their email address', run: handOver },
      ...invitesOf(world)
        .filter(({ status }) => status === 'OPEN')
        .map((invite) => ({
          label: `${invite.intended_email} accepts the invite`,
          // Accepting happens when the action runs, not while the list is built.
          run: () => `${acceptInvite(world, invite).firstName} can sign in now. See “Demo logins”.`,
        })),
    ],
  }
}
