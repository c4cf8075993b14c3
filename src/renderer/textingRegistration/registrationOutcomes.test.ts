import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { CampaignState } from '#shared/lines/textingRegistration.ts'

import { submitCampaign } from './campaign/submitCampaign.ts'
import { submitTollFree } from './tollFree/submitTollFree.ts'
import { EMPTY_TOLL_FREE_FORM, tollFreeContentOf } from './tollFree/tollFreeRules.ts'

afterEach(() => void vi.unstubAllGlobals())

/**
 * Makes a bridge call that rejects with the app's error text, its fields parted by bars.
 * fails(503) ends in "|503||": a status without code or message.
 */
const fails =
  (status: number, code = '', message = '') =>
  async () => {
    throw new Error(
      `Error invoking remote method 'x': Error: kivo_api_error|submit_failed|${status}|${code}|${message}`,
    )
  }
const nothingToSave = async () => {}
const campaign = { lineId: 'a', specialty: null, saveBusiness: nothingToSave, content: {}, feeCents: 1900 }
const state = (campaign_status: string | null): CampaignState => ({
  ok: true,
  campaign_status,
  campaign_status_reason: null,
  campaign_status_reason_raw: null,
  sms_enabled: false,
})

// The submission itself fails with status 0 in all four cases, so the outcome hangs on what
// refresh10dlc finds afterwards.
test.each([
  { why: 'arrived', look: async () => state('PENDING'), outcome: 'submitted' },
  { why: 'never arrived', look: async () => state(null), outcome: 'notArrived' },
  { why: 'is still the refused one', look: async () => state('REJECTED'), outcome: 'notArrived' },
  { why: 'can’t be looked up either', look: fails(503), outcome: 'unsure' },
])('after a lost answer, a campaign that $why is $outcome', async ({ look: refresh10dlc, outcome }) => {
  const submit10dlc = vi.fn<typeof window.kivo.lines.submit10dlc>(fails(0, 'UNKNOWN'))
  playKivo({ lines: { submit10dlc, refresh10dlc } })
  expect(await submitCampaign(campaign)).toEqual({ kind: outcome })
  // A lost answer must lead to a lookup, not to a second submission.
  expect(submit10dlc).toHaveBeenCalledTimes(1)
})

test('a fee that changed meanwhile is read again, and nothing is submitted without the business details', async () => {
  const submit10dlc = vi.fn<typeof window.kivo.lines.submit10dlc>(fails(409, 'fee_confirmation_required'))
  playKivo({ lines: { submit10dlc, getTextingFee: async () => ({ fee_cents: 2500 }) } })
  expect(await submitCampaign(campaign)).toEqual({ kind: 'feeChanged', fee: { fee_cents: 2500 } })
  // The count below stays at 1, from the first call: when saveBusiness fails, submit10dlc isn't
  // reached.
  const refused = await submitCampaign({ ...campaign, saveBusiness: fails(503) })
  expect(refused).toMatchObject({ kind: 'refused', message: 'Nothing was sent. Check your connection and try again.' })
  expect(submit10dlc).toHaveBeenCalledTimes(1)
})

// The code has to outweigh the status here, since a bare 502 could leave open whether the request
// went through.
test('a carrier’s refusal counts as one, although it comes as a gateway error', async () => {
  playKivo({ lines: { submitTollFreeVerification: fails(502, 'CARRIER_SUBMISSION_FAILED', 'They are closed.') } })
  const content = tollFreeContentOf(EMPTY_TOLL_FREE_FORM)
  const submission = { lineId: 'a', saveBusiness: nothingToSave, content, feeCents: 0, submittedAt: null }
  expect(await submitTollFree(submission)).toMatchObject({ kind: 'refused', message: 'They are closed.' })
})
