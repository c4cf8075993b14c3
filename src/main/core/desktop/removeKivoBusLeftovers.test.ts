/*
 * Runs the removal three times on real files in one folder: first with two failures, then with
 * their causes gone, and last to see that it no longer runs.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, expect, test, vi } from 'vitest'

import { removeKivoBusLeftoversWith } from './removeKivoBusLeftovers.ts'

const folder = mkdtempSync(join(tmpdir(), 'kivo-bus-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('leftovers of the old bus are removed once; a failure is retried, and other files stay', async () => {
  // Fails on the first run and succeeds from then on.
  const forgetScheme = vi
    .fn<() => Promise<boolean>>()
    .mockRejectedValueOnce(new Error('no xdg-mime'))
    .mockResolvedValue(true)
  const bus = {
    marker: join(folder, 'marker'),
    forgetScheme,
    socket: join(folder, 'bus.sock'),
    registry: join(folder, 'registry'),
  }
  // A folder in the place of the registry makes its removal fail.
  mkdirSync(bus.registry)
  const server = createServer()
  await new Promise<void>((done) => void server.listen(bus.socket, done))
  const first = await removeKivoBusLeftoversWith(bus, Date.now)
  expect(first).toEqual({
    ran: true,
    scheme_removed: false,
    socket_removed: true,
    registry_removed: false,
    failed: ['scheme', 'registry'],
  })
  server.close()

  rmSync(bus.registry, { recursive: true })
  // A plain file at the socket's path must stay, and doesn't count as a failure.
  writeFileSync(bus.socket, 'not a socket')
  expect(await removeKivoBusLeftoversWith(bus, Date.now)).toMatchObject({
    scheme_removed: true,
    socket_removed: false,
    failed: [],
  })
  expect([existsSync(bus.socket), (await removeKivoBusLeftoversWith(bus, Date.now)).ran]).toEqual([true, false])
  // Two calls for three runs: the last one didn't try again.
  expect(forgetScheme).toHaveBeenCalledTimes(2)
})
