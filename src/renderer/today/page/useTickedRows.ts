import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { doneActionFor } from '#renderer/today/needYou/doneActionFor.ts'
import { eventKey, type NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import { useNeedYou } from '#renderer/today/needYou/useNeedYou.ts'

/** Who is waiting, less the rows that were marked done on this screen. A row comes back if its mark fails. */
export function useTickedRows() {
  const { rows, refresh } = useNeedYou()
  const [ticked, setTicked] = useState<readonly string[]>([])
  const markDone = useAction((row: NeedYouRow) => doneActionFor(row)?.run(), {
    failure: 'Couldn’t mark it done. Try again.',
    keyOf: eventKey,
    check: refresh,
  })

  async function commitDone(row: NeedYouRow) {
    const key = eventKey(row)
    setTicked((keys) => [...keys, key])
    // The tick covers the row until it has gone: the same may wait again, as after a colleague's undo.
    if (await markDone.attempt(row)) await refresh()
    setTicked((keys) => keys.filter((other) => other !== key))
  }

  return { rows: rows.filter((row) => !ticked.includes(eventKey(row))), commitDone }
}
