import type { Answer } from '#standin/router.ts'

interface FieldProblem {
  path: (string | number)[]
  message: string
}

/** The service names the fields at fault, and no code. Null when there is none. */
export const refuseFields = (problems: FieldProblem[]): Answer | null =>
  problems.length > 0
    ? { status: 422, body: { error: { message: 'Check what you entered.', details: problems } } }
    : null
