import { usePracticeUsers } from '#renderer/data/usePracticeUsers.ts'
import { crisisSummary, type CrisisConfig } from '#shared/crisis.ts'

/** Says what a caller in crisis gets. Someone who has left the practice stays on the list, and isn't rung. */
export function useCrisisSummary(): (config: CrisisConfig | null) => string {
  const { data: users } = usePracticeUsers()
  return (config) => {
    const oncall = config?.oncall.filter(
      ({ user_id }) => !user_id || !users || users.some((user) => user.user_id === user_id),
    )
    return crisisSummary(config && oncall ? { ...config, oncall } : config)
  }
}
