// Building blocks of a feature's handler table. The types describe what the screens should send; at run time it may be
// anything, so a handler gets its argument only through a schema.
import { z } from 'zod'

import { logger } from '#main/core/logger.ts'
import type { Checked, FieldsOf, HandlerTable } from '#shared/ipcChannels/define.ts'
import { isRecordObject, RECORD_ID } from '#shared/values/read.ts'
import type { Sender } from '#shell/api.ts'

/** One handler for each channel of an area, or of all areas of a feature's file. */
export type HandlersOf<Areas> = HandlerTable<Areas, Sender>

const MOST_LOGGED_ISSUES = 5

function refuse(message: string): never {
  throw new Error(message)
}

/**
 * Runs only with an argument that fits the schema. Otherwise the call rejects with the first problem's message, which
 * some screens show, or answers with what `otherwise` returns.
 */
export function checked<Schema extends z.ZodType, Result, Refusal = never>(
  schema: Schema,
  run: (argument: z.output<Schema>, from: Sender) => Result,
  otherwise: (message: string) => Refusal = refuse,
) {
  const handler = (argument: z.input<Schema>, from: Sender, channel?: string): Result | Refusal => {
    const { success, data, error } = schema.safeParse(argument)
    if (success) return run(data, from)
    const { issues } = error
    const fields = issues.slice(0, MOST_LOGGED_ISSUES).map(({ path, code }) => `${path.join('.')}: ${code}`)
    logger.warn('ipc_argument_refused', { channel, fields })
    return otherwise(issues[0]?.message ?? 'Invalid input')
  }
  return Object.assign(handler, { isChecked: true } as Checked<FieldsOf<z.input<Schema>, never>>)
}

export const cutText = <Else>(value: unknown, length: number, otherwise: Else): string | Else =>
  typeof value === 'string' ? value.slice(0, length) : otherwise

/** `strings('lineId', 'body')`: a record of strings. */
export const strings = <const Name extends string>(...names: Name[]) =>
  z.object(Object.fromEntries(names.map((name) => [name, z.string()])) as Record<Name, z.ZodString>)

/** A picture on its way to the service, which checks its kind and size. */
export const pictureFile = strings('mime', 'dataB64')

/** A record that is passed on as it is: the service that gets it knows its fields. */
export const recordOfType = <T extends object = object>() => z.custom<T>(isRecordObject, 'Invalid input')

/** What isn't finite, such as "no limit", arrives as null. */
export const optionalNumber = z
  .number()
  .nullish()
  .transform((value) => value ?? undefined)

/** The same characters as wherever contacts, payments and automations name a member. */
export const memberId = z.string().regex(/^[\w:.@|-]{1,200}$/, 'Invalid id')

/** An id that the service made. */
export const recordId = z.string().regex(RECORD_ID, 'Invalid id')
