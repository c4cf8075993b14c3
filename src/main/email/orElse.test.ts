/*
 * Checks that `orElse` answers a bad argument without running the call, and that a rejected call
 * goes through `failure`, both with plain answers and with `rejecting`.
 */
import { expect, test, vi } from 'vitest'
import { z } from 'zod'

import type { Sender } from '#shell/api.ts'

import { orElse, rejecting } from './orElse.ts'

const from = {} as Sender

test('a bad argument runs nothing, and each kind of failure gets the channel’s own answer', async () => {
  const run = vi.fn<(argument: { id: string }) => Promise<string>>()
  const schema = z.strictObject({ id: z.string() })
  const answering = orElse(schema, run, { badArgument: () => 'bad', failure: (error) => `failed: ${String(error)}` })
  expect(await answering({ id: 'a', more: 1 } as never, from)).toBe('bad')
  expect(run).not.toHaveBeenCalled()

  // The rejection stays in force, so the second handler below meets it too.
  run.mockRejectedValue('gone')
  expect(await answering({ id: 'a' }, from)).toBe('failed: gone')

  const throwing = orElse(schema, run, { badArgument: rejecting('invalid_request'), failure: rejecting('not_read') })
  // `badArgument` throws before there is a promise, hence `toThrow` on a wrapped call and not
  // `rejects`.
  expect(() => throwing({} as never, from)).toThrow('invalid_request')
  await expect(throwing({ id: 'a' }, from)).rejects.toThrow('not_read')
})
