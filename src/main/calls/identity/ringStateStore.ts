import { quietly } from '#main/core/async/quietly.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import { numberOrNull, recordOf, textsIn } from '#shared/values/read.ts'

const LOGIN_STATE_KEY = 'ring_login_state'
const RING_READY_KEY = 'ring_ready_lines:'
const MAX_RING_READY = 200

export interface RingLoginState {
  /** When each line's last login runs out. */
  until: Map<string, number>
  /** Lines whose login ran out and could not be renewed. */
  failing: Set<string>
}

/** What survives a restart of the call identities. Ringing never depends on it, so nothing here throws. */
export function createRingStateStore(meta: Pick<MetaStore, 'get' | 'set'>) {
  const read = (key: string) => quietly((): unknown => JSON.parse(meta.get(key) ?? 'null'))
  const write = (key: string, value: unknown) => void quietly(() => meta.set(key, JSON.stringify(value)))
  const readyLines = (practiceId: string) => textsIn(read(RING_READY_KEY + practiceId)).filter(Boolean)

  return {
    load(): RingLoginState {
      const { until, failing } = recordOf(read(LOGIN_STATE_KEY))
      const ends = Object.entries(recordOf(until)).filter(
        (end): end is [string, number] => numberOrNull(end[1]) !== null,
      )
      return { until: new Map(ends), failing: new Set(textsIn(failing)) }
    },
    save: ({ until, failing }: RingLoginState) =>
      write(LOGIN_STATE_KEY, { until: Object.fromEntries(until), failing: [...failing] }),
    /** Every line counts until one has been recorded. */
    rangHere(practiceId: string, lineId: string): boolean {
      const lines = readyLines(practiceId)
      return lines.length === 0 || lines.includes(lineId)
    },
    noteRingReady(practiceId: string, lineId: string): void {
      const lines = readyLines(practiceId)
      if (!lines.includes(lineId)) write(RING_READY_KEY + practiceId, [...lines, lineId].slice(-MAX_RING_READY))
    },
  }
}
