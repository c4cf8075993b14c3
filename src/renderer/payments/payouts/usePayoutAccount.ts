import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readPayments } from '#renderer/payments/paymentCalls.ts'
import { firstName } from '#shared/values/words.ts'

import type { PayoutsRole } from './payoutWords.ts'

/** The account at the processor, and whom an admin asks about it. Only the practice's owners and admins may read it. */
export function usePayoutAccount(role: PayoutsRole | null) {
  const { data: account } = useLoad({
    key: ['payments', 'accountStatus'],
    load: async () => (await readPayments(() => window.kivo.payments.accountStatus())).account,
    live: { pollMs: false },
    enabled: role !== null,
  })
  const setUpBy = role === 'admin' ? (account?.set_up_by_sub ?? null) : null
  const users = usePracticeUsers(setUpBy !== null)
  const owner = setUpBy === null ? undefined : users.data?.find(({ user_id }) => user_id === setUpBy)
  return { account, ownerFirstName: firstName(owner?.name) ?? null }
}
