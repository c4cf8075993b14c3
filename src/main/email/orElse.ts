import type { z } from 'zod'

import { checked } from '#main/ipc/handlers.ts'

interface Otherwise<Result> {
  /** For an argument that fails the check. No service is loaded then. */
  badArgument: () => Result
  /** For a service that fails to load, or that rejects. */
  failure: (error: unknown) => Result
}

/** Each e-mail channel has its own answer to a failure: a record that its screens read, or an error with a fixed message. */
export function orElse<Schema extends z.ZodType, Result>(
  schema: Schema,
  run: (argument: z.output<Schema>) => Promise<Result>,
  { badArgument, failure }: Otherwise<NoInfer<Result>>,
) {
  return checked(schema, (argument) => run(argument).catch(failure), badArgument)
}

/** For channels that reject: `badArgument: rejecting('invalid_request')`. */
export const rejecting = (message: string) => (): never => {
  throw new Error(message)
}
