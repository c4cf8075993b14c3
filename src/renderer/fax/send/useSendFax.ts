/*
 * Builds a fax's PDF, sends it and keeps hold of an attempt whose outcome is unknown.
 * `sendAndWarn` wraps `send` to report failures once the dialog is gone, and `useFaxAction` runs
 * the two for the dialog. While an attempt is unsettled, a further send repeats the kept input and
 * ignores what it is given.
 */
import { useEffect, useRef, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import type { FaxAnswer, FaxToSend, SentFax } from '#shared/practice/fax.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { REPEAT_MS } from '#shared/values/repeats.ts'
import { useNow } from '#ui/useNow.ts'

import { warnOfSend } from './sendWatch.ts'
import type { SendPages } from './useSendPages.ts'

/** The main process forgets an attempt after `REPEAT_MS`, and the repeat has to get there before. */
const REPEATABLE_MS = REPEAT_MS - 2 * MINUTE_MS

const SEND_WORDS: Record<string, string> = {
  NETWORK: 'The fax wasn’t sent: Kivo couldn’t reach the server. Check your connection and try again.',
  UNKNOWN: 'Kivo can’t tell whether the fax went out. If it did, it shows in Faxes › Sent.',
}
const NOT_SENT = 'That didn’t work. Try again.'

type Addressed = Omit<FaxToSend, 'pdf'>

/** Sends one fax. A failure that arrives after the dialog has closed is shown as a toast. */
export function useSendFax(build: SendPages['build'], onSent: (sent: SentFax, toName: string | null) => void) {
  const [unsettledSince, setUnsettledSince] = useState<number | null>(null)
  // The ref holds the exact input to repeat, PDF included. The state beside it holds the time and
  // makes the dialog draw again.
  const unsettled = useRef<FaxToSend>(null)
  const now = useNow().getTime()
  const isOpen = useRef(true)
  useEffect(() => {
    // Set again on every setup, because React's Strict Mode runs the cleanup once and then the
    // effect again.
    isOpen.current = true
    return () => void (isOpen.current = false)
  }, [])

  async function send(addressed: Addressed): Promise<FaxAnswer<SentFax & { toName: string | null }>> {
    const isCurrent = sameSession()
    const built = unsettled.current ? ({ ok: true, pdf: unsettled.current.pdf } as const) : await build()
    if (!built.ok) return built
    // Building takes time, and a fax begun in one session must not go out in another.
    if (!isCurrent()) throw new Error('SESSION_CHANGED')
    const input = unsettled.current ?? { ...addressed, pdf: built.pdf }
    // Taken before the call, so that time spent waiting for the answer counts towards the expiry.
    const startedAt = Date.now()
    const answer = await window.kivo.fax.send(input)

    const unknown = !answer.ok && answer.code === 'UNKNOWN'
    unsettled.current = unknown ? input : null
    // Repeats keep the time of the first unknown attempt, so trying again doesn't extend the
    // period.
    setUnsettledSince((since) => (unknown ? (since ?? startedAt) : null))
    const toName = input.toName ?? null
    if (answer.ok) return { ...answer, toName }
    // A refusal that carries a fax counts as sent, with that fax as the result.
    return answer.extra?.fax ? { ok: true, fax: answer.extra.fax, toName } : answer
  }

  async function sendAndWarn(addressed: Addressed) {
    const isCurrent = sameSession()
    const warn = (text: string) => !isOpen.current && isCurrent() && warnOfSend(text)
    const answer = await send(addressed).catch((error: unknown) => {
      warn(NOT_SENT)
      // Thrown on, so that `useFaxAction` still learns of the failure.
      throw error
    })
    if (!answer.ok) warn(SEND_WORDS[answer.code] ?? refusalText(answer.code, answer.message))
    return answer
  }

  const action = useFaxAction(sendAndWarn, {
    inline: true,
    failure: NOT_SENT,
    codes: SEND_WORDS,
    onDone: (sent) => onSent(sent, sent.toName),
  })

  return {
    ...action,
    /** The fax may have gone out. Only the very same one can be sent, and the main process looks for it first. */
    unsettled: unsettledSince !== null,
    expired: unsettledSince !== null && now - unsettledSince > REPEATABLE_MS,
  }
}
