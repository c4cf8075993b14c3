import type { Load } from './useLoad.ts'

/** The rows of several reads. `incomplete` tells the screen that some are missing, so that it doesn't claim "none". */
export interface Gathered<Row> {
  rows: Row[]
  incomplete: boolean
}

/** Reads all sources at once. A source that fails is left out; if all fail, so does the read. */
export async function gather<Source, Row>(
  sources: readonly Source[],
  read: (source: Source) => Promise<Row[]>,
): Promise<Gathered<Row>> {
  const results = await Promise.allSettled(sources.map(read))
  const failures = results.filter((result) => result.status === 'rejected')
  if (failures[0] && failures.length === results.length) throw failures[0].reason
  return {
    rows: results.flatMap((result) => (result.status === 'fulfilled' ? result.value : [])),
    incomplete: failures.length > 0,
  }
}

/** Whether what a screen shows of a gathered read may lack rows. */
export const isIncomplete = (load: Pick<Load<Gathered<unknown>>, 'data' | 'failed' | 'stale'>): boolean =>
  load.failed || load.stale || (load.data?.incomplete ?? false)
