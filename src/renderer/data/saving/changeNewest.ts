import { beforeSending } from '#renderer/data/reading/failure.ts'
import type { Newest } from '#shared/values/newest.ts'

/** Reads a record that is saved whole, and changes what it holds now. */
export const changeNewest = async <Value, Made>(
  read: () => Promise<Value>,
  change: (newest: Value) => Made,
): Promise<Newest<Made>> => change(await beforeSending(read())) as Newest<Made>
