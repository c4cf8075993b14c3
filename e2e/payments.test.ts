import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { payoutsOf, setAccount } from '#standin/payments/payouts.ts'
import { addRequest, pay, paymentRequests, type StoredRequest } from '#standin/payments/requestRecords.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, soon, type Service } from './support/steps.ts'

const SESSION = { service_id: null, label: 'Therapy session', amount_cents: 25_000, qty: 1, tip_allowed: false }

/** Calls a write with a new draft key, as each press of a button does. */
const press = (page: Page, method: string, ...values: string[]) =>
  run<Record<string, unknown>>(page, `payments.${method}(${[...values, 'crypto.randomUUID()'].join(', ')})`)

const refund = (page: Page, { row }: StoredRequest) =>
  run<{ error?: { code: string; details: { step_up: { requestRef: string } } } }>(
    page,
    `payments.refund('${row.id}', crypto.randomUUID(), { amountCents: 20_000 })`,
  )

const happened = ({ timeline }: StoredRequest, event: string) => timeline.filter((one) => one.event === event).length

function request({ world }: Service, practiceId = 'willow') {
  return addRequest(world, practiceId, { items: [SESSION], channel: 'link' })
}

test('a reminder, a refund and a payout account whose answers are lost each happen once', async () => {
  const { kivo, page, service } = await atTheDesk()
  const { world, router } = service
  const lose = (route: string) => {
    router.fail(route, { kind: 'lost-answer' })
    router.fail(route, { kind: 'answer', answer: { status: 502 } })
  }

  lose('POST /payments/account')
  expect(await press(page, 'account.create')).toEqual({ error: { code: 'UNKNOWN' } })
  await run(page, 'session.lockNow()')
  await run(page, 'session.unlock()')
  expect(await press(page, 'account.create')).toEqual({ error: { code: 'STRIPE_SLOW' } })
  expect(await press(page, 'account.create')).toEqual({ ok: true, status: 'onboarding' })
  expect(await press(page, 'account.onboard')).toEqual({ ok: true, opened: true })
  expect((await kivo.desk.recorded()).opened.at(-1)).toMatch(/^https:\/\/connect\.stripe\.com\/setup\//)
  setAccount(world, 'willow', 'active')

  const stored = request(service)
  const id = `'${stored.row.id}'`
  lose('POST /payments/requests/:id/remind')
  expect(await press(page, 'remind', id)).toEqual({ error: { code: 'UNKNOWN' } })
  await run(page, 'session.lockNow()')
  await run(page, 'session.unlock()')
  expect(await press(page, 'remind', id)).toEqual({ error: { code: 'STRIPE_SLOW' } })
  expect(await press(page, 'remind', id)).toMatchObject({ ok: true, replayed: true })
  expect(happened(stored, 'reminded')).toBe(1)

  // Above the limit, the service wants a fresh sign-in first.
  pay(world, stored)
  const held = await refund(page, stored)
  expect(held).toMatchObject({
    error: { code: 'STEP_UP_REQUIRED', details: { step_up: { methods: ['fresh_sign_in'] } } },
  })
  const approve = () =>
    run(page, `payments.approveStepUp('${held.error?.details.step_up.requestRef}', { afterSignIn: true })`)
  await signIn(kivo)
  lose('POST /payments/requests/:id/refunds')
  expect(await approve()).toEqual({ status: 'failed' })
  expect(await refund(page, stored)).toEqual({ error: { code: 'STRIPE_SLOW' } })
  expect(await approve()).toMatchObject({
    status: 'done',
    response: { data: { request: { status: 'partly_refunded' } } },
  })
  expect(happened(stored, 'refunded')).toBe(1)
})

test('a payment link can be copied until the lock, and never reaches the page', async () => {
  const { kivo, page, service } = await atTheDesk({}, ({ world }) => setAccount(world, 'willow', 'active'))
  const created = await run<{ request: { id: string }; link_ready: boolean }>(
    page,
    `payments.create({ draftKey: crypto.randomUUID(), channel: 'link', items: [{ serviceId: 'svc_session', quantity: 1 }] })`,
  )
  expect(created).toMatchObject({ link_ready: true, request: { amount_cents: 15_000 } })
  const link = paymentRequests(service.world)[0]?.row.pay_url ?? ''
  expect(JSON.stringify(created)).not.toContain(link)

  const copy = () => run(page, `payments.copyLink('${created.request.id}')`)
  expect(await copy()).toEqual({ ok: true, copied: true })
  expect((await kivo.desk.recorded()).clipboard).toBe(link)
  await run(page, 'session.lockNow()')
  await run(page, 'session.unlock()')
  expect(await copy()).toEqual({ ok: true, copied: false })
})

test('offline the last list shows with its time, and a practice switch leaves none of it', async () => {
  const { page, service } = await atTheDesk()
  const { router } = service
  const { row } = request(service)
  const list = () => run<Record<string, unknown>>(page, 'payments.list()')
  expect(await list()).toMatchObject({ rows: [{ id: row.id }] })
  expect(JSON.stringify(await list())).not.toContain(row.pay_url)

  router.reachOnly(() => false)
  const cached = await list()
  expect(cached).toMatchObject({ order: 'date', rows: [{ id: row.id, items: [{ label: 'Therapy session' }] }] })
  expect(Date.now() - Number(cached.cached_at)).toBeLessThan(soon.timeout * 4)
  router.reachOnly(() => true)
  // What is asked before Kivo has noticed is asked again.
  await vi.waitUntil(async () => !(await list()).cached_at, soon)

  // The answer is still under way when the person leaves the practice.
  const answer = router.hold('GET /payments/requests')
  const asked = router.seen.length
  const late = list()
  await vi.waitUntil(() => router.seen.slice(asked).some(({ path }) => path === '/payments/requests'), soon)
  await run(page, "auth.switchPractice('harbor')")
  answer()
  expect(await late).toEqual({ error: { code: 'NOT_ALLOWED' } })
  await run(page, 'auth.getSession()')
  router.reachOnly((path) => !path.startsWith('/payments/'))
  expect(await list()).toEqual({ error: { code: 'OFFLINE' } })
})

test('the owner sets up payouts, reminds a client and sees the payment, whatever answers get lost', async () => {
  const { kivo, page, service } = await atTheDesk()
  const { world, router } = service
  // Until the account exists, payments have no pages.
  await go(page, '/help')
  await page.waitForURL('**/help')
  await go(page, '/payments/requests')
  await page.waitForURL('**/dashboard')
  await go(page, '/settings?tab=payments')
  await button(page, 'Set up payouts in Stripe').waitFor()
  router.fail('POST /payments/account', { kind: 'lost-answer' })
  router.fail('GET /payments/account', { kind: 'answer', answer: { status: 502 } })
  await button(page, 'Set up payouts in Stripe').click()
  await page.getByText(/^Kivo can’t tell whether that went through/).waitFor()
  await button(page, 'Set up payouts in Stripe').click()
  await page.getByRole('heading', { name: 'Finish in your browser' }).waitFor()
  expect((await kivo.desk.recorded()).opened.at(-1)).toMatch(/^https:\/\/connect\.stripe\.com\/setup\//)
  expect(payoutsOf(world, 'willow').account.created).toBe(1)
  setAccount(world, 'willow', 'active')
  await page.getByRole('heading', { name: 'Your payouts are set up' }).waitFor()
  await go(page, '/payments/requests')
  await page.getByText('No payment requests yet.').waitFor()

  const stored = request(service)
  const row = page.getByRole('row', { name: /\$250\.00/ })
  const remind = row.getByRole('button', { name: /^Remind,/ })
  await remind.waitFor()
  router.fail('POST /payments/requests/:id/remind', { kind: 'lost-answer' })
  await remind.press('Enter')
  await row.getByText('Reminded just now').waitFor()
  // Its button went away when it was done.
  await row.and(page.locator(':focus')).waitFor()
  await row.getByRole('alert').waitFor({ state: 'detached' })
  expect(happened(stored, 'reminded')).toBe(1)

  pay(world, stored)
  await row.waitFor({ state: 'detached' })
  await page.getByRole('radio', { name: 'Paid' }).click()
  await row.press('Enter')
  await page.getByRole('region', { name: 'Payment request', exact: true }).getByText('$250.00').waitFor()
  await page.waitForURL(`**/payments/requests/${stored.row.id}`)
  await button(page, 'Paid').press('Enter')
  await row.and(page.locator(':focus')).waitFor()
})

test('the page shows the last list offline, and none while Kivo is locked', async () => {
  const { page, service } = await atTheDesk(undefined, ({ world }) => setAccount(world, 'willow', 'active'))
  const { router } = service
  request(service)
  const row = page.getByRole('row', { name: /\$250\.00/ })
  await button(page, 'Payments').click()
  await row.waitFor()

  router.reachOnly(() => false)
  await page.evaluate(`dispatchEvent(new Event('focus'))`)
  await page.getByText(/^Last updated/).waitFor()
  expect(await row.getByRole('button', { name: /^Remind,/ }).isDisabled()).toBe(true)
  router.reachOnly(() => true)
  await button(page, 'Try again').click()
  await page.getByText(/^Last updated/).waitFor({ state: 'detached' })

  await run(page, 'session.lockNow()')
  await row.waitFor({ state: 'detached' })
  await run(page, 'session.unlock()')
  await row.waitFor()
})
