import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

/** The members and the open invites. */
export const useTeam = () =>
  useLoad({
    key: ['practice', 'team'],
    load: async () => {
      const [members, invites] = await Promise.all([window.kivo.team.members(), window.kivo.team.invites()])
      return { members, invites }
    },
  })

export type LineMemberships = (userId: string) => string[]

/** Which lines each person answers; undefined until that is known. People who have left a line aren't on it. */
export function useLineMemberships(): { lineIdsOf: LineMemberships | undefined; reload: () => Promise<void> } {
  const { data: lines, reload } = useServerLines()
  const isOn = (members: unknown, userId: string) => listOf(members).some((one) => recordOf(one).user_id === userId)
  return {
    lineIdsOf: lines && ((userId) => lines.filter(({ members }) => isOn(members, userId)).map(({ id }) => id)),
    reload,
  }
}
