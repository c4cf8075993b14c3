import { expect, test, vi } from 'vitest'
import { z } from 'zod'

import { orElse, rejecting } from './orElse.ts'

test('a bad argument runs nothing, and each kind of failure gets the channel’s own answer', async () => {
  const run = vi.fn<(argument: { id: string }) => Promise<string>>()
  const schema = z.strictObject({ id: z.string() })
  const answering = orElse(schema, run, { badArgument: () => 'bad', failure: (error) => `failed: ${String(error)}` })
  expect(await answering({ id: 'a', more: 1 } as never)).toBe('bad')
  expect(run).not.toHaveBeenCalled()

  run.mockRejectedValue('gone')
  expect(await answering({ id: 'a' })).toBe('failed: gone')

  const throwing = orElse(schema, run, { badArgument: rejecting('invalid_request'), failure: rejecting('not_read') })
  await expect(throwing({} as never)).rejects.toThrow('invalid_request')
  await expect(throwing({ id: 'a' })).rejects.toThrow('not_read')
})
