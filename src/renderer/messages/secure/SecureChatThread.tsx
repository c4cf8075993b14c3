/*
 * Draws one secure chat: a header, the message log, and below it the composer, or a closing note
 * once the status is closed. useSecureThread supplies the loaded page, the status and the photo
 * sends, and most of what is shown is worked out from them on each render. Only the opened photo
 * and the id of the last message sent from here are held as state. A sent text reloads the page,
 * while a queued photo is handed back to the hook by id. The composer and the closing note ask for
 * the draft by the same session id.
 */
import './secureThread.css'
import { Fragment, useState } from 'react'

import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { navigateTo, textsPath } from '#renderer/frame/shell/navigation.ts'
import { phoneNowOf } from '#shared/clients/phoneOwners.ts'
import type { SecureChatMessage, SecureChatSession, SecureChatStatus } from '#shared/messages/secureChat.ts'
import { dayLabel } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ChatChip } from '#ui/chat/ChatChip.tsx'
import { ChatLog } from '#ui/chat/ChatLog.tsx'
import { SECURE_TOP_NOTE } from '#ui/chat/chatNotes.ts'
import { ChatPane } from '#ui/chat/ChatPane.tsx'
import { chatRuns } from '#ui/chat/chatRuns.ts'
import { ChatWall } from '#ui/chat/ChatWall.tsx'
import { LockIcon } from '#ui/icons/icons.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useNow } from '#ui/useNow.ts'

import { GAP_TEXT, SECURE_COPY, SECURE_WAITING_COPY } from './secureChatCopy.ts'
import { SecureChatHeader } from './SecureChatHeader.tsx'
import type { OpenedPhoto } from './SecureChatImage.tsx'
import { formatTimeLeft, linkExpiryLine } from './secureChatWords.ts'
import { SecureComposer } from './SecureComposer.tsx'
import { SecureMessageRow } from './SecureMessageRow.tsx'
import { SecurePhotoViewer } from './SecurePhotoViewer.tsx'
import { useSecureDraft } from './useSecureDraft.ts'
import { useSecureThread } from './useSecureThread.ts'

/**
 * One shared array keeps the same identity between renders while no page is loaded. A fresh
 * literal each time would look like a change to code that compares messages by reference.
 */
const NO_MESSAGES: SecureChatMessage[] = []

function SecureChatWaiting({ expiresAt }: { expiresAt: number }) {
  const { title, body, write, stuck } = SECURE_WAITING_COPY
  // The per-second clock is read in this small component, so its tick re-renders the notice and
  // not the whole thread. With 90 seconds left the line reads "The link expires in 1:30."; once
  // the time is up it is null and only the advice remains.
  const expiry = linkExpiryLine(formatTimeLeft(expiresAt, useNow('second').getTime()))
  return (
    <div className="kivo-secure-thread__waiting" role="status">
      <LockIcon size={26} />
      <h3>{title}</h3>
      <p>{`${body} ${write}`}</p>
      {/* A status region would read the countdown out every second. */}
      <p className="kivo-secure-thread__stuck" aria-live="off">
        {expiry ? `${expiry} ${stuck}` : stuck}
      </p>
    </div>
  )
}

function NoMessages({ status, expiresAt }: { status: SecureChatStatus; expiresAt: number }) {
  if (status === 'pending') return <SecureChatWaiting expiresAt={expiresAt} />
  return <ChatChip>{status === 'active' ? SECURE_COPY.joined : SECURE_COPY.empty}</ChatChip>
}

/**
 * Picks the note by who wrote last. A last message from the patient adds advice on how to answer
 * it; one of ours that is not yet read, which includes a failed one, says so. An empty chat gets
 * the plain note.
 */
function endedNote(last: SecureChatMessage | undefined): string {
  if (last?.direction === 'patient') return `${SECURE_COPY.ended} ${SECURE_COPY.ifUnanswered}`
  return last && last.status !== 'read' ? SECURE_COPY.endedUnread : SECURE_COPY.ended
}

