import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { changeLine, type Line } from '#standin/lines.ts'
import { refuse, type Answer } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

interface Fees {
  /** What a first submission costs, and each one after a refusal. */
  cents: number
  charges: { lineId: string; cents: number }[]
}

export const textingFees = (world: World) => world.feature<Fees>('textingFees', () => ({ cents: 1950, charges: [] }))

/** Takes the fee that the person agreed to, or refuses when it has changed meanwhile. */
export function charge(world: World, line: Line, due: boolean, accepted: unknown): Answer | null {
  const { cents, charges } = textingFees(world)
  if (!due || cents === 0) return null
  if (accepted !== cents) return refuse(409, 'FEE_CONFIRMATION_REQUIRED', { fee_cents: cents }, 'The fee has changed.')
  charges.push({ lineId: line.id, cents })
  return null
}

export const DECISIONS = ['approve', 'refuse', 'ask'] as const
export type Decision = (typeof DECISIONS)[number]

const TOLL_FREE_WORDS = { approve: 'Verified', refuse: 'Rejected', ask: 'Waiting For Customer' }

/** What the carriers say about a number, days after it was submitted. */
export function decide(world: World, line: Line, decision: Decision, reason: string): void {
  const why = decision === 'approve' ? null : reason
  const approved = { sms_enabled: decision === 'approve' }
  changeLine(
    world,
    line,
    isTollFreeE164(line.number)
      ? { ...approved, toll_free_verification_status: TOLL_FREE_WORDS[decision], toll_free_verification_reason: why }
      : { ...approved, campaign_status: decision === 'approve' ? 'VERIFIED' : 'REJECTED', campaign_status_reason: why },
  )
}
