import { failureOf } from '#renderer/data/reading/failure.ts'

/** The sentence for a failed change of the team. */
export const teamErrorText = (error: unknown): string => failureOf(error).text