/** A colleague or the clock may end the chat while someone is writing: their words stay readable. */
function ChatEnded({ session, messages }: { session: SecureChatSession; messages: SecureChatMessage[] }) {
  const { session_id, line_id, patient_phone, created_at } = session
  const { text } = useSecureDraft(session_id, messages)
  const phone = phoneNowOf(usePastOwners(), patient_phone ?? '', created_at)
  // Runs even when there is no number, because hooks must be called in the same order on each
  // render. The empty phone is dealt with below, where Call and Text are left out.
  const calling = useCallBack(line_id, phone)
  return (
    <div className="kivo-text-quiet kivo-secure-thread__ended">
      <p>{endedNote(messages.at(-1))}</p>
      {phone && (
        <div className="kivo-secure-thread__reach">
          <ActionButton busy={calling.busy} onClick={calling.run}>
            Call
          </ActionButton>
          <ActionButton onClick={() => navigateTo(textsPath(phone, line_id))}>Text</ActionButton>
        </div>
      )}
      {text.trim() && (
        <p className="kivo-secure-thread__draft">
          Your draft: “{text.trim()}” <CopyButton text={text.trim()} what="your draft" />
        </p>
      )}
    </div>
  )
}

export interface SecureChatThreadProps {
  session: SecureChatSession
  title: string | undefined
  line: string
  onSessionClosed: () => unknown
}

/** Needs a `key` per session. */
export function SecureChatThread({ session, title, line, onSessionClosed }: SecureChatThreadProps) {
  const { page, onAtEnd, status, markEnded, photoSends, sendPhoto, sendAgain } = useSecureThread(session)
  const [photo, setPhoto] = useState<OpenedPhoto | null>(null)
  // Compared with the newest id, so the log can tell a message just sent from here from one that
  // arrived.
  const [sentHere, setSentHere] = useState<string | null>(null)
  const today = useNow('day').getTime()
  const messages = page.data?.messages ?? NO_MESSAGES
  const newest = messages.at(-1)?.message_id
  // What a colleague has answered was never opened here, and isn't new all the same.
  const answered = messages.findLastIndex(({ direction }) => direction === 'provider')
  // A failed or stale load outranks the gap that the page itself reports. While there is a gap, an
  // empty list doesn't prove an empty chat, so the "no messages" notice is held back.
  const gap = page.failed || page.stale ? 'unreachable' : page.data?.gap
  // A pending chat counts as open, so messages can be written before the client joins.
  const isOpen = status !== 'closed'
  // The index of a run entry is compared with answered below, so the entries must match messages
  // one for one and in order. For patient, provider, patient, answered is 1 and only the third can
  // be unread; with no reply at all it is -1 and each message can be.
  const runs = chatRuns(
    messages,
    ({ direction }) => direction,
    ({ timestamp }) => timestamp,
  )

  return (
    <ChatPane>
      <SecureChatHeader
        title={title}
        line={line}
        session={session}
        status={status}
        onEnded={() => {
          markEnded()
          onSessionClosed()
        }}
      />
      <ChatWall kind="secure">
        {gap && (
          <div className="kivo-secure-thread__gap">
            <Banner tone="neutral" action="Try again" onAction={() => void page.reload()}>
              {GAP_TEXT[gap]}
            </Banner>
          </div>
        )}
        {messages.length === 0 ? (
          <div className="kivo-secure-thread__blank">
            {page.loading ? (
              <SkeletonList label="Loading messages" />
            ) : (
              !gap && <NoMessages status={status} expiresAt={session.expires_at} />
            )}
          </div>
        ) : (
          <ChatLog label="Secure chat messages" newestKey={newest} newestIsOwn={newest === sentHere} onAtEnd={onAtEnd}>
            <ChatChip>
              <LockIcon size={12} />
              {SECURE_TOP_NOTE}
            </ChatChip>
            {runs.map(({ item, newDay, first, last }, at) => (
              <Fragment key={item.message_id}>
                {newDay && <ChatChip>{dayLabel(item.timestamp, today)}</ChatChip>}
                <SecureMessageRow
                  message={item}
                  first={first}
                  last={last}
                  unread={at > answered && item.read_at === null}
                  photoSend={photoSends[item.message_id]}
                  onRetry={isOpen ? sendAgain : undefined}
                  onOpenPhoto={setPhoto}
                />
              </Fragment>
            ))}
          </ChatLog>
        )}
        {isOpen ? (
          <SecureComposer
            sessionId={session.session_id}
            messages={messages}
            onTextSent={(messageId) => {
              // Set before the reload, so the message already counts as our own when the new page
              // brings it in as the newest.
              setSentHere(messageId)
              void page.reload()
            }}
            onPhotoQueued={(messageId) => {
              // The photo is only queued at this point, and this call starts the sending. Nothing
              // waits for it here: progress and failure reach the row through photoSends.
              setSentHere(messageId)
              void sendPhoto(messageId)
            }}
          />
        ) : (
          <ChatEnded session={session} messages={messages} />
        )}
      </ChatWall>
      {photo && <SecurePhotoViewer sessionId={session.session_id} photo={photo} onClose={() => setPhoto(null)} />}
    </ChatPane>
  )
}
