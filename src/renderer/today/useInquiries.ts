import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useFormsCounts } from '#renderer/frame/shell/useFormsCounts.ts'
import { useWaitingVisitors } from '#renderer/messages/website/useWebChats.ts'

/** New clients often write here first, and without these Today would say that nobody needs anything. */
export function useInquiries() {
  const { inbox: forms = 0 } = useFormsCounts(kivoConfig.practiceScope)
  const { loading } = useWaitingVisitors()
  return { forms, loading }
}
