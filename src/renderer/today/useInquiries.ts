import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useFormsCounts } from '#renderer/frame/shell/useFormsCounts.ts'
import { useWaitingVisitors } from '#renderer/messages/website/useWebChats.ts'
import { plural } from '#shared/values/words.ts'

/** New clients often write here first, and without these Today would say that nobody needs anything. */
export function useInquiries() {
  const { newForms, unopened, isShut, isKnown } = useFormsCounts(kivoConfig.practiceScope)
  const { loading } = useWaitingVisitors()
  const unread = isShut
    ? 'New forms can’t be opened here yet'
    : unopened > 0 && `${plural(unopened, 'form')} couldn’t be opened`
  return {
    /** What there is to say about the forms inbox, a row each. */
    forms: [newForms > 0 && plural(newForms, 'new form'), unread].filter((text) => text !== false),
    loading: loading || !isKnown,
  }
}
