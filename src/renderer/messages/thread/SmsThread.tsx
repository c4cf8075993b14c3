/*
 * Puts one conversation together: header, log, and below them either a block or the composer.
 * `useThread` supplies the texts, and header and log share one set of actions. The line, the
 * number and its past owners decide what stands below the log. A refusal from the server comes up
 * from `TextComposer` through `onServerRefusal` and then takes the composer's place.
 */
import './smsThread.css'
import { useEffect, useRef, useState } from 'react'

import { useChannelPref } from '#renderer/data/clients/useChannelPref.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { navigateTo, TEXTING_PATH, textsPath } from '#renderer/frame/shell/navigation.ts'
import { EmergencyTextBanner } from '#renderer/messages/texting/EmergencyTextBanner.tsx'
import { lineName } from '#renderer/messages/texting/lineName.ts'
import { mixedSenders, textingGate, threadBlock } from '#renderer/messages/texting/textingBlocks.ts'
import { textRefusalFor } from '#shared/calls/emergencyWording.ts'
import { permitFor } from '#shared/clients/clientReach.ts'
import { formatPhone, isNamedSender, samePhone } from '#shared/clients/phone.ts'
import { lastOwnerOf } from '#shared/clients/phoneOwners.ts'
import { currentLines, type KnownLine } from '#shared/lines/lines.ts'
import type { ConversationRecord } from '#shared/messages/messages.ts'
import { Banner } from '#ui/Banner.tsx'
import { ChatPane } from '#ui/chat/ChatPane.tsx'
import { ChatWall } from '#ui/chat/ChatWall.tsx'

import { focusWhenDrawn } from './focusWhenDrawn.ts'
import { TextComposer } from './TextComposer.tsx'
import { ThreadHeader } from './ThreadHeader.tsx'
import { ThreadLog } from './ThreadLog.tsx'
import { useThread } from './useThread.ts'
import { useThreadActions } from './useThreadActions.ts'

export interface SmsThreadProps {
  conv: ConversationRecord
  /**
   * May hold lines that are gone, so that a conversation on such a line can still tell what became
   * of it.
   */
  lines: KnownLine[]
  /** The contact's name, or the formatted number. */
  name: string
  /**
   * Also weighs in on who answers here: without it, only an inbound text shows that the number has
   * passed to somebody else.
   */
  saved: boolean
  onOpenContact: (phone: string) => void
  onSecureChat: () => void
  /** When the conversation's line can't text. */
  onOtherLine: () => void
}

/** One text conversation. Give it the conversation's id as its key. */
export function SmsThread({ conv, lines, name, saved, onOpenContact, onSecureChat, onOtherLine }: SmsThreadProps) {
  const thread = useThread(conv)
  const actions = useThreadActions(conv)
  // Nothing sets this back to null, so a refusal stays as long as the pane is mounted. The key by
  // conversation keeps it from reaching another one.
  const [serverRefusal, setServerRefusal] = useState<string | null>(null)
  const line = lines.find(({ id }) => id === conv.line_id)
  // `||` lets an empty normalised number fall back to the stored one as well, not just a missing
  // one.
  const phone = conv.contact_phone_norm || conv.contact_phone
  const wish = permitFor('text', { pref: useChannelPref(phone) }).reason
  const owner = lastOwnerOf(usePastOwners(), phone)
  // Whoever has the number now is the one to answer, once they have written here or, as a known client, were written to.
  const isAnothers =
    thread.data?.some(
      ({ direction, automatic, created_at }) =>
        created_at >= (owner?.sureUntil ?? owner?.until ?? 0) && (direction === 'inbound' || (saved && !automatic)),
    ) ?? true
  // Needs a name, a present number that differs from this one, and nobody else who answers here.
  // Until the texts are loaded `isAnothers` is true, so the banner can't flash up and vanish
  // again.
  const moved = owner?.name && owner.phoneNow && !samePhone(owner.phoneNow, phone) && !isAnothers ? owner : null
  const gate = textingGate(line, name)
  // Leaves out the conversation's own line, as the offer is to write from a different one.
  const canTextElsewhere = currentLines(lines).some(({ id, sms_enabled }) => sms_enabled && id !== conv.line_id)
  // A refusal that follows from the number comes before one from the server, and mixed senders
  // come before the state of the line.
  const block = threadBlock({
    refusal: textRefusalFor(phone) ?? serverRefusal,
    gate: mixedSenders(conv) ?? gate,
  })

  // Goes by `gate` alone, so a block that comes only from mixed senders has no button. A gone line
  // leads to another line in any case. A line that is still there does so only if another one can
  // text, otherwise to the registration.
  const wayOn =
    !gate || isNamedSender(phone)
      ? {}
      : line?.gone || canTextElsewhere
        ? { action: 'Text from another line', onAction: onOtherLine }
        : { action: 'Texting registration', onAction: () => navigateTo(TEXTING_PATH) }

  const field = useRef<HTMLTextAreaElement>(null)
  // Runs once per mount, which is enough because each conversation mounts its own pane. What
  // `focusWhenDrawn` returns goes to React as the cleanup.
  useEffect(
    () =>
      focusWhenDrawn(() => {
        // Read only when the moment comes, and null if a block stands where the composer would be.
        // The caret goes behind a kept draft: with "Hello" it is set to 5.
        const area = field.current
        area?.focus()
        area?.setSelectionRange(area.value.length, area.value.length)
      }),
    [],
  )

  // A block unmounts the composer, but what was typed is already saved as a draft. The header's
  // retry entry depends on failed texts that somebody wrote, not on automatic ones. A gone line is
  // passed to the log as "removed" if it was released, else as "hidden".
  return (
    <ChatPane>
      <ThreadHeader
        name={name}
        saved={saved}
        phone={conv.contact_phone}
        lineName={lineName(line)}
        hasFailedText={thread.data?.some(({ status, automatic }) => status === 'failed' && !automatic) ?? false}
        actions={actions}
        onOpenContact={onOpenContact}
        onSecureChat={onSecureChat}
      />
      <ChatWall kind="texts">
        <div className="kivo-sms-thread__log">
          <Loaded from={thread} what="texts" placeholder={null}>
            {(messages) => (
              <ThreadLog
                conversationId={conv.id}
                phone={phone}
                messages={messages}
                showOlder={thread.showOlder}
                onAtEnd={thread.onAtEnd}
                name={name}
                saved={saved}
                refused={block?.kind === 'refusal'}
                lineGone={line?.gone ? (line.released ? 'removed' : 'hidden') : null}
                actions={actions}
              />
            )}
          </Loaded>
        </div>
        {block ? (
          <div className="kivo-sms-thread__block">
            {block.kind === 'refusal' ? (
              <EmergencyTextBanner text={block.text} phone={phone} lineId={conv.line_id} />
            ) : (
              <Banner title={block.title} {...wayOn}>
                {block.text}
              </Banner>
            )}
          </div>
        ) : (
          <>
            {moved && (
              <div className="kivo-sms-thread__block">
                <Banner action="Text there" onAction={() => navigateTo(textsPath(moved.phoneNow, conv.line_id))}>
                  {moved.name} has another number now: {formatPhone(moved.phoneNow)}.
                </Banner>
              </div>
            )}
            {wish && (
              <div className="kivo-sms-thread__block">
                <Banner>{wish}</Banner>
              </div>
            )}
            <TextComposer
              conv={conv}
              name={name}
              lineName={lineName(line)}
              field={field}
              onServerRefusal={setServerRefusal}
            />
          </>
        )}
      </ChatWall>
    </ChatPane>
  )
}
