import { expect, test } from 'vitest'

import { declared, IPC } from './declared.ts'
import { areas } from './index.ts'

test('every channel has a value of its own', () => {
  const values = [...Object.values(IPC), 'call-window-action', 'call-window-update']
  const literals = declared.map(({ name }) => name).filter((name) => name === name.toLowerCase())
  expect(new Set([...values, ...literals]).size).toBe(values.length + literals.length)
})

test('only the payment areas have the prefixes that the idle lock blocks', () => {
  const shut = Object.entries(IPC).filter(([, value]) => /^(payments|contactPayments):/.test(value))
  expect(shut.map(([name]) => name)).toEqual(Object.keys(IPC).filter((name) => /^(CONTACT_)?PAYMENTS_/.test(name)))
})

test.each([
  { why: 'a closed word', sent: areas.porting.start.argumentOf('+1', 'Desk', 'Fax' as 'fax'), is: { kind: 'voice' } },
  {
    why: 'an option wins over a field',
    sent: areas.calls.list.argumentOf('a', { lineId: 'b' } as object),
    is: { lineId: 'b' },
  },
  { why: 'only true is yes', sent: areas.deviceLinks.recover.argumentOf('c'), is: { removeOtherDevices: false } },
  { why: 'null for none', sent: areas.callManager.startOutbound.argumentOf('a', '911'), is: { e911Address: null } },
  { why: 'an office isn’t taken for a fax', sent: areas.fax.removeContact.argumentOf('c1'), is: { officeId: 'c1' } },
  {
    why: 'the target lies beside the PIN',
    sent: areas.portOut.setPin.argumentOf({ lineId: 'a' }, '1'),
    is: { lineId: 'a', pin: '1' },
  },
])('$why', ({ sent, is }) => expect(sent).toMatchObject(is))

test('empty options send no field', () => {
  expect(areas.mailingLists.remove.argumentOf('l', '')).toEqual({ listId: 'l' })
  expect(areas.payments.account.get.argumentOf()).toEqual({})
})

test('event payloads that come from outside are validated again', () => {
  expect(areas.fax.onChange.listenerArguments({ kind: 'other' } as never)).toEqual([
    { kind: 'fax', faxId: null, status: null },
  ])
  expect(areas.session.onLocked.listenerArguments(5 as never)).toEqual([undefined])
  expect(areas.callManager.onRingOnlyStopped.listenerArguments(undefined)).toEqual([{ stopped: false }])
})
