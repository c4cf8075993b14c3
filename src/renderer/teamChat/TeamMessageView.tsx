/*
 * Draws one message of a team conversation: a bubble with the text, then contact cards, pictures,
 * other files and a link card, and next to it a menu to copy or remove. The body and the names of
 * the conversation's people go through mentionRuns, and the runs become either marks or linked
 * text. The message itself isn't changed here: a removal is confirmed first and then handed to the
 * parent through onRemove.
 */
import './teamMessage.css'
import { memo } from 'react'

import { contactPath, navigateTo } from '#renderer/frame/shell/navigation.ts'
import { LinkCard } from '#renderer/messages/links/LinkCard.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import { IMAGE_TYPES, type TeamChatCard, type TeamChatFile, type TeamChatMessage } from '#shared/team/teamChat.ts'
import { timeLabel } from '#shared/time/day.ts'
import { firstName } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { ChatBubble } from '#ui/chat/ChatBubble.tsx'
import { ChatRow } from '#ui/chat/ChatLog.tsx'
import { LinkText } from '#ui/chat/LinkText.tsx'
import { cx } from '#ui/cx.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { mentionRuns } from './mentions.ts'
import { FileButton, ImageFile } from './TeamFiles.tsx'

/**
 * The second line of a card may be the raw phone number; when it equals the phone it is formatted,
 * and other text is shown as it stands. A card without a phone gets no Open button.
 */
function ContactCard({ card: { person_id, name, line, phone } }: { card: TeamChatCard }) {
  return (
    <div className="kivo-team-message__card">
      <Avatar name={name} size={30} tone="soft" />
      <span className="kivo-team-message__card-text">
        <span>
          <strong>{name}</strong> <span className="kivo-text-caption">Contact</span>
        </span>
        {line && <span>{line === phone ? formatPhone(phone) : line}</span>}
      </span>
      {/* Not by the phone, which a family may share, or somebody else may have by now. */}
      {phone && <LinkButton onClick={() => navigateTo(contactPath(person_id))}>Open</LinkButton>}
    </div>
  )
}

/**
 * Runs have no id of their own and the same text may occur twice in a message, so their position
 * serves as the key.
 */
function MessageText({ body, names }: { body: string; names: readonly string[] }) {
  return mentionRuns(body, names).map(({ text, mention }, index) =>
    mention ? (
      <mark key={index} className="kivo-team-message__mention">
        {text}
      </mark>
    ) : (
      <LinkText key={index} text={text} />
    ),
  )
}

/**
 * The view filters the files by this test and then by its negation, so a file appears once, either
 * as a picture or as a button.
 */
const isPicture = ({ type }: TeamChatFile) => IMAGE_TYPES.includes(type)

/**
 * The name matters just for the 'admin' wording, where the full name stands in if firstName finds
 * nothing to return.
 */
const confirmation = (remove: 'mine' | 'admin', name: string) =>
  remove === 'mine'
    ? {
        title: 'Delete this message for everyone?',
        text: 'It’s removed from every computer and phone in the practice.',
        confirmLabel: 'Delete',
      }
    : {
        title: `Remove ${firstName(name) ?? name}’s message for everyone?`,
        text: `It’s removed from every computer and phone. ${firstName(name) ?? name} isn’t told.`,
        confirmLabel: 'Remove',
      }

export interface TeamMessageViewProps {
  message: TeamChatMessage
  mine: boolean
  /** The sender, for others' messages in a conversation of several people. */
  name: string
  /**
   * Governs the caption above the bubble alone: without it, the name still goes to the bubble and
   * into the question asked before an admin's removal.
   */
  showName: boolean
  /**
   * Place in a run of messages: a row that isn't the first continues the one above, and the last
   * one gets the bubble's tail.
   */
  first: boolean
  last: boolean
  /** The people of the conversation, whom a message may mention. */
  names: readonly string[]
  flash: boolean
  /** Whose right it is to remove the message; null for those who may not. */
  remove: 'mine' | 'admin' | null
  /**
   * Called after the person has confirmed, with the right under which the message goes.
   */
  onRemove: (message: TeamChatMessage, by: 'mine' | 'admin') => void
}

/**
 * memo compares the props one by one by identity, so a row is skipped when the parent passes the
 * same message, names array and onRemove function again. A names array built anew on each render
 * would make the rows render with it.
 */
export const TeamMessageView = memo(function TeamMessageView(props: TeamMessageViewProps) {
  const { message, mine, name, showName, first, last, names, flash, remove, onRemove } = props
  const confirm = useConfirm()
  const { id, body, files, cards, created_at } = message
  const side = mine ? 'right' : 'left'

  // The right is passed in, so that the wording of the question and the later callback agree,
  // whatever the props become while the dialog is open.
  async function askToRemove(by: 'mine' | 'admin') {
    if (await confirm({ ...confirmation(by, name), danger: true })) onRemove(message, by)
  }

  return (
    <div className={cx('kivo-team-message', flash && 'kivo-team-message--flash')} data-message={id}>
      <ChatRow side={side} continues={!first}>
        {showName && <span className="kivo-text-caption kivo-team-message__sender">{name}</span>}
        <div className={cx('kivo-team-message__line', mine && 'kivo-team-message__line--mine')}>
          <ChatBubble
            side={side}
            tail={last}
            who={mine ? 'You' : name}
            time={timeLabel(created_at)}
            text={body && <MessageText body={body} names={names} />}
          >
            {cards.map((card) => (
              <ContactCard key={card.person_id} card={card} />
            ))}
            {files.filter(isPicture).map((file) => (
              <ImageFile key={file.blob_id} messageId={id} file={file} />
            ))}
            {files
              .filter((file) => !isPicture(file))
              .map((file) => (
                <FileButton key={file.blob_id} messageId={id} file={file} />
              ))}
            {body && <LinkCard text={body} place={{ where: 'team', outbound: mine, known: true }} />}
          </ChatBubble>
          {(body || remove) && (
            <span className="kivo-team-message__menu">
              <RowMenu
                label="Message actions"
                items={[
                  body !== '' && {
                    label: 'Copy text',
                    // Writing to the clipboard can be refused, and the empty catch keeps that from
                    // becoming an unhandled rejection. The person isn't told.
                    onSelect: () => void navigator.clipboard.writeText(body).catch(() => {}),
                  },
                  remove && {
                    label: remove === 'mine' ? 'Delete for everyone…' : 'Remove for everyone…',
                    danger: true,
                    onSelect: () => void askToRemove(remove),
                  },
                  remove === 'admin' && 'divider',
                  remove === 'admin' && {
                    label: 'You can remove this because you’re an owner or admin.',
                    disabled: true,
                    // This entry is disabled and serves as an explanation below the divider, so
                    // there is nothing to run.
                    onSelect: () => {},
                  },
                ]}
              />
            </span>
          )}
        </div>
      </ChatRow>
    </div>
  )
})
