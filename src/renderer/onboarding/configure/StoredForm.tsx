import type { ReactNode } from 'react'

import type { Load } from '#renderer/data/useLoad.ts'
import { LoadError } from '#ui/states/LoadError.tsx'

/** A record as it was read, and the way to show what was saved. */
export interface Stored<Data> {
  data: Data
  set: (next: Data) => void
}

export interface CardProps<Data> {
  lineId: string
  from: Stored<Data>
  onSaved: () => void
}

/** Most cards save a whole record. Without a good read there is no form, since it would replace what is stored. */
export function StoredForm<Data>({
  from,
  children,
}: {
  from: Load<Data>
  children: (from: Stored<Data>) => ReactNode
}) {
  if (from.data === undefined) return <LoadError what="these settings" onRetry={from.reload} />
  return children({ data: from.data, set: from.set })
}
