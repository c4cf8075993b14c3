import { useId, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { mergeFields } from '#shared/values/mergeChange.ts'
import type { Newest } from '#shared/values/newest.ts'

/**
 * The working copy of a record that is saved whole. Each mount reads for itself, and there is no copy until that read
 * has succeeded: saving defaults or a cached copy would erase what is stored.
 */
export function useLineRecord<Value extends object>(read: () => Promise<Value>) {
  const { data, failed, reload, set } = useLoad({ key: ['lineDialogs', useId()], load: read })
  const [edits, setEdits] = useState<Partial<Value>>({})
  const change = (fields: Partial<Value>) => setEdits((now) => ({ ...now, ...fields }))

  /** The record to save: as it is stored by now, with the fields that were changed here. The copy follows it. */
  const mergeNewest = (): Promise<Newest<Value>> =>
    changeNewest(read, (newest) => {
      const merge = (fields: Partial<Value>) => (data ? mergeFields(data, fields, newest) : fields)
      set(newest)
      setEdits(merge)
      return { ...newest, ...merge(edits) }
    })

  return { value: data && { ...data, ...edits }, failed, reload, change, mergeNewest }
}
