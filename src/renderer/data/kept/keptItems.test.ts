/*
 * Plays sign-outs and sign-ins at two practices against a fake main process that keeps a separate
 * record for each, to check what storedValue, keepItem and restoreItems bring back.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { textsIn } from '#shared/values/read.ts'

import { keepItem, restoreItems } from './keptItems.ts'
import { resetPage } from './resets.ts'
import { storedValue } from './storedValue.ts'

afterEach(() => vi.unstubAllGlobals())

test('what outlives a sign-out is there at the next sign-in to the same practice alone, unless there is something newer', async () => {
  const local: Record<string, object> = {}
  playKivo({
    settings: {
      getLocalSettings: async ({ practiceId = '' } = {}) => ({ local: local[practiceId] ?? {} }) as never,
      updateLocalSettings: async ({ practiceId = '', patch }) =>
        (local[practiceId] = { ...local[practiceId], ...patch.local }) as never,
    },
  })
  const networks = storedValue('kivo.test', textsIn, { outlivesSignOut: true })
  async function signInAgain(practiceId: string) {
    localStorage.clear()
    // This also forgets the current practice, so the keepItem that follows writes to the page's
    // storage alone and "willow" keeps its "office".
    resetPage()
    // A page that is still open for a moment.
    keepItem('kivo.test', '[]')
    localStorage.clear()
    await restoreItems(practiceId)
    return networks.get()
  }

  await restoreItems('willow')
  networks.set(['office'])
  expect(await signInAgain('harbor')).toEqual([])
  expect(await signInAgain('willow')).toEqual(['office'])

  // The read starts before "home" is set, so it comes back with the older "office", which must not
  // replace it.
  const late = restoreItems('willow')
  networks.set(['home'])
  await late
  expect(localStorage.getItem('kivo.test')).toBe('["home"]')
})
