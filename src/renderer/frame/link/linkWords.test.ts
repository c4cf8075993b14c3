/*
 * Pins down the wording and the decisions of linkWords.ts, along with formatExpiry, against a
 * fixed moment. The small builders make devices with just the fields that the functions read.
 */
import { expect, test } from 'vitest'

import { formatExpiry } from '#shared/account/deviceLinks.ts'

import {
  approveFromText,
  lastUsedWords,
  otherDevicesList,
  recoveryConfirmCopy,
  spacedLinkCode,
  straightToRecovery,
  waitingForText,
} from './linkWords.ts'

/**
 * Months count from 0, so this is 20 March 2026, 9:00 local time.
 */
const NOW = new Date(2026, 2, 20, 9).getTime()
/**
 * The hour is 23:00 on purpose-built days: one day ago is just 10 hours before NOW and must still
 * read "yesterday", which shows that calendar days count. Zero days ago lies 14 hours ahead and
 * must read "today".
 */
const daysAgo = (days: number) => new Date(2026, 2, 20 - days, 23).toISOString()
const named = (device_name: string | null, platform: string | null = null) => ({ device_name, platform })
const approver = (name: string | null, platform: string | null, this_computer = false) => ({
  device_id: name ?? '',
  last_seen_at: daysAgo(1),
  this_computer,
  ...named(name, platform),
})

test('devices are listed as people say them', () => {
  // Three names are shown and 5 - 3 = 2 are counted.
  const five = ['a', 'b', 'c', 'd', 'e'].map((name) => named(name))
  expect(otherDevicesList(five)).toBe('a, b, c and 2 more')
  expect(otherDevicesList([named(' '), named('Desk')])).toBe('a device and Desk')
  // The computer that asks can't approve itself, so nobody is left to name.
  expect(approveFromText([approver('Desk', 'electron', true)], NOW)).toBeNull()
  expect(approveFromText([approver('Dana', 'ios'), approver(null, 'android')], NOW)).toBe(
    'Approve from: Dana (iPhone), last used yesterday or An Android phone, last used yesterday',
  )
  // The capital in "Darwin" checks that case is ignored, the year appears because it isn't NOW's,
  // and "soon" can't be parsed, so Desk gets no date.
  const waiting = { ...named(null, 'Darwin'), last_used_at: '2025-03-05T12:00:00Z' }
  expect(waitingForText([waiting, { ...named('Desk'), last_used_at: 'soon' }], NOW)).toBe(
    'Waiting for: Mac, last used 5 Mar 2025; Desk',
  )
})

test.each([
  [0, 'today'],
  [1, 'yesterday'],
  [13, '13 days ago'],
  [14, 'on Mar 6'],
])('a device last used %i days ago', (days, words) => expect(lastUsedWords(daysAgo(days), NOW)).toBe(words))

test('codes and clocks', () => {
  expect(spacedLinkCode(' K7M2QX ')).toBe('K7M 2QX')
  expect(spacedLinkCode('K7M2')).toBe('K7M2')
  // 65.9 seconds are cut to 65, not rounded up to 66.
  expect(formatExpiry(new Date(NOW + 65_900).toISOString(), NOW)).toBe('1:05')
  // A time that has passed, or is absent, stops at zero.
  expect(formatExpiry(daysAgo(1), NOW)).toBe('0:00')
  expect(formatExpiry(undefined, NOW)).toBe('0:00')
})

test('only someone without another approver goes straight to the recovery code', () => {
  const request = {
    request_id: 'r',
    status: 'pending',
    verification_code: '',
    waiting_for: [],
    recovery_required: false,
  }
  const alone = { ...request, approver_devices: [approver('Desk', 'electron', true)] }
  expect(straightToRecovery({ ...alone, member_can_approve: null })).toBe(true)
  expect(straightToRecovery({ ...alone, member_can_approve: true })).toBe(false)
  // A null list means the approvers aren't known, which must not push anyone to the recovery code.
  expect(straightToRecovery({ ...request, approver_devices: null, member_can_approve: null })).toBe(false)
})

test('what linking means for the other devices', () => {
  const texts = (devices: ReturnType<typeof named>[] | null, removing: boolean) => {
    const { text, confirm } = recoveryConfirmCopy(devices, removing)
    return [text, confirm]
  }
  expect(texts([named('Dana’s iPhone')], false)[0]).toBe('Dana’s iPhone stays linked and keeps working.')
  expect(texts([named(null, 'ios'), named('Desk')], true)).toEqual([
    'Using your recovery code signs out and removes an iPhone and Desk. They will need to sign in and be linked again.',
    'Remove and link',
  ])
  expect(texts([], true)[1]).toBe('Link this computer')
  // An unknown list may hold devices, so the button still warns of the removal.
  expect(texts(null, true)[1]).toBe('Remove and link')
})
