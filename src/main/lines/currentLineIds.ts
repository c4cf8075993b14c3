import { getDb, meta } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { currentLines } from '#shared/lines/lines.ts'

import { createCallableLines } from './callableLines.ts'

const store = createLinesStore(getDb)
const callable = createCallableLines(meta)

/** The lines that the service can be asked about: without past ones, and without those of the development seed. */
export function currentLineIds(): string[] {
  const known = store.ids()
  return currentLines(callable.sortOut(store.list())).flatMap(({ id }) => (known.includes(id) ? [id] : []))
}
