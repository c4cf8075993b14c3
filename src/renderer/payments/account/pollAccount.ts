import type { PayoutAccountView } from '#shared/practice/payments.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

const FINAL = ['active', 'needs_info', 'rejected', 'disconnected']
const STEPS_MS = [2000, 4000, 8000]
const LATER_MS = 15_000
const LIMIT_MS = 10 * MINUTE_MS

type Account = PayoutAccountView | null

/** Reads the account until nothing more is expected of it, for ten minutes at most. Returns a function that stops it. */
export function pollAccount(read: () => Promise<Account>, onEnd: (last: Account) => void): () => void {
  const started = Date.now()
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopped = false

  async function attempt(index: number): Promise<void> {
    const account = await read()
    if (stopped) return
    const delay = STEPS_MS[index] ?? LATER_MS
    if (FINAL.includes(account?.status ?? '') || Date.now() - started + delay > LIMIT_MS) return onEnd(account)
    timer = setTimeout(() => void attempt(index + 1), delay)
  }

  void attempt(0)
  return () => {
    stopped = true
    clearTimeout(timer)
  }
}
