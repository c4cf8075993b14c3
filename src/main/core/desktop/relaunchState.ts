import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

import { RELAUNCH_STATE_FILE } from '#main/core/wipeClasses.ts'
import { numberOrNull, recordOf, textOf } from '#shared/values/read.ts'
import type { Rect } from '#shell/api.ts'

const RELAUNCH_STATE_MAX_AGE_MS = 1_800_000
const CLOCK_SLACK_MS = 60_000

/** Where the window was when an update restarted Kivo. */
export interface RelaunchState {
  bounds: Rect
  maximized: boolean
  fullScreen: boolean
  visible: boolean
  route: string | null
  savedAt: number
}

export const relaunchStatePath = (userData: string) => join(userData, RELAUNCH_STATE_FILE)

/** The route that stands after the "#" of a page's address. */
export function routeFromUrl(url: string): string | null {
  const at = url.indexOf('#')
  const route = at < 0 ? '' : url.slice(at + 1)
  return /^\/(?!\/|__)/.test(route) && route.length <= 300 ? route : null
}

/** The bounds, if enough of them lies on a display that is there now. */
export function boundsOnScreen(bounds: Rect, workAreas: Rect[], minVisible = 100): Rect | null {
  const overlap = (from: number, size: number, areaFrom: number, areaSize: number) =>
    Math.min(from + size, areaFrom + areaSize) - Math.max(from, areaFrom)
  const visible = workAreas.some(
    (area) =>
      overlap(bounds.x, bounds.width, area.x, area.width) >= minVisible &&
      overlap(bounds.y, bounds.height, area.y, area.height) >= minVisible,
  )
  return visible ? bounds : null
}

export function saveRelaunchState(path: string, state: RelaunchState): void {
  try {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, JSON.stringify(state), { mode: 0o600 })
  } catch {
    // Failing to save the window's position must not hold up an update.
  }
}

/** Reads the state once: whatever it says, the file is gone afterwards. */
export function takeRelaunchState(path: string, now: number): RelaunchState | null {
  let state: Record<string, unknown>
  try {
    const text = readFileSync(path, 'utf8')
    rmSync(path, { force: true })
    state = recordOf(JSON.parse(text))
  } catch {
    return null
  }
  const { x, y, width, height } = recordOf(state.bounds)
  const savedAt = numberOrNull(state.savedAt)
  const bounds = [x, y, width, height].map(numberOrNull)
  if (savedAt === null || bounds.includes(null) || !(Number(width) > 0 && Number(height) > 0)) return null
  if (now - savedAt > RELAUNCH_STATE_MAX_AGE_MS || savedAt - now > CLOCK_SLACK_MS) return null
  return {
    bounds: { x: Number(x), y: Number(y), width: Number(width), height: Number(height) },
    maximized: Boolean(state.maximized),
    fullScreen: Boolean(state.fullScreen),
    visible: state.visible !== false,
    route: routeFromUrl(`#${textOf(state.route)}`),
    savedAt,
  }
}
