import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { Banner } from '#ui/Banner.tsx'

import { EMAIL_PAUSED, type Sending } from './sending.ts'

interface NotWorkingProps {
  sending: Sending
  /** Closes what the message stands in, before another page opens. */
  onLeave?: (() => void) | undefined
}

/** Says on the page of an automatic message what keeps it from clients. */
export function NotWorking({ sending: { missing }, onLeave }: NotWorkingProps) {
  if (!missing) return null
  const { text, detail, action, path } = missing
  function open() {
    if (!path) return
    onLeave?.()
    navigateTo(path)
  }
  return (
    <Banner tone="attention" title={text} action={action} onAction={open}>
      {detail}
    </Banner>
  )
}

/** The same about everything that goes to clients by email. */
export const EmailPaused = ({ onLeave }: Pick<NotWorkingProps, 'onLeave'>) =>
  useEmailPaused() ? <NotWorking sending={{ word: 'Not working', missing: EMAIL_PAUSED }} onLeave={onLeave} /> : null
