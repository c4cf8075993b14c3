/*
 * Runs the draft hook against a bridge whose draft store is a Map, with fake timers in place of
 * the autosave interval. A test sets the typed words, lets a turn pass and looks at what the store
 * holds. The words are read by the hook at each turn, so typing needs no new render.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { DRAFT_AUTOSAVE_MS, useLocalDraft } from './useLocalDraft.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const savedAt = '2026-03-04T10:00:00Z'
/**
 * One whole autosave interval, with the promises that it starts.
 */
const turn = () => act(() => vi.advanceTimersByTimeAsync(DRAFT_AUTOSAVE_MS))

async function open(stored: Record<string, unknown> = {}, version = 1) {
  const files = new Map(Object.entries(stored))
  // The version belongs to the disk as a whole, which is enough for the single key used here.
  const disk = { isFull: false, version: 1 }
  playKivo({
    emailDrafts: {
      load: async (key) => (files.has(key) ? { spec: files.get(key), savedAt, version: disk.version } : null),
      save: async (key, spec, began) => {
        if (disk.isFull) throw new Error('ENOSPC')
        files.set(key, spec)
        // Keeps the version that the draft began from, so a test can see which one the hook
        // passed.
        disk.version = began
      },
      clear: async (key) => void files.delete(key),
    },
  })
  let typed = 'saved'
  const { result, unmount } = renderHook(() =>
    useLocalDraft({
      draftKey: 't1',
      saved: 'saved',
      version,
      read: () => typed,
      accept: (content) => (typeof content === 'string' ? content : null),
    }),
  )
  // No time passes, but the first look at the store gets to finish, so an offer is there when open
  // returns.
  await act(() => vi.advanceTimersByTimeAsync(0))
  return {
    disk,
    draft: () => result.current,
    kept: () => files.get('t1'),
    type: (words: string) => void (typed = words),
    unmount,
  }
}

test.each([
  { why: 'equal to the saved words', stored: 'saved' },
  { why: 'that can’t be read', stored: { newer: true } },
])('a stored copy $why is cleared and not offered', async ({ stored }) => {
  const { draft, kept } = await open({ t1: stored })
  expect([draft().offer, kept()]).toEqual([null, undefined])
})

// Autosave holds back while the offer is unanswered. Leaving stores the words only because they
// differ from those at the start.
test('an earlier draft is untouched until the person decides, unless they write on and leave', async () => {
  const { draft, kept, type, unmount } = await open({ t1: 'earlier' })
  expect(draft().offer).toMatchObject({ content: 'earlier', isBehind: false })
  type('newer')
  await turn()
  expect(kept()).toBe('earlier')
  unmount()
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(kept()).toBe('newer')
})

// The draft began from version 1 and the service has 2. Editing on must store 1 again, or the
// warning would be lost the next time.
test('a draft that began before a colleague’s save is offered as such, also once it was edited on', async () => {
  const { draft, disk, kept, type } = await open({ t1: 'earlier' }, 2)
  expect(draft().offer).toMatchObject({ isBehind: true })
  act(() => void draft().decide(true))
  type('earlier, and more')
  await turn()
  expect([kept(), disk.version]).toEqual(['earlier, and more', 1])
})

test('nobody is told that their words are kept while the disk is full', async () => {
  const { draft, disk, type } = await open()
  disk.isFull = true
  type('newer')
  await turn()
  expect(draft().isKept).toBe(false)
  // Nothing new is typed: the failed words are tried again at the next turn.
  disk.isFull = false
  await turn()
  expect(draft().isKept).toBe(true)
})

test('words typed during a save are kept, and the saved ones are not', async () => {
  const { draft, kept, type } = await open()
  type('sent')
  await turn()
  expect(kept()).toBe('sent')
  type('sent, and more')
  // Only "sent" reached the service, so the file is cleared and the longer words are stored again
  // in the same turn.
  draft().markSaved('sent')
  await turn()
  expect(kept()).toBe('sent, and more')
  draft().markSaved('sent, and more')
  await turn()
  expect(kept()).toBeUndefined()
})
