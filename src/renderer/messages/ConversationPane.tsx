/*
 * Turns the selection into what stands in the detail column, by looking up the selected id in the
 * loaded lists. A website chat whose session is found gets its thread and a panel beside it;
 * everything else goes to `paneFor`, which tries the other kinds in turn and ends with a hint. A
 * thread or form carries a key, so that picking another one starts with new state. After something
 * is sent or created, its list is brought up to date before the selection moves there, as an id
 * that isn't in the list has nothing to show.
 */
import { useState, type ReactNode } from 'react'

import { senderLabel } from '#shared/clients/phone.ts'
import { currentLines, type KnownLine } from '#shared/lines/lines.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import type { ListedConversation } from '#shared/messages/messages.ts'
import { MessageIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'

import { GroupTextComposer } from './group/GroupTextComposer.tsx'
import { GroupTextDetail } from './group/GroupTextDetail.tsx'
import type { useGroupTexts } from './group/useGroupTexts.ts'
import { NewText } from './newText/NewText.tsx'
import { SecureChatInviteModal } from './secure/SecureChatInviteModal.tsx'
import { SecureChatThread } from './secure/SecureChatThread.tsx'
import type { useSecureChats } from './secure/useSecureChats.ts'
import { lineName } from './texting/lineName.ts'
import { SmsThread } from './thread/SmsThread.tsx'
import { reloadConversations, type Conversations } from './useConversations.ts'
import { textTo, type MessagesView } from './useMessagesSelection.ts'
import type { useWebChats } from './website/useWebChats.ts'
import { WebChatPanel } from './website/WebChatPanel.tsx'
import { WebChatThread } from './website/WebChatThread.tsx'

interface Sources {
  conversations: Conversations
  /** Contact names by phone. */
  names: Record<string, string>
  secure: ReturnType<typeof useSecureChats>
  /** By session id. */
  secureTitles: ReadonlyMap<string, string>
  website: ReturnType<typeof useWebChats>
  groups: ReturnType<typeof useGroupTexts>
  /**
   * Only false closes the composer for group texts. With null, while it isn't known, the composer
   * still opens.
   */
  bulkAvailable: boolean | null
}

export interface ConversationPaneProps {
  view: MessagesView
  sources: Sources
  lines: KnownLine[]
  /** There is nothing at all to pick from. */
  isEmpty: boolean
  onOpenContact: (phone: string) => void
}

/** Whatever the selection calls for, and beside a website chat its visitor's panel. */
export function ConversationPane(props: ConversationPaneProps) {
  const { view, sources, lines } = props
  const { selection } = view
  const { sessions, details } = sources.website
  // If the session isn't in the list, this is undefined, and the selection ends at the last hint
  // of `paneFor`.
  const visit = selection?.kind === 'website' && sessions.find((one) => one.session_id === selection.id)
  const visitor = visit && { session: visit, details: details[visit.session_id], lines: currentLines(lines) }
  return (
    <div className="kivo-messages-page__detail">
      <section className="kivo-messages-page__pane" aria-label="Conversation">
        {visitor ? (
          <WebChatThread
            key={visitor.session.session_id}
            {...visitor}
            onText={(phone) => view.select(textTo(sources.conversations, phone, visitor.lines))}
          />
        ) : (
          paneFor(props)
        )}
      </section>
      {visitor && <WebChatPanel key={visitor.session.session_id} {...visitor} />}
    </div>
  )
}

/** Shows a secure chat that was just started. */
async function openCreated({ view, sources }: ConversationPaneProps, id: string) {
  // The reload is awaited because `paneFor` finds a chat only among the loaded sessions. Selected
  // any earlier, the new chat would show as a hint to pick a conversation.
  await sources.secure.reload()
  view.selectUnlessMoved({ kind: 'secure', id })
}

const hint = (title: string, text: string) => <EmptyState icon={<MessageIcon size={22} />} title={title} text={text} />

/**
 * The first branch that fits wins. A branch that looks up an item falls through if the item isn't
 * there, so the order of the hints counts.
 */
function paneFor(props: ConversationPaneProps): ReactNode {
  const { view, sources, lines, isEmpty } = props
  const { tab, selection, select, selectUnlessMoved } = view
  const { conversations, secure, groups } = sources
  const close = () => select(null)

  if (selection?.kind === 'group-new') {
    if (sources.bulkAvailable === false) {
      const text = 'Ask an owner or admin to send it, or text people one at a time with New text.'
      return hint('Group texts are for owners and admins', text)
    }
    function onSent(sent: BulkText) {
      // Put before the selection moves, so that the group branch can find the text by its id
      // without waiting for the reload, which runs on behind it.
      groups.put(sent)
      selectUnlessMoved({ kind: 'group', id: sent.id }, 'group')
      void groups.reload()
    }
    // Another `instance` is another key, so React drops the state of the old composer and starts
    // with the new prefill.
    const { instance, prefill } = selection
    return (
      <GroupTextComposer key={instance} lines={currentLines(lines)} prefill={prefill} onClose={close} onSent={onSent} />
    )
  }

  const group = selection?.kind === 'group' && groups.groupTexts?.find(({ id }) => id === selection.id)
  if (group) {
    return (
      <GroupTextDetail
        key={group.id}
        item={group}
        lines={lines}
        replyRows={replyRowsOf(group, sources)}
        onOpenConversation={(id) => select({ kind: 'text', id }, 'all')}
        onChanged={groups.put}
        onClose={close}
      />
    )
  }
  // With a selection, its kind decides; the tab counts only without one. So a single text opened
  // from the group tab still shows, while a group text that isn't in the list gets this hint.
  if (selection ? selection.kind === 'group' : tab === 'group')
    return hint('Pick a group text', 'Or send one with New text › To a group.')

  if (selection?.kind === 'new') {
    async function onSent(id: string | null) {
      await reloadConversations()
      // Without an id there is no conversation to go to, so the selection is cleared.
      selectUnlessMoved(id ? { kind: 'text', id } : null)
    }
    // Both are part of the key: another phone or line starts the form anew, since initial values
    // are usually read just once.
    const { phone, lineId } = selection
    return (
      <NewText
        key={`${phone} ${lineId}`}
        lines={currentLines(lines)}
        initialPhone={phone}
        initialLineId={lineId}
        onClose={close}
        onSent={onSent}
        onSecureChat={(id) => void openCreated(props, id)}
      />
    )
  }

  const conversation = selection?.kind === 'text' && conversations.get(selection.id)
  // The key also closes an open invitation when another conversation is picked, as that state
  // lives in `TextPane`.
  if (conversation) return <TextPane key={conversation.id} conversation={conversation} {...props} />

  const chat = selection?.kind === 'secure' && secure.sessions.find((one) => one.session_id === selection.id)
  if (chat) {
    const title = sources.secureTitles.get(chat.session_id)
    const line = lineName(lines.find(({ id }) => id === chat.line_id))
    return (
      <SecureChatThread
        key={chat.session_id}
        session={chat}
        title={title}
        line={line}
        onSessionClosed={secure.reload}
      />
    )
  }

  // False renders nothing: there is no conversation to pick, or one is still being opened and a
  // hint would only flash by.
  return !isEmpty && selection?.kind !== 'opening' && hint('Pick a conversation', 'Or start one with New text.')
}

function TextPane({ conversation, ...props }: ConversationPaneProps & { conversation: ListedConversation }) {
  const { view, sources, lines, onOpenContact } = props
  const { contact_phone, contact_phone_norm, line_id } = conversation
  const [inviteOpen, setInviteOpen] = useState(false)
  const contactName = sources.names[contact_phone]
  const current = currentLines(lines)
  // `contact_phone_norm` is used unless it is empty or missing; then the number as given has to
  // do.
  const phone = contact_phone_norm || contact_phone
  const otherLines = current.filter(({ id, sms_enabled }) => sms_enabled && id !== line_id)
  // The conversation's own line comes first, even if it can't text, then a line that can, then
  // whichever is first. If there are no current lines, the modal gets the conversation's `line_id`
  // instead.
  const inviteLine =
    current.find(({ id }) => id === line_id) ?? current.find(({ sms_enabled }) => sms_enabled) ?? current[0]

  return (
    <>
      <SmsThread
        conv={conversation}
        lines={lines}
        name={contactName ?? senderLabel(contact_phone)}
        saved={contactName !== undefined}
        onOpenContact={onOpenContact}
        onSecureChat={() => setInviteOpen(true)}
        onOtherLine={() => view.select(textTo(sources.conversations, phone, otherLines))}
      />
      <SecureChatInviteModal
        open={inviteOpen}
        onClose={() => setInviteOpen(false)}
        lines={current}
        patientPhone={phone}
        lineId={inviteLine?.id ?? line_id}
        onSessionCreated={(id) => void openCreated(props, id)}
      />
    </>
  )
}

/** The service names those who replied by the hash of their number, or by our conversation's id. */
function replyRowsOf({ line_id, reply_conversation_ids }: BulkText, { conversations, names }: Sources) {
  // Only conversations on the group text's line are matched by hash, so a client who also writes
  // to another line isn't shown with that thread. The lookup by id has no such limit.
  const onLine = [...conversations.values()].filter((one) => one.line_id === line_id)
  const byHash = new Map(onLine.map((one) => [one.contact_hash, one]))
  return reply_conversation_ids.flatMap((id) => {
    const found = byHash.get(id) ?? conversations.get(id)
    // `flatMap` drops the empty array, so a reply whose conversation isn't loaded has no row.
    if (!found) return []
    // An automatic text or a reminder may have followed what the client wrote.
    const preview =
      found.preview?.direction === 'inbound' ? found.preview.body : (found.unread_texts.at(-1)?.body ?? null)
    // If the preview is an outbound reminder and the last unread text is "Yes", the row shows
    // "Yes". Without unread texts it is null, rather than our own words.
    return { conversationId: found.id, name: names[found.contact_phone] ?? senderLabel(found.contact_phone), preview }
  })
}
