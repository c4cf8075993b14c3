/*
 * Turns the state of a move into one banner, or nothing when `noticeWords` has nothing to tell.
 * The words also name where the button leads, and `admin` narrows that down.
 */
import { useWriteToSupport } from '#renderer/frame/help/useWriteToSupport.ts'
import type { LinePortOut, LinePortOutStopped } from '#shared/lines/portOut.ts'
import { Banner } from '#ui/Banner.tsx'
import { useNow } from '#ui/useNow.ts'

import { noticeWords, stopSubject } from './portOutWords.ts'

export interface PortOutNoticeProps {
  number: string
  portOut: LinePortOut | null
  stopped: LinePortOutStopped | null
  /** Others can read the request, but neither answer it nor see the account's details. */
  admin: boolean
  onAnswer: (requestId: string) => void
  onDetails: () => void
}

/** How far a request to move this number to another provider has come. */
export function PortOutNotice({ number, portOut, stopped, admin, onAnswer, onDetails }: PortOutNoticeProps) {
  const writeToSupport = useWriteToSupport()
  // The current time is passed in because some words depend on it, such as how long a stopped move
  // is still told.
  const words = noticeWords(number, portOut, stopped, useNow().getTime())
  if (!words) return null
  const waits = portOut?.stage === 'needs_answer'
  const opensDetails = words.opens === 'details' && admin
  // Comes before any look at `admin`, so members can write to support too.
  if (words.opens === 'support')
    return (
      <Banner
        tone="urgent"
        title={words.title}
        action="Contact support"
        onAction={() => writeToSupport(stopSubject(number))}
      >
        {words.text}
      </Banner>
    )
  // A member whose words open the details gets "View" instead, and the click goes to the request.
  // Without a `portOut`, as after a stopped move, there is no button.
  const label = opensDetails ? 'What to give them' : waits && admin ? 'Answer' : 'View'
  return (
    <Banner
      tone={waits ? 'attention' : 'info'}
      title={words.title}
      action={portOut && words.opens && label}
      onAction={() => (opensDetails ? onDetails() : portOut && onAnswer(portOut.id))}
    >
      {words.text}
    </Banner>
  )
}
