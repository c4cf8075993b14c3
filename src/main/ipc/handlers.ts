import { z } from 'zod'

import type { HandlerTable } from '#shared/ipcChannels/define.ts'
// Building blocks of a feature's handler table. The types describe what the screens should send; at run time it may be
// anything.
import { RECORD_ID } from '#shared/read.ts'
import type { Sender } from '#shell/api.ts'

/** One handler for each channel of an area, or of all areas of a feature's file. */
export type HandlersOf<Areas> = HandlerTable<Areas, Sender>

export const recordId = z.string().regex(RECORD_ID, 'Invalid id')

/** Validates the argument first; the error lists every invalid field. */
export function checked<Schema extends z.ZodType, Result>(
  schema: Schema,
  run: (argument: z.output<Schema>, from: Sender) => Result,
  describe: (error: z.ZodError) => string = z.prettifyError,
) {
  return (argument: z.input<Schema>, from: Sender): Result => {
    const { success, data, error } = schema.safeParse(argument)
    if (!success) throw new Error(describe(error))
    return run(data, from)
  }
}

/** The same for screens that show the error's message: they hear only of the first problem. */
export function checkedByFirstIssue<Schema extends z.ZodType, Result>(
  schema: Schema,
  run: (argument: z.output<Schema>, from: Sender) => Result,
) {
  return checked(schema, run, ({ issues }) => issues[0]?.message ?? 'Invalid input')
}

export const cutText = <Else>(value: unknown, length: number, otherwise: Else): string | Else =>
  typeof value === 'string' ? value.slice(0, length) : otherwise

export const memberId = z.string().regex(/^[\w:.@-]{1,200}$/, 'Invalid id')
