import { createHash } from 'node:crypto'

import { errorIn, errorCodeIn } from '#shared/values/read.ts'

const digestOf = (token: string) => createHash('sha256').update(token).digest('hex')

let missingFor: string | null = null

/** Whether the service last said that the session has no practice yet. */
export const practiceContext = {
  /** True the first time for each token, so that the screens are notified once. */
  markMissing: (token: string) => {
    const digest = digestOf(token)
    if (digest === missingFor) return false
    missingFor = digest
    return true
  },
  isMissing: () => missingFor !== null,
  clear: () => {
    missingFor = null
  },
}

export function isNoPracticeContext(status: number, data: unknown): boolean {
  if (status !== 403) return false
  return errorCodeIn(data) === 'NO_PRACTICE_CONTEXT' || errorIn(data).message === 'No practice context'
}
