/*
 * Checks the bridge against a fake transport and the real channel declarations: which channel and
 * argument a call sends, how a listener gets its payload, and which entries stay hidden.
 */
import { expect, test, vi } from 'vitest'

import { createKivoBridge } from './kivoBridge.ts'

const transport = {
  invoke: vi.fn<(...sent: unknown[]) => Promise<unknown>>(async () => 'answer'),
  send: () => {},
  // Pushes one payload as soon as someone subscribes, so the listener test needs no separate
  // trigger.
  on: (_channel: string, hear: (...values: unknown[]) => void) => {
    hear({ requestId: 'r1' })
    return () => {}
  },
}
const kivo = createKivoBridge(transport)

test('a call sends its one argument, or none', async () => {
  await expect(kivo.fax.setDone('f1', true)).resolves.toBe('answer')
  expect(transport.invoke).toHaveBeenLastCalledWith('fax:setDone', { faxId: 'f1', done: true })
  await kivo.payments.account.remind()
  expect(transport.invoke).toHaveBeenLastCalledWith('payments:accountRemind')
  await kivo.updater.choose('later')
  expect(transport.invoke).toHaveBeenLastCalledWith('updater:choose', 'later')
})

test('arguments that can’t be serialised reject instead of throwing', async () => {
  // The method is async, so the TypeError from arranging the argument arrives as a rejection.
  await expect(kivo.emailImages.upload(undefined as never)).rejects.toThrow(TypeError)
})

test('a listener receives the payload in the declared position', () => {
  const heard = vi.fn<(...values: unknown[]) => void>()
  kivo.auth.onCompleted(heard)
  // This entry's listenerArguments puts an empty object first and the payload second.
  expect(heard).toHaveBeenCalledWith({}, { requestId: 'r1' })
})

test('internal channels are not exposed on window.kivo', () => {
  expect(kivo.session).not.toHaveProperty('unbridged')
})
