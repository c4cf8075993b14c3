/*
 * Runs the texting registration against canned routes and checks which answers it accepts, which
 * it fills in and which it rejects. The preview route is replaced between calls, so the order of
 * the steps matters.
 */
import { expect, test } from 'vitest'

import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createTextingRegistration } from './textingRegistrationCore.ts'

test('texting registration accepts only valid responses', async () => {
  const preview = 'GET /lines/a/texting/10dlc-optin-preview'
  const routes = {
    'GET /lines/a/texting-fee': gives({ fee_cents: 400, texting_available: 'yes' }),
    'POST /lines/a/refresh-10dlc': gives({ campaign_status: 'VERIFIED' }),
    'POST /lines/a/submit-10dlc': gives({ already_submitted: true }),
    [preview]: refuses(404),
  }
  const { request, seen } = createTestRequest(routes)
  const line = createTextingRegistration({ request, requireSession: async () => ({}) })
  // The text 'yes' is not a boolean, so texting_available is dropped.
  expect(await line.getTextingFee('a')).toEqual({ fee_cents: 400 })
  expect(await line.get10dlcOptInPreview('a')).toEqual({ kind: 'unsupported' })
  routes[preview] = gives({ messageFlow: 'x' })
  // The request succeeded but optinMessage is missing, so the status reads 502 and not the one
  // received.
  await expect(line.get10dlcOptInPreview('a')).rejects.toThrow('10dlc_optin_preview_failed|502')
  routes[preview] = gives({ messageFlow: 'x', optinMessage: 'y' })
  expect(await line.get10dlcOptInPreview('a')).toMatchObject({ kind: 'server', method: '', pageUrl: '' })
  expect(await line.refresh10dlc('a')).toMatchObject({ ok: true, campaign_status: 'VERIFIED', sms_enabled: false })
  // Without force, no body is sent.
  expect(seen.at(-1)).toEqual({ path: 'POST /lines/a/refresh-10dlc' })
  const submitted = await line.submit10dlc('a', { x: 1 }, 0)
  expect(submitted).toEqual({ ok: true, message: 'Submitted', already_submitted: true })
  // A fee of 0 is an agreed price and must still be sent.
  expect(seen.at(-1)?.body).toEqual({ campaignContent: { x: 1 }, accept_fee_cents: 0 })
})
