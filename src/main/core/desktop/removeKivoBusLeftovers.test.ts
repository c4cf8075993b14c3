import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, expect, test } from 'vitest'

import { removeKivoBusLeftoversWith } from './removeKivoBusLeftovers.ts'

const folder = mkdtempSync(join(tmpdir(), 'kivo-bus-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('leftovers of the old bus are removed once; a failure is retried, and other files stay', async () => {
  const places = {
    marker: join(folder, 'marker'),
    socket: join(folder, 'bus.sock'),
    registry: join(folder, 'registry'),
  }
  mkdirSync(places.registry)
  const server = createServer()
  await new Promise<void>((done) => void server.listen(places.socket, done))
  const first = removeKivoBusLeftoversWith(places, Date.now)
  expect(first).toEqual({ ran: true, socket_removed: true, registry_removed: false, failed: ['registry'] })
  server.close()

  rmSync(places.registry, { recursive: true })
  writeFileSync(places.socket, 'not a socket')
  expect(removeKivoBusLeftoversWith(places, Date.now)).toMatchObject({ ran: true, socket_removed: false, failed: [] })
  expect([existsSync(places.socket), removeKivoBusLeftoversWith(places, Date.now).ran]).toEqual([true, false])
})
