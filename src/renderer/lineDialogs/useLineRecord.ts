import { useId, useState } from 'react'

import { readBeforeWrite } from '#renderer/data/failure.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { mergeList } from '#shared/mergeList.ts'

/**
 * The working copy of a record that is saved whole. Each mount reads for itself, and there is no copy until that read
 * has succeeded: saving defaults or a cached copy would erase what is stored.
 */
export function useLineRecord<Value extends object>(read: () => Promise<Value>) {
  const { data, failed, reload, set } = useLoad({ key: ['lineDialogs', useId()], load: read })
  const [edits, setEdits] = useState<Partial<Value>>({})
  const change = (fields: Partial<Value>) => setEdits((now) => ({ ...now, ...fields }))

  /** The record to save: as it is stored by now, with the fields that were changed here. The copy follows it. */
  async function mergeNewest(): Promise<Value> {
    const newest = await readBeforeWrite(read())
    const merge = (fields: Partial<Value>) => (data ? mergeTexts(data, fields, newest) : fields)
    set(newest)
    setEdits(merge)
    return { ...newest, ...merge(edits) }
  }

  return { value: data && { ...data, ...edits }, failed, reload, change, mergeNewest }
}

const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((one) => typeof one === 'string')

/** Lists of texts, such as blocked numbers, also keep what was added or removed elsewhere. */
function mergeTexts<Value extends object>(before: Value, edits: Partial<Value>, newest: Value): Partial<Value> {
  const merged = { ...edits }
  for (const name of Object.keys(edits) as (keyof Value)[]) {
    const [old, mine, stored] = [before[name], edits[name], newest[name]]
    if (isTexts(old) && isTexts(mine) && isTexts(stored))
      Object.assign(merged, { [name]: mergeList(old, mine, stored) })
  }
  return merged
}
