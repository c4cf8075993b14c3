import { useId, useState } from 'react'

import { useLoad } from '#renderer/data/useLoad.ts'

/**
 * The working copy of a record that is saved whole. Each mount reads for itself, and there is no copy until that read
 * has succeeded: saving defaults or a cached copy would erase what is stored.
 */
export function useLineRecord<Value extends object>(read: () => Promise<Value>) {
  const { data, failed, reload } = useLoad({ key: ['lineDialogs', useId()], load: read })
  const [edited, setEdited] = useState<Value | null>(null)
  const value = edited ?? data
  // Whatever changes a field after a wait must not bring back the other fields as they were before it.
  const change = (fields: Partial<Value>) => value && setEdited((now) => ({ ...(now ?? value), ...fields }))
  return { value, failed, reload, change }
}
