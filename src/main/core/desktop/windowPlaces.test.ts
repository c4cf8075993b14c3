/*
 * Checks where a window ends up: which route a deep link leads to, and which saved state a
 * relaunch may take up again. The relaunch test goes through one real file in a temporary folder,
 * so its steps build on each other.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, expect, test } from 'vitest'

import { extractDeepLinkPath } from './deepLinks.ts'
import { boundsOnScreen, relaunchStatePath, saveRelaunchState, takeRelaunchState } from './relaunchState.ts'

// An unknown host becomes `/home` but keeps its path, while query and fragment are dropped.
// `constructor` must not be found as an inherited property of a lookup object.
test.each([
  ['kivo://settings/team', '/settings/team'],
  ['ZIVORIRI://help', '/help'],
  ['kivo://somewhere/x?y=1#z', '/home/x'],
  ['kivo://constructor', '/home'],
  ['kivo://home/', '/home'],
  ['https://settings/team', null],
])('%s leads to %s', (link, path) => expect(extractDeepLinkPath(link)).toBe(path))

const folder = mkdtempSync(join(tmpdir(), 'kivo-relaunch-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('a window comes back once to where it was, if there is still a display', () => {
  const path = relaunchStatePath(folder)
  const state = {
    bounds: { x: 10, y: 10, width: 900, height: 700 },
    maximized: true,
    fullScreen: false,
    visible: true,
    route: '/home',
    savedAt: 1000,
  }
  saveRelaunchState(path, state)
  expect(takeRelaunchState(path, 2000)).toEqual(state)
  expect(takeRelaunchState(path, 2000)).toBeNull()
  saveRelaunchState(path, { ...state, route: '//evil' })
  expect(takeRelaunchState(path, 2000)?.route).toBeNull()
  saveRelaunchState(path, state)
  // Saved at 1000, the state is one millisecond past 1_800_000 here, and too old.
  expect(takeRelaunchState(path, 1000 + 1_800_001)).toBeNull()
  writeFileSync(path, '{"bounds":{"x":1}}')
  expect([takeRelaunchState(path, 2000), existsSync(path)]).toEqual([null, false])

  const screen = { x: 0, y: 0, width: 1000, height: 800 }
  // At x 899 the window still shows 101 of the screen's 1000 pixels, at 901 only 99.
  expect(boundsOnScreen({ ...state.bounds, x: 899 }, [screen])).not.toBeNull()
  expect(boundsOnScreen({ ...state.bounds, x: 901 }, [screen])).toBeNull()
})
