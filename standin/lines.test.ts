/*
 * Checks lines, the refusal of unknown fields and the calendar over real HTTP requests. All tests
 * share one server and its world, so what one leaves behind, such as the Billing line, is there
 * for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'

import { book } from './schedule/records.ts'
import { startStandin } from './standin.ts'
import { openSession } from './world.ts'

let standin: Awaited<ReturnType<typeof startStandin>>
// The void makes the hook resolve to nothing; vitest would treat a returned function as a cleanup
// step.
beforeAll(async () => void (standin = await startStandin()))
afterAll(() => standin.stop())

/**
 * Opens the session directly in the world, without a login, and always in the practice "willow".
 * Call it inside a test, since standin is set only once beforeAll has run.
 */
function signIn(sub: string) {
  const { token } = openSession(standin.world, sub, 'willow')
  return async (method: string, path: string, body?: unknown) => {
    // An empty object is still sent as a body; only undefined sends none.
    const answer = await fetch(standin.origin + path, {
      method,
      headers: { authorization: `Bearer ${token}` },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    })
    return { status: answer.status, body: (await answer.json()) as Record<string, never> }
  }
}

// Sam orders a number that is already taken and still gets 403, because the admin check comes
// before the one for the number.
test('a number is sold once; members see their own lines only', async () => {
  const [dana, sam] = [signIn('kivo:dana'), signIn('kivo:sam')]
  const free = (await dana('GET', '/lines/available?area_code=971&limit=1')).body.numbers as unknown as {
    phone_number: string
  }[]
  const order = { phone_number: free[0]?.phone_number, display_name: 'Billing' }
  await dana('POST', '/lines', order)
  expect(await dana('POST', '/lines', order)).toMatchObject({ status: 409 })
  expect(await sam('POST', '/lines', order)).toMatchObject({ status: 403 })
  const namesFor = async (who: typeof dana) =>
    ((await who('GET', '/lines')).body.lines as unknown as { display_name: string }[]).map((line) => line.display_name)
  // Nobody is a member of Billing, so Dana sees it as an administrator. She is also on harbor's
  // main line, but that belongs to another practice than her session.
  expect([await namesFor(dana), await namesFor(sam)]).toEqual([['Front desk', 'Dana', 'Billing'], ['Front desk']])
})

// Three notations are expected: a dot for an unknown key inside a record, {} for a record where
// none belongs, and ? for a query parameter.
test('a field that the service doesn’t know is refused, also within a record and in the query', async () => {
  const dana = signIn('kivo:dana')
  const refused = async (method: string, path: string, body?: object) => (await dana(method, path, body)).body.error
  expect([
    await refused('PATCH', '/lines/willow-front', { hold_music: { volume: 1 }, display_name: { en: 'Desk' } }),
    await refused('DELETE', '/people/p1?if_rev=1&force=1'),
  ]).toMatchObject([
    { details: { fields: ['hold_music.volume', 'display_name{}'] } },
    { details: { fields: ['?force'] } },
  ])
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
  // Books directly in the world, with no request, and takes the first time that was offered.
  const { id } = book(standin.world, 'willow-front', first, { from_number: '+15035550150', name: 'Ana' })
  // The remaining times move up by one. The cut to rest.length allows for a further time at the
  // end of the new list.
  expect((await offered()).times.slice(0, rest.length)).toEqual(rest)
  await dana('POST', `/scheduling/appointments/${id}/cancel`)
  expect((await offered()).times[0]).toBe(first)
})
