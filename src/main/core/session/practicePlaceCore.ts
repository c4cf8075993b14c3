/*
 * Keeps in memory the names that calls show for the current practice and its lines. A refresh
 * reads the settings snapshot and the lines together and merges each good answer into `place`,
 * which the synchronous getters read. Changes replace `place` with a new object, because NOWHERE
 * and its collections are shared as the empty state and must not be mutated.
 */
import type { ApiClient } from '#main/core/api/makeClient.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { practiceCallerId } from '#shared/values/placeText.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

export interface PracticePlaceDeps {
  activeSession: () => Promise<ActiveSession | null>
  client: ApiClient
  epochGuard: () => () => boolean
  warn: LogEvent
}

const NOWHERE = {
  practiceId: null as string | null,
  practice: '',
  callerId: null as string | null,
  overrides: new Map<string, string>(),
  tollFree: new Set<string>(),
}

/** The names that call cards and notices show for the practice and its lines. */
export function createPracticePlace({ activeSession, client, epochGuard, warn }: PracticePlaceDeps) {
  let place = NOWHERE
  let running: { isCurrent: () => boolean; done: Promise<void> } | null = null

  async function read(isCurrent: () => boolean) {
    const active = await activeSession()
    if (!active?.token || !active.practiceId) return
    const { token, practiceId } = active
    const [snapshot, lines] = await Promise.allSettled([
      client('/settings/snapshot', { token }),
      client('/lines', { token }),
    ])
    // Nothing is awaited after this check, so the practice can't change between it and the updates
    // below.
    if (!isCurrent()) return
    // Another practice's caller ID and line names are dropped here, but the practice name stays,
    // since this read doesn't supply one.
    if (place.practiceId !== practiceId) place = { ...NOWHERE, practiceId, practice: place.practice }
    if (snapshot.status === 'fulfilled' && snapshot.value.status < 400) {
      place = { ...place, callerId: practiceCallerId(recordOf(snapshot.value.data).practice) }
    }
    if (lines.status === 'fulfilled' && lines.value.status < 400) {
      const list = recordOf(lines.value.data).lines
      // Both collections are replaced as a whole, so a line missing from the new list loses its
      // name. An answer without a list changes nothing.
      if (Array.isArray(list)) place = { ...place, ...namesOf(list) }
    }
    // Thrown last, so that one rejected request doesn't discard the other's answer. A status of
    // 400 or more isn't a rejection and doesn't get here.
    const failed = [snapshot, lines].find((answer) => answer.status === 'rejected')
    if (failed) throw failed.reason
  }

  return {
    setPractice: (practiceId: string | null, name?: string | null) => {
      if (practiceId !== place.practiceId) place = { ...NOWHERE, practiceId }
      place = { ...place, practice: name?.trim() ?? '' }
    },
    setName: (name: string) => {
      place = { ...place, practice: name.trim() }
    },
    practiceName: () => place.practice,
    /** The name that a call from the line shows. Toll-free numbers carry none. */
    showsAs: (lineId: string, number?: string | null): string | null => {
      if (place.tollFree.has(lineId) || isTollFreeE164(number)) return null
      return place.overrides.get(lineId) ?? place.callerId
    },
    /** Never rejects; what can't be read stays as it was known. */
    refresh: (): Promise<void> => {
      // Callers within one epoch share a run; after a switch a new run starts beside the outdated
      // one.
      if (running?.isCurrent()) return running.done
      const isCurrent = epochGuard()
      const done = read(isCurrent)
        .catch(warnOf(warn, 'practice_place_refresh_failed'))
        .finally(() => {
          // An outdated run that ends late must not remove the entry of the newer one.
          if (running?.done === done) running = null
        })
      running = { isCurrent, done }
      return done
    },
    clear: () => {
      place = NOWHERE
    },
  }
}

function namesOf(lines: unknown[]) {
  const overrides = new Map<string, string>()
  const tollFree = new Set<string>()
  for (const line of listOf(lines).map(recordOf)) {
    const id = textOrNull(line.id)
    if (!id) continue
    const { caller_id_name_override: override, telnyx_number: number } = line
    // ' Dr. Ada ' is kept as 'Dr. Ada'. A blank override is left out, so `showsAs` falls back to
    // the practice's caller ID.
    if (typeof override === 'string' && override.trim()) overrides.set(id, override.trim())
    if (line.cnam_status === 'toll_free' || isTollFreeE164(textOrNull(number))) tollFree.add(id)
  }
  return { overrides, tollFree }
}
