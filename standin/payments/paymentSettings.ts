/*
 * Keeps the payments settings of each practice and works out from a member's role what that member
 * may do with payments. paymentSettings makes a practice's record on first use and hands out the
 * record itself, so a state that the payout code writes shows in later answers here. withRight
 * puts both checks, state and right, in front of a route handler, while mayIn gives the bare yes
 * or no.
 */
import { PAYMENTS_ACTIONS, type PaymentsCapability } from '#shared/practice/payments.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { type Caller, membershipOf, signedIn, type World } from '#standin/world.ts'

type PaymentsAction = (typeof PAYMENTS_ACTIONS)[number]

interface PaymentSettings {
  state: PaymentsCapability['state']
  missedVisitPolicy: { enabled: boolean; held: boolean }
  needs1557: boolean
}

export function paymentSettings(world: World, practiceId: string): PaymentSettings {
  const all = world.feature<Record<string, PaymentSettings>>('paymentSettings', () => ({}))
  return (all[practiceId] ??= {
    state: 'available',
    missedVisitPolicy: { enabled: false, held: false },
    needs1557: false,
  })
}

const ACTIONS_BY_ROLE: Record<string, readonly string[]> = {
  owner: PAYMENTS_ACTIONS,
  admin: PAYMENTS_ACTIONS.filter((action) => action !== 'setup'),
}
const TEAM_ACTIONS = ['send', 'edit_own', 'cancel_own']

export function mayIn(world: World, { practiceId, person }: Caller, action: string): boolean {
  const member = membershipOf(world, practiceId, person.sub)
  // A caller without a membership gets false. Owner and admin have their own lists, and every
  // other role falls back to TEAM_ACTIONS.
  return !!member && (ACTIONS_BY_ROLE[member.role] ?? TEAM_ACTIONS).includes(action)
}

/** For what needs a right. Payments that the practice doesn't have answer 404, as if the path didn't exist. */
export const withRight = (
  world: World,
  action: PaymentsAction,
  handler: (request: Request, caller: Caller) => Answer | Promise<Answer>,
): Handler =>
  signedIn(world, (request, caller) => {
    // The state is checked before the right, so while payments are unavailable a member without
    // the right also gets 404, not 403.
    if (paymentSettings(world, caller.practiceId).state === 'unavailable') return refuse(404, 'NOT_FOUND')
    return mayIn(world, caller, action) ? handler(request, caller) : refuse(403, 'PAYMENTS_FORBIDDEN')
  })

export function paymentSettingRoutes(world: World): Routes {
  return {
    'GET /capabilities': signedIn(world, (_request, caller) => {
      // With signedIn alone, 'unavailable' is told here as a state instead of a 404.
      const { state } = paymentSettings(world, caller.practiceId)
      const actions = Object.fromEntries(PAYMENTS_ACTIONS.map((action) => [action, mayIn(world, caller, action)]))
      return ok({ payments: { state, actions, read_only_until: null, evidence_pdf: mayIn(world, caller, 'refund') } })
    }),
    'GET /payments/missed-visit-policy': signedIn(world, (_request, { practiceId }) =>
      ok({ policy: paymentSettings(world, practiceId).missedVisitPolicy }),
    ),
    'GET /practice/compliance-profile': signedIn(world, (_request, { practiceId }) =>
      ok({ flags: { needs_1557: paymentSettings(world, practiceId).needs1557 } }),
    ),
  }
}
