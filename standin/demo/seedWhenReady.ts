import { envelopes } from '#standin/envelopes.ts'
import { keyOf } from '#standin/keyRecords.ts'
import type { World } from '#standin/world.ts'

import type { Demo } from './demo.ts'
import { DEMO } from './demoPractice.ts'

const SCOPES = [
  { scope_type: 'line', scope_id: DEMO.frontDesk },
  { scope_type: 'line', scope_id: DEMO.ownersLine },
  { scope_type: 'practice', scope_id: DEMO.practiceId },
]

/** The titles of the demos whose records exist. */
export const seededDemos = (world: World) => world.feature<string[]>('seededDemos', () => [])

/** Records are sealed to keys that the first sign-in creates, so seeding waits for those. Returns a stop function. */
export function seedWhenReady(world: World, demos: Demo[]): () => void {
  let unseeded = demos.filter(({ title }) => !seededDemos(world).includes(title))

  async function seed(ready: Demo[]) {
    for (const { title, seed } of ready) {
      await seed?.()
      seededDemos(world).push(title)
    }
    // Each feature adds its own past, but a feed is served in the order of time.
    envelopes(world).sort((one, other) => Date.parse(one.created_at) - Date.parse(other.created_at))
  }

  const waiting = setInterval(() => {
    if (!SCOPES.every((scope) => keyOf(world, scope))) return
    const ready = unseeded.filter(({ sealsTo }) => [sealsTo ?? []].flat().every((scope) => keyOf(world, scope)))
    unseeded = unseeded.filter((demo) => !ready.includes(demo))
    if (unseeded.length === 0) clearInterval(waiting)
    if (ready.length > 0) seed(ready).catch(console.error)
  }, 100)
  return () => clearInterval(waiting)
}
