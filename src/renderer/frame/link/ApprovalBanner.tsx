import { VerificationCode } from '#renderer/account/devices/VerificationCode.tsx'
import { useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { andList, firstName } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'

import { COLLEAGUE_APPROVAL_COPY as COPY } from './linkCopy.ts'
import { ShutLinesBanner } from './ShutLinesBanner.tsx'

/** An invited member uses Kivo at once, but a colleague compares this code before handing over the practice's keys. */
export function ApprovalBanner() {
  const { data: code } = useLoad({
    key: ['keys', 'ownCode'],
    load: () => window.kivo.deviceLinks.ownCode(),
    live: { subscribe: (changed) => window.kivo.deviceLinks.onOwnCodeChanged(changed) },
  })
  const { lines } = useShutLines()
  if (!code) return <ShutLinesBanner />
  /** They have the keys, and see what clients write meanwhile. */
  const colleagues = new Set(lines.flatMap((line) => line.colleagues ?? []))
  return (
    <Banner title={COPY.title} actions={<VerificationCode code={code} />}>
      {colleagues.size > 0 ? COPY.askText(andList([...colleagues].map((name) => firstName(name) ?? name))) : COPY.text}
    </Banner>
  )
}
