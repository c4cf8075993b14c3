import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useFeeds } from '#renderer/data/practice/useFeeds.ts'
import { useShutLines } from '#renderer/data/practice/useShutLines.ts'

/** In the line-only build, colleagues' cards come with the lines' feeds, so a new computer may take a client for a stranger. */
export function useLacksCards(): boolean {
  const { lines } = useShutLines()
  const { readsHistory } = useFeeds()
  return !kivoConfig.practiceScope && (lines.length > 0 || readsHistory)
}
