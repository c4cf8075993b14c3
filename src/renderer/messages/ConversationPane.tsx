import { type ReactNode } from 'react'

import type { LineRecord } from '#shared/lines.ts'
import type { ListedConversation } from '#shared/messages.ts'
import { formatPhone } from '#shared/phone.ts'
import { MessageIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { useToast } from '#ui/useToast.ts'

import { NewText } from './newText/NewText.tsx'
import { SmsThread } from './thread/SmsThread.tsx'
import { reloadConversations, type Conversations } from './useConversations.ts'
import { type MessagesView } from './useMessagesSelection.ts'

interface Sources {
  conversations: Conversations
  /** Contact names by phone. */
  names: Record<string, string>
}

export interface ConversationPaneProps {
  view: MessagesView
  sources: Sources
  lines: LineRecord[]
  /** There is nothing at all to pick from. */
  isEmpty: boolean
  onOpenContact: (phone: string) => void
}

/** Whatever the selection calls for, and beside a website chat its visitor's panel. */
export function ConversationPane(props: ConversationPaneProps) {
  return (
    <section className="kivo-messages-page__pane" aria-label="Conversation">
      {paneFor(props)}
    </section>
  )
}

const hint = (title: string, text: string) => <EmptyState icon={<MessageIcon size={22} />} title={title} text={text} />

function paneFor(props: ConversationPaneProps): ReactNode {
  const { view, sources, lines, isEmpty } = props
  const { selection, select, selectUnlessMoved } = view
  const { conversations } = sources
  const close = () => select(null)

  if (selection?.kind === 'new') {
    async function onSent(id: string | null) {
      await reloadConversations()
      selectUnlessMoved(id ? { kind: 'text', id } : null)
    }
    const { phone } = selection
    return <NewText key={phone} lines={lines} initialPhone={phone} onClose={close} onSent={onSent} />
  }

  const conversation = selection?.kind === 'text' && conversations.get(selection.id)
  if (conversation) return <TextPane key={conversation.id} conversation={conversation} {...props} />

  return !isEmpty && hint('Pick a conversation', 'Or start one with New text.')
}

function TextPane({ conversation, ...props }: ConversationPaneProps & { conversation: ListedConversation }) {
  const { sources, lines, onOpenContact } = props
  const { contact_phone } = conversation
  const toast = useToast()
  const contactName = sources.names[contact_phone]

  return (
    <>
      <SmsThread
        conv={conversation}
        lines={lines}
        name={contactName ?? formatPhone(contact_phone)}
        saved={contactName !== undefined}
        onOpenContact={onOpenContact}
        onSecureChat={() => toast.info('Secure chat: Not built yet')}
      />
    </>
  )
}
