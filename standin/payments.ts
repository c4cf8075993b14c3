/*
 * Answers what the signed-in person may do with payments, and which payment settings the practice
 * has. The routes read both afresh from the world on each request, so a changed role or setting
 * shows in the next answer.
 */
import { PAYMENTS_ACTIONS, type PaymentsCapability } from '#shared/payments.ts'

import { ok, type Routes } from './router.ts'
import { signedIn, type World } from './world.ts'

interface PaymentSettings {
  state: PaymentsCapability['state']
  missedVisitPolicy: { enabled: boolean; held: boolean }
  needs1557: boolean
}

/**
 * The defaults are stored at the first read. Callers get the stored object itself, so what they
 * change in it stays.
 */
export function paymentSettings(world: World, practiceId: string): PaymentSettings {
  const all = world.feature<Record<string, PaymentSettings>>('paymentSettings', () => ({}))
  return (all[practiceId] ??= {
    state: 'available',
    missedVisitPolicy: { enabled: false, held: false },
    needs1557: false,
  })
}

/**
 * Admins may do all but the setup.
 */
const ACTIONS_BY_ROLE: Record<string, readonly string[]> = {
  owner: PAYMENTS_ACTIONS,
  admin: PAYMENTS_ACTIONS.filter((action) => action !== 'setup'),
  member: ['send', 'edit_own', 'cancel_own'],
}

export function paymentRoutes(world: World): Routes {
  return {
    'GET /capabilities': signedIn(world, (_request, { practiceId, person }) => {
      const { role = '' } =
        world.records.memberships.find((one) => one.practiceId === practiceId && one.sub === person.sub) ?? {}
      // Each known action is listed, with false where the role lacks it or has no entry in the
      // table.
      const actions = Object.fromEntries(
        PAYMENTS_ACTIONS.map((action) => [action, ACTIONS_BY_ROLE[role]?.includes(action) ?? false]),
      )
      return ok({ payments: { state: paymentSettings(world, practiceId).state, actions, read_only_until: null } })
    }),
    'GET /payments/missed-visit-policy': signedIn(world, (_request, { practiceId }) =>
      ok({ policy: paymentSettings(world, practiceId).missedVisitPolicy }),
    ),
    'GET /practice/compliance-profile': signedIn(world, (_request, { practiceId }) =>
      ok({ flags: { needs_1557: paymentSettings(world, practiceId).needs1557 } }),
    ),
  }
}
