import type { ReactNode } from 'react'

import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import type { Newest } from '#shared/values/newest.ts'
import { LoadError } from '#ui/states/LoadError.tsx'

import type { LineRecordLoad } from './useLineRecords.ts'

export interface Stored<Data> {
  data: Data
  /** Makes the card's edits in the record as it is stored by now, and shows what was saved. */
  save: (edit: (newest: Data) => Data, write: (record: Newest<Data>) => Promise<unknown>) => Promise<void>
}

export interface CardProps<Data> {
  lineId: string
  from: Stored<Data>
  onSaved: () => void
}

export const savingIn =
  <Data,>({ read, set }: LineRecordLoad<Data>): Stored<Data>['save'] =>
  async (edit, write) => {
    const record = await changeNewest(read, edit)
    await write(record)
    set(record)
  }

/** Without a good read there is no form: its defaults would replace what is stored. */
export function StoredForm<Data>({
  from,
  children,
}: {
  from: LineRecordLoad<Data>
  children: (from: Stored<Data>) => ReactNode
}) {
  if (from.data === undefined) return <LoadError what="these settings" onRetry={from.reload} />
  return children({ data: from.data, save: savingIn(from) })
}
