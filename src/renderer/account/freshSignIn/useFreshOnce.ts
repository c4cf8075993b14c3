import { needsFreshSignIn } from './useFreshSignIn.ts'
import { useWithFreshSignIn } from './useWithFreshSignIn.tsx'

const FAILED = { ok: false, code: 'failed' } as const

/** Runs an operation, after a new sign-in if the service wants one. It never rejects, and asks only once. */
export function useFreshOnce(text: string, footnote?: string) {
  const { withFreshSignIn, dialog } = useWithFreshSignIn({ text, footnote })

  async function withFresh<Result>(operation: () => Promise<Result>): Promise<Result | typeof FAILED> {
    let runs = 0
    const result = await withFreshSignIn<Result | typeof FAILED>(() => {
      runs += 1
      return operation().catch(() => FAILED)
    })
    return runs > 1 && needsFreshSignIn(result) ? FAILED : result
  }

  return { withFresh, dialog }
}
