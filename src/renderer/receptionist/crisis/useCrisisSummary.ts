import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { crisisSummary, type CrisisConfig } from '#shared/calls/crisis.ts'

/** Who of those on call can be rung. Someone who has left the practice stays on the list. */
export function useRungPeople(): (oncall: CrisisConfig['oncall']) => CrisisConfig['oncall'] {
  const { data: users } = usePracticeUsers()
  return (oncall) =>
    oncall.filter(({ user_id }) => !user_id || !users || users.some((user) => user.user_id === user_id))
}

/** Says what a caller in crisis gets. */
export function useCrisisSummary(): (config: CrisisConfig | null) => string {
  const rungPeople = useRungPeople()
  return (config) => crisisSummary(config && { ...config, oncall: rungPeople(config.oncall) })
}
