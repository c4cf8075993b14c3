/*
 * Draws the head of a secure chat and lets the user end it. The status picks the subtitle, and a
 * closed chat has no button. Ending runs through a confirmation, then the call to the service, and
 * only a confirmed success shows the toast and tells the parent through onEnded.
 */
import { andReload } from '#renderer/data/reading/queryClient.ts'

import './secureThread.css'
import { formatPhone } from '#shared/clients/phone.ts'
import type { SecureChatSession, SecureChatStatus } from '#shared/messages/secureChat.ts'
import { timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatHeader } from '#ui/chat/ChatPane.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { MessageLockIcon } from '#ui/icons/icons.ts'
import { useNow } from '#ui/useNow.ts'
import { useToast } from '#ui/useToast.ts'

import { SECURE_COPY } from './secureChatCopy.ts'
import { EXPIRED, formatTimeLeft, WAITING_TO_JOIN } from './secureChatWords.ts'

/**
 * A component of its own so that the clock, which ticks by the second, redraws just this line and
 * runs only while the chat is active.
 */
function JoinedLine({ session: { created_at, expires_at }, who }: { session: SecureChatSession; who: string }) {
  const timeLeft = formatTimeLeft(expires_at, useNow('second').getTime())
  return (
    <span className="kivo-secure-thread__joined">
      {dots(who, 'Joined', `invited ${timeLabel(created_at)}`, timeLeft === EXPIRED ? 'ending' : `ends in ${timeLeft}`)}
    </span>
  )
}

interface SecureChatHeaderProps {
  session: SecureChatSession
  title: string | undefined
  /** Its name: of a chat that a colleague began, little else may be known here. */
  line: string
  status: SecureChatStatus
  onEnded: () => void
}

export function SecureChatHeader({ session, title = 'Secure chat', line, status, onEnded }: SecureChatHeaderProps) {
  const confirm = useConfirm()
  const toast = useToast()
  // Partners may be on one contact, each with a chat of their own. The title has the number only while both have one.
  const phone = formatPhone(session.patient_phone)
  // The number is left out when the title already contains it in the same format. A title of
  // "Maya" therefore gives the number and the line, and a title that includes the number gives the
  // line alone.
  const who = dots(!title.includes(phone) && phone, line)

  async function closeSession() {
    const { ok, unknown } = await window.kivo.secureChat.closeSession(session.session_id)
    // Throwing is what marks the ending as failed for the confirmation. An unknown outcome has its
    // own words, because the chat may have ended after all.
    if (!ok) throw new Error(unknown ? SECURE_COPY.endUnknown : SECURE_COPY.endFailed)
    toast.success(SECURE_COPY.endDone)
    onEnded()
  }

  const handleClose = () =>
    void confirm({
      title: SECURE_COPY.endTitle,
      text: SECURE_COPY.endText,
      confirmLabel: 'End chat',
      danger: true,
      // closeSession starts at once and andReload gets its promise, together with the key of the
      // secure chats to reload.
      run: () => andReload(['messages', 'secureChats'], closeSession()),
      failureText: SECURE_COPY.endFailed,
    })

  return (
    <ChatHeader
      icon={<MessageLockIcon size={22} />}
      title={title}
      subtitle={
        {
          pending: dots(who, WAITING_TO_JOIN),
          active: <JoinedLine session={session} who={who} />,
          closed: dots(who, 'Ended'),
        }[status]
      }
    >
      {status !== 'closed' && <ActionButton onClick={handleClose}>End chat</ActionButton>}
    </ChatHeader>
  )
}
