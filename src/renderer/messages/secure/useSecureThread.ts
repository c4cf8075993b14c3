/*
 * Gives the pane of one secure chat its messages, its status and its ways to send. The thread is
 * loaded by session id and read again on that chat's events. The status is kept apart from it and
 * moves forward on the listed status, a patient's message, the join and close events, or
 * markEnded. Both ways to send reload the thread first and then tell the chat list and Today.
 */
import { useCallback, useEffect, useState } from 'react'

import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { useSeen } from '#renderer/data/kept/useSeen.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { SecureChatMessage, SecureChatSession, SecureChatStatus } from '#shared/messages/secureChat.ts'
import { useCovered } from '#ui/theme/covered.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { SECURE_COPY } from './secureChatCopy.ts'
import { advanceSecureStatus, isSecureChatEvent, sendFailureText } from './secureChatWords.ts'
import { reloadSecureChats, tellOfUnsent } from './useSecureChats.ts'

/**
 * An answer of 0 ends it here, so the chat list is reloaded only when the call reports something
 * else.
 */
async function markRead(sessionId: string, until: number): Promise<void> {
  if ((await window.kivo.secureChat.markRead(sessionId, until)) === 0) return
  markNeedYouStale()
  void reloadSecureChats()
}

/** The furthest status that the list, an event or a message from the client has reported. */
function useShownStatus({ session_id, status: listed }: SecureChatSession, clientHasWritten: boolean) {
  // The listed status is read into the state on the first render only; later changes of it arrive
  // through `reported` below.
  const [shown, setShown] = useState(listed)
  const advance = useCallback((to: SecureChatStatus) => setShown((from) => advanceSecureStatus(from, to)), [])
  const reported = advanceSecureStatus(listed, clientHasWritten ? 'active' : 'pending')
  // Setting state during a render makes React render again at once with the new status. The
  // comparison ends this: when advancing would change nothing, no state is set.
  if (advanceSecureStatus(shown, reported) !== shown) advance(reported)

  useEffect(
    () =>
      window.kivo.signal.onEnvelope((event) => {
        if (!isSecureChatEvent(event) || event.sessionId !== session_id) return
        if (event.type === 'secure-chat:session-joined') advance('active')
        if (event.type === 'secure-chat:session-closed') advance('closed')
      }),
    [session_id, advance],
  )
  return [shown, advance] as const
}

/** By message id, the photo sends that this pane started: still running, or why they failed. */
export type PhotoSend = { running: true } | { running: false; failure: string | null }

export function useSecureThread(session: SecureChatSession) {
  const { session_id } = session
  const page = useLoad({
    key: ['messages', 'secureThread', session_id],
    load: () => window.kivo.secureChat.listMessages(session_id),
    live: { signals: (event) => isSecureChatEvent(event) && event.sessionId === session_id },
  })
  const { data, reload } = page
  const [status, advance] = useShownStatus(
    session,
    data?.messages.some(({ direction }) => direction === 'patient') ?? false,
  )
  const [photoSends, setPhotoSends] = useState<Record<string, PhotoSend>>({})

  // A click on a notice opens the chat behind the lock screen, where nobody can read it.
  const shown = useCovered() ? undefined : data
  // What the client never read waits as well, until somebody here has seen that.
  const newest = shown?.messages.findLast(({ direction }) => status === 'closed' || direction === 'patient')
  // A closed chat without any message falls back on its session id, so that its end can still be
  // seen. An open chat without a patient's message gives null.
  const { message_id = status === 'closed' ? session_id : null, timestamp = 0 } = newest ?? {}
  // While the screen is covered or the thread hasn't loaded, `shown` is undefined, and so is the
  // id passed here.
  const onAtEnd = useSeen(session_id, shown && message_id, () => markRead(session_id, timestamp))

  const sendPhoto = useCallback(
    async (messageId: string) => {
      const note = (send: PhotoSend) => setPhotoSends((sends) => ({ ...sends, [messageId]: send }))
      note({ running: true })
      // The send is started, not awaited, so that the thread is read again while the photo is
      // still on its way.
      const sending = window.kivo.secureChat.sendQueuedImage(session_id, messageId)
      void reload()
      // A rejected call becomes a failed send, so that the steps below still run and the photo
      // doesn't stay at running.
      const sent = await sending.catch(() => ({ ok: false, reason: '' }) as const)
      await reload()
      tellOfUnsent()
      note({ running: false, failure: sent.ok ? null : sendFailureText(sent.reason) })
    },
    [session_id, reload],
  )

  const resendText = useAction(
    async (body: string) => {
      const { status: sent } = await window.kivo.secureChat.sendMessage(session_id, body)
      await reload()
      tellOfUnsent()
      return { ok: sent !== 'failed' }
    },
    { failure: SECURE_COPY.textFailed },
  )
  // A photo goes out again under its old message id, whereas a text is sent anew from its body.
  const sendAgain = useStableCallback(({ message_id, image, body }: SecureChatMessage) =>
    image ? void sendPhoto(message_id) : resendText.run(body),
  )

  return { page, onAtEnd, status, markEnded: () => advance('closed'), photoSends, sendPhoto, sendAgain }
}
