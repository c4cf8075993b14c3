import { afterAll, beforeAll, expect, test } from 'vitest'

import { book } from './schedule/records.ts'
import { startStandin } from './standin.ts'
import { openSession } from './world.ts'

let standin: Awaited<ReturnType<typeof startStandin>>
beforeAll(async () => void (standin = await startStandin()))
afterAll(() => standin.stop())

function signIn(sub: string) {
  const { token } = openSession(standin.world, sub, 'willow')
  return async (method: string, path: string, body?: unknown) => {
    const answer = await fetch(standin.origin + path, {
      method,
      headers: { authorization: `Bearer ${token}` },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    })
    return { status: answer.status, body: (await answer.json()) as Record<string, never> }
  }
}

test('a number is sold once, whatever the request id; members see their own lines only', async () => {
  const [dana, sam] = [signIn('kivo:dana'), signIn('kivo:sam')]
  const free = (await dana('GET', '/lines/available?area_code=971&limit=1')).body.numbers as unknown as object[]
  const order = { ...free[0], display_name: 'Billing', request_id: 'r1' }
  await dana('POST', '/lines', order)
  expect(await dana('POST', '/lines', order)).toMatchObject({ status: 409 })
  expect(await sam('POST', '/lines', order)).toMatchObject({ status: 403 })
  const namesFor = async (who: typeof dana) =>
    ((await who('GET', '/lines')).body.lines as unknown as { display_name: string }[]).map((line) => line.display_name)
  expect([await namesFor(dana), await namesFor(sam)]).toEqual([['Front desk', 'Dana', 'Billing'], ['Front desk']])
})

test('a calendar offers only times that are open', async () => {
  const dana = signIn('kivo:dana')
  await dana('POST', '/lines/willow-front/scheduling/enable')
  const offered = async () =>
    (await dana('POST', '/lines/willow-front/scheduling/preview', {})).body.data as unknown as { times: string[] }
  const [first = '', ...rest] = (await offered()).times
  await dana('POST', '/lines/willow-front/keypair', {
    public_key_b64: Buffer.alloc(32, 9).toString('base64'),
    wrapped_private_key: {},
  })
  const { id } = book(standin.world, 'willow-front', first, { from_number: '+15035550150', name: 'Ana' })
  expect((await offered()).times.slice(0, rest.length)).toEqual(rest)
  await dana('POST', `/scheduling/appointments/${id}/cancel`)
  expect((await offered()).times[0]).toBe(first)
})
