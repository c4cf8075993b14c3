/*
 * Drives linkBridge through a fake session that keeps its listeners by event name, so the test
 * itself plays the browser. Two documents follow each other in one frame and both number their
 * file 1; each message must get the bytes of its own document.
 */
import { expect, test } from 'vitest'

import { linkBridge } from './bridgeLink.ts'
import type { Session } from './connection.ts'

test('a file that a page sends right before it is replaced arrives whole, and never as one of the next page', async () => {
  const hear = new Map<string, (event: object) => void>()
  const session = { on: (name: string, listener: () => void) => hear.set(name, listener), send: async () => ({}) }
  const received: string[] = []
  await linkBridge(session as unknown as Session, 'top', '', async (channel, [file]) => {
    if (file instanceof Blob) received.push(`${channel} ${await file.text()}`)
  })
  const open = (id: number) =>
    hear.get('Runtime.executionContextCreated')?.({ context: { id, auxData: { isDefault: true, frameId: 'top' } } })
  const post = (executionContextId: number, payload: string) =>
    hear.get('Runtime.bindingCalled')?.({ name: '__shellPost', payload, executionContextId })
  const ask = (from: number, ...messages: unknown[]) => post(from, `.${JSON.stringify(messages)}`)
  const file = { $: 'file', is: 1, type: '' }

  open(1)
  post(1, `=1,${btoa('for Ana')}`)
  // The first message takes the current turn, so the one with the file is still queued when
  // context 2 opens.
  ask(1, [1, 'other', false, []], [2, 'first', true, [file]])
  open(2)
  post(2, `=1,${btoa('for Ben')}`)
  ask(2, [1, 'second', true, [file]])
  await expect.poll(() => received).toEqual(['first for Ana', 'second for Ben'])
})
