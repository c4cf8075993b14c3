import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { Banner } from '#ui/Banner.tsx'

import type { Sending } from './sending.ts'

/** Says on the page of an automatic message what keeps it from clients. */
export function NotWorking({ sending: { missing } }: { sending: Sending }) {
  if (!missing) return null
  const { text, detail, action, path } = missing
  return (
    <Banner tone="attention" title={text} action={action} onAction={() => path && navigateTo(path)}>
      {detail}
    </Banner>
  )
}
