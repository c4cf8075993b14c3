import { useEffect, useEffectEvent, useState } from 'react'

import { REMOVED_BY_RECOVERY_COPY as REMOVED } from '#renderer/frame/link/linkCopy.ts'
import { LinkWaiting } from '#renderer/frame/link/LinkWaiting.tsx'
import { useLinkRequest } from '#renderer/frame/link/useLinkRequest.ts'
import { usePolling } from '#ui/usePolling.ts'

import { KEY_RECOVERY_COPY as COPY } from './keyRecoveryCopy.ts'

/** Keys may also come without an answer to the request, for example when another computer stores them anew. */
const LOOK_MS = 15_000

/** Asks the person's other devices for the keys, as a new computer does. */
export function KeysFromOther({ onDone }: { onDone: () => void }) {
  const [nothingCame, setNothingCame] = useState(false)
  async function look() {
    const { needed } = await window.kivo.lineKeys.recheckRecovery()
    if (!needed) onDone()
    return needed
  }
  const { state, request, send } = useLinkRequest(
    () => setNothingCame(false),
    () => void look().then(setNothingCame, () => setNothingCame(true)),
  )
  usePolling(async () => void (await look()), LOOK_MS)

  // Otherwise the other devices would go on asking about a computer that needs nothing any more.
  const withdraw = useEffectEvent(() => {
    if (request) void window.kivo.deviceLinks.cancelOwn(request.request_id).catch(() => {})
  })
  useEffect(() => () => withdraw(), [])

  if (state.step === 'removed') return <p role="status">{REMOVED.text}</p>
  if (nothingCame)
    return <LinkWaiting state={{ step: 'ended', text: COPY.otherNothing }} why={null} onSendAgain={send} />
  return (
    <div className="kivo-key-recovery__asking">
      <LinkWaiting state={state} why={null} onSendAgain={send} />
      <p>{COPY.otherShutToo}</p>
    </div>
  )
}
