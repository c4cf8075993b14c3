import { shutLinesText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { andList } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'

import { SHUT_LINES_COPY as COPY } from './linkCopy.ts'

/** Stands above every page, since each of them would otherwise look as if nobody had called or written. */
export function ShutLinesBanner() {
  const { lines, reload } = useShutLines()
  // The request may have been turned down, or nobody answered it for a day.
  const askAgain = useAction(() => window.kivo.deviceLinks.requestInBackground(), { onDone: reload })
  if (lines.length === 0) return null
  const action = lines.some(({ needsApproval }) => needsApproval) && COPY.askAgain
  return (
    <Banner
      title={COPY.title(andList(lines.map(({ name }) => name)))}
      {...(action && { action, onAction: askAgain.run, actionDisabled: askAgain.busy })}
    >
      {shutLinesText(lines)}
    </Banner>
  )
}
