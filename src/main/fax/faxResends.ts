import type { MetaStore } from '#main/core/database/metaStore.ts'
import { FAX_RESENDS_META_KEY } from '#main/core/wipeClasses.ts'
import type { FaxAnswer, FaxRecord } from '#shared/practice/fax.ts'
import { listOf, textsIn } from '#shared/values/read.ts'

/** Faxes that are followed at once; the oldest are let go first. */
const MOST_FOLLOWED = 50

export interface FaxResendsDeps {
  meta: MetaStore
  get: (faxId: string) => Promise<FaxAnswer<{ fax: FaxRecord | null }>>
  setDone: (faxId: string, done: boolean) => Promise<FaxAnswer>
  /** Called with each fax that was marked done. */
  settled: (faxId: string) => void
}

/**
 * Remembers which faxes are attempts at the same one. As soon as one arrives, those that failed are done: whoever sent them
 * again would reach the office twice. An attempt can take hours, so this is stored.
 */
export function createFaxResends({ meta, get, setDone, settled }: FaxResendsDeps) {
  function read(): string[][] {
    try {
      return listOf(JSON.parse(meta.get(FAX_RESENDS_META_KEY) ?? '[]')).map(textsIn)
    } catch {
      return []
    }
  }
  function write(all: string[][]): void {
    if (all.length > 0) meta.set(FAX_RESENDS_META_KEY, JSON.stringify(all.slice(-MOST_FOLLOWED)))
    else meta.delete(FAX_RESENDS_META_KEY)
  }

  function note(failedId: string, attemptId: string): void {
    const all = read()
    const attempts = all.find((ids) => ids.includes(failedId)) ?? [failedId]
    write([...all.filter((ids) => !ids.includes(failedId)), [...attempts, attemptId]])
  }

  /** False when something couldn't be read or stored, and has to be tried again. */
  async function settle(attempts: string[]): Promise<boolean> {
    const answers = await Promise.all(attempts.map(get))
    if (!answers.every((answer) => answer.ok)) return false
    const faxes = answers.flatMap(({ fax }) => fax ?? [])
    if (!faxes.some(({ status }) => status === 'delivered')) return true
    for (const { id, status, done } of faxes) {
      if (status !== 'failed' || done) continue
      if (!(await setDone(id, true)).ok) return false
      settled(id)
    }
    write(read().filter((ids) => !ids.some((id) => attempts.includes(id))))
    return true
  }

  return {
    note,
    /** For one fax that has changed, or for all. */
    catchUp: async (changedId: string | null): Promise<boolean> => {
      const changed = read().filter((ids) => changedId === null || ids.includes(changedId))
      return (await Promise.all(changed.map(settle))).every(Boolean)
    },
  }
}
