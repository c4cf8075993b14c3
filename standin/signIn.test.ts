/*
 * Runs the sign-in routes over real HTTP against one server that both tests share. The first test
 * follows a device code from its start through the portal to a session; the second makes an answer
 * get lost and checks that the request was still handled.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'

import { startStandin } from './standin.ts'

let standin: Awaited<ReturnType<typeof startStandin>>
beforeAll(async () => void (standin = await startStandin()))
afterAll(() => standin.stop())

/**
 * Reads the body whatever the status, so refusals can be checked like successes.
 */
const post = (path: string, body: unknown, headers = {}) =>
  fetch(standin.origin + path, { method: 'POST', body: JSON.stringify(body), headers }).then(async (answer) => ({
    status: answer.status,
    body: (await answer.json()) as Record<string, unknown>,
  }))
const onPortal = (fields: Record<string, string>) =>
  fetch(`${standin.origin}/portal/`, { method: 'POST', body: new URLSearchParams(fields) }).then((page) => page.text())

test('a person signs in on the portal and the code gives one session', async () => {
  const { device_code = '' } = (await post('/device/start', {})).body as Record<string, string>
  const login = { device_code, email: 'dana@example.com', password: 'correct horse battery' }
  expect((await post('/device/poll', { device_code })).body).toEqual({ status: 'authorization_pending' })
  // A wrong password leaves the code undecided, so the same code can be tried again. The right one
  // without a practice brings up the choice of practice, and the third post makes that choice.
  expect(await onPortal({ ...login, password: 'wrong' })).toContain('don’t match')
  expect(await onPortal(login)).toContain('Harbor Family Therapy')
  await onPortal({ ...login, practice: 'harbor' })

  const { body } = await post('/device/poll', { device_code })
  expect(body).toMatchObject({ status: 'approved', practice_id: 'harbor' })
  // The approved answer used up the code, so a second poll no longer finds it.
  expect((await post('/device/poll', { device_code })).status).toBe(404)
  const switched = await post(
    '/session/switch-practice',
    { practice_id: 'nowhere' },
    { authorization: `Bearer ${String(body.access_token)}` },
  )
  expect(switched.body).toMatchObject({ error: { code: 'INVALID_PRACTICE' } })
})

test('a lost answer has done its work', async () => {
  standin.router.fail('POST /device/start', { kind: 'lost-answer' })
  const before = standin.router.seen.length
  await expect(post('/device/start', {})).rejects.toThrow('fetch failed')
  // The client sees a failed fetch, yet the server has counted one more request.
  expect(standin.router.seen.length).toBe(before + 1)
  expect((await post('/device/start', {})).status).toBe(200)
})
