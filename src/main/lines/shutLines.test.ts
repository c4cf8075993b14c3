/*
 * Checks which lines are reported as lacking a key and whom they name as able to send it, with
 * plain functions standing in for the store, the session and the service.
 */
import { expect, test } from 'vitest'

import type { DeviceLink } from '#shared/account/keyApi.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import { createShutLines } from './shutLines.ts'

test('a line without its key names who has it, unless it turns out to be somebody else’s line', async () => {
  const ofOthers = new Set<string>()
  const link = (device_id: string, sub: string, status = 'active') =>
    ({ scope_id: 'front', device_id, sub, display_name: sub, status }) as DeviceLink
  const { listShut } = createShutLines({
    list: () => [
      ...['front', 'kims'].map((id) => ({ id, display_name: id, mine: !ofOthers.has(id) }) as LineRecord),
      { id: 'left', display_name: 'left', mine: false, unattended: true } as LineRecord,
    ],
    // Every line asked about lacks its key, so only the membership filter can drop one.
    withoutKey: async (lineIds) => [...lineIds],
    // 'kims' stops being the person's line only during this read, so it must vanish when the list
    // is taken again.
    readMemberships: async () => ofOthers.add('kims'),
    whoIsSignedIn: async () => ({ sub: 'Dana', deviceId: 'laptop' }) as never,
    needsApproval: () => false,
    cannotReceive: () => false,
    waitsForKeys: () => false,
    linksOf: async () => [
      link('laptop', 'Dana'),
      link('kims', 'Kim'),
      link('phone', 'Kim'),
      link('old', 'Sam', 'revoked'),
    ],
  })
  // Of the four links, 'laptop' is this computer and 'old' is revoked. Kim's two devices give one
  // name.
  expect(await listShut('harbor')).toEqual([
    {
      id: 'front',
      name: 'front',
      needsApproval: false,
      cannotReceive: false,
      waitsForKeys: false,
      onOwnDevice: false,
      colleagues: ['Kim'],
    },
    expect.objectContaining({ id: 'left', unattended: true }),
  ])
})
