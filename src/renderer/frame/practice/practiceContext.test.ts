/*
 * Checks that the practice context never mixes two practices and retries a failed read of the
 * memberships. Each context gets fake readers, so a test decides when and with what they answer.
 * The badge, built from the same memberships, is checked at the end.
 */
import { expect, test, vi } from 'vitest'

import type { Membership } from '#shared/ipcChannels/core.ts'

import { createPracticeContext } from './practiceContext.ts'
import { badgeFor } from './usePractice.ts'

const membership = (practice_id: string, name: string): Membership => ({
  practice_id,
  name,
  brand_color: null,
  role: null,
})
const BOTH = [membership('harbor', 'Harbor Point'), membership('willow', 'Willow')]
/**
 * The 3 stands among the suggestions to show that anything but a string is dropped.
 */
const snapshot = (name: string) => ({ practice: { caller_id_name: name, caller_id_suggestions: ['WILLOW', 3] } })

test('nothing of the previous practice shows after a switch, not even from a late response', async () => {
  let answer = (_snapshot: unknown) => {}
  const getSnapshot = vi.fn<() => Promise<unknown>>(() => new Promise((resolve) => (answer = resolve)))
  const context = createPracticeContext({ getSnapshot, memberships: async () => BOTH })
  context.setPracticeContext('willow', 'Willow')
  const reading = Promise.all([context.reloadCallerId(), context.reloadCallerId()])
  // The second reload joined the read already under way.
  expect(getSnapshot).toHaveBeenCalledOnce()
  // Each read overwrites `answer`, so the first resolver must be kept before the next read starts.
  const late = answer
  context.setPracticeContext('harbor', 'Harbor Point')
  const again = context.reloadCallerId()
  // Willow's answer arrives after the switch and is discarded, because the practice id has changed
  // since that read began.
  late(snapshot('WILLOW COUNSEL'))
  answer(snapshot(' '))
  await Promise.all([reading, again])
  expect(context.get().callerId).toMatchObject({ name: 'WILLOW', chosen: null, suggestions: ['WILLOW'] })

  context.applyCallerIdSaved('HARBOR')
  // Same id, new name: the practice was only renamed, so its caller ID stays.
  context.setPracticeContext('harbor', 'Harbor Point Therapy')
  expect(context.get().callerId).toMatchObject({ loaded: true, name: 'HARBOR' })
})

test('practices that couldn’t be read are asked for again', async () => {
  const memberships = vi.fn<() => Promise<Membership[]>>().mockResolvedValueOnce([]).mockResolvedValue(BOTH)
  const context = createPracticeContext({ getSnapshot: async () => null, memberships })
  await context.loadMemberships()
  await context.loadMemberships()
  await context.loadMemberships()
  // The empty first answer isn't kept, so the second call reads again; the third finds the
  // memberships and doesn't.
  expect([memberships.mock.calls.length, context.get().memberships]).toEqual([2, BOTH])
})

test('only people with several practices see which one they are in', () => {
  expect(badgeFor(BOTH.slice(1), 'willow', 'Willow')).toBeNull()
  // With no name given, the badge takes the one from the membership.
  expect(badgeFor(BOTH, 'willow', '')).toMatchObject({ initials: 'WI', name: 'Willow' })
})
