import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { listOf } from '#shared/values/read.ts'
import { lineAdmins } from '#ui/states/noLineCopy.ts'

/** Up to three people who can add this person to a line; none while unknown. */
export function useLineAdmins(enabled: boolean): string[] {
  const load = async () => lineAdmins(listOf(await window.kivo.users.list()))
  return useLoad({ key: ['practice', 'lineAdmins'], load, enabled }).data ?? []
}
