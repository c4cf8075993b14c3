/*
 * Lets a person write to one conversation, with files, contact cards and mentions. Text and
 * attachments live in the drafts of the owner, while this component keeps just which picker is
 * open. Both pickers show their results through Choices and hand the pick back, which changes the
 * draft and returns the focus to the message field. Sending passes the draft through useAction,
 * and once it has worked the sent part is removed from the drafts before the owner hears of the
 * message.
 */
import { Popover } from 'antd'

import './teamComposer.css'
import { useRef, useState, type KeyboardEvent, type ReactNode } from 'react'

import { listName } from '#renderer/data/clients/directory.ts'
import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { displayName, fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { searchPeople } from '#shared/clients/nameSearch.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import {
  MAX_BODY,
  MAX_CARDS,
  MAX_FILES,
  type TeamChatCard,
  type TeamChatMessage,
  type TeamChatPerson,
} from '#shared/team/teamChat.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { arrowIndex } from '#ui/arrowIndex.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { ChatComposer, ChatTool } from '#ui/chat/ChatComposer.tsx'
import { TEAM_FOOTER } from '#ui/chat/chatNotes.ts'
import { ChatSend } from '#ui/chat/ChatSend.tsx'
import { ComposerField } from '#ui/chat/ComposerField.tsx'
import { AtSignIcon, ContactCardIcon, PaperclipIcon, TeamIcon, XIcon } from '#ui/icons/icons.ts'
import { isEnterInField } from '#ui/isEnterInField.ts'
import { SearchField } from '#ui/SearchField.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { endsWithMention, insertMention, mentionsIn } from './mentions.ts'
import { TEAM_COPY } from './teamChatCopy.ts'
import { fileLabel } from './TeamFiles.tsx'
import { isEmptyDraft, type TeamDraft, type TeamDrafts } from './useTeamDrafts.ts'

const MOST_CONTACTS = 8

/**
 * The line falls back from phone to email to an empty text. A contact with just an email gets that
 * as its line and null as its phone.
 */
const cardOf = (contact: PersonRecord): TeamChatCard => ({
  type: 'contact',
  person_id: contact.person_id,
  name: displayName(contact),
  line: contact.phones[0] ?? contact.emails[0] ?? '',
  phone: contact.phones[0] ?? null,
})

/** Several clients may have the same name. */
const wayTo = (contact: PersonRecord): string | undefined =>
  fullName(contact) && (formatPhone(contact.phones[0]) || contact.emails[0])

interface ChoicesProps<Item> {
  label: string
  items: readonly Item[]
  nameOf: (item: Item) => string
  moreOf?: (item: Item) => string | undefined
  onPick: (item: Item) => void
  none: string
}

/**
 * A list of buttons that take the focus themselves. A pick acts at once, so no option is ever
 * marked as selected.
 */
function Choices<Item>({ label, items, nameOf, moreOf, onPick, none }: ChoicesProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  function moveFocus(event: KeyboardEvent, index: number) {
    // Null means that the key moves nothing. Otherwise the number is a place in items, and it fits
    // the buttons because each item draws exactly one.
    const target = arrowIndex(event, index, items.length)
    if (target !== null) list.current?.querySelectorAll('button')[target]?.focus()
  }
  if (items.length === 0) return <p className="kivo-team-composer__none">{none}</p>
  return (
    <div ref={list} role="listbox" aria-label={label} className="kivo-team-composer__choices">
      {items.map((item, index) => (
        <button
          key={index}
          type="button"
          role="option"
          aria-selected={false}
          className="kivo-team-composer__choice"
          onClick={() => onPick(item)}
          onKeyDown={(event) => moveFocus(event, index)}
        >
          <span aria-hidden>
            <Avatar name={nameOf(item)} size={24} tone="soft" />
          </span>
          {dots(nameOf(item), moreOf?.(item))}
        </button>
      ))}
    </div>
  )
}

/** From the field above or beside them, the arrow keys lead into the choices. */
const focusChoices = () => document.querySelector<HTMLElement>('.kivo-team-composer__choices button')?.focus()

function ContactPicker({ onPick }: { onPick: (contact: PersonRecord) => void }) {
  useFocusBack()
  const [query, setQuery] = useState('')
  const { data } = useDirectory()
  const contacts = (data?.entries ?? []).map(({ contact }) => contact)
  // Searched first and cut after, so with 30 matches the first 8 are shown.
  const found = searchPeople(contacts, query, (contact) => ({
    name: displayName(contact),
    phones: contact.phones,
  })).slice(0, MOST_CONTACTS)
  return (
    <div className="kivo-team-composer__picker">
      <SearchField
        autoFocus
        label="Find a contact"
        value={query}
        onChange={setQuery}
        onKeyDown={(event) => {
          if (event.key === 'ArrowDown') focusChoices()
          // Enter takes the top match, but just after something was typed. In an empty field it
          // would add whichever contact happens to come first.
          if (!query.trim() || !found[0] || !isEnterInField(event)) return
          // The message takes the focus, and must not take this key as well.
          event.preventDefault()
          onPick(found[0])
        }}
      />
      <Choices
        label="Contacts"
        items={found}
        nameOf={listName}
        moreOf={wayTo}
        onPick={onPick}
        none="No contacts match"
      />
    </div>
  )
}

/**
 * Hands back a name and not an id, because a mention lives in the text. Who is meant is worked out
 * from that text when it is sent.
 */
function MentionPicker({ people, onPick }: { people: readonly TeamChatPerson[]; onPick: (name: string) => void }) {
  useFocusBack()
  return (
    <div className="kivo-team-composer__picker">
      <Choices
        label="Mention someone"
        items={people}
        nameOf={({ name }) => name}
        onPick={({ name }) => onPick(name)}
        none="No one else here yet"
      />
    </div>
  )
}

/**
 * The label is what the chip shows, and the name is what the remove button says. For a file the
 * two can differ.
 */
function Chip({ icon, label, name, onRemove }: { icon: ReactNode; label: string; name: string; onRemove: () => void }) {
  return (
    <span className="kivo-team-composer__chip">
      {icon}
      <span className="kivo-text-cut">{label}</span>
      <ActionButton look="icon" aria-label={`Remove ${name}`} onClick={onRemove}>
        <XIcon size={12} />
      </ActionButton>
    </span>
  )
}

/**
 * Draws nothing without attachments, so no empty row is left above the field. Removal compares the
 * objects themselves and takes out just the one whose chip was pressed.
 */
function Attached({ draft, change }: { draft: TeamDraft; change: (next: Partial<TeamDraft>) => void }) {
  const { files, cards } = draft
  if (files.length + cards.length === 0) return null
  return (
    <div className="kivo-team-composer__chips">
      {files.map((file) => (
        <Chip
          key={file.token}
          icon={<PaperclipIcon size={14} />}
          label={fileLabel(file)}
          name={file.name}
          onRemove={() => change({ files: files.filter((other) => other !== file) })}
        />
      ))}
      {cards.map((card) => (
        <Chip
          key={card.person_id}
          icon={<ContactCardIcon size={14} />}
          label={card.name}
          name={card.name}
          onRemove={() => change({ cards: cards.filter((other) => other !== card) })}
        />
      ))}
    </div>
  )
}

export interface TeamComposerProps {
  thread: string
  /** "Message #general" */
  placeholder: string
  /** Everyone in the conversation but the person who writes. */
  others: readonly TeamChatPerson[]
  drafts: TeamDrafts
  /**
   * Being offline doesn't block sending. It just decides which text explains a send that failed.
   */
  online: boolean
  onSent: (message: TeamChatMessage) => void
}

/** Needs a `key` per conversation: a message that is on its way belongs to the one it was written in. */
export function TeamComposer({ thread, placeholder, others, drafts, online, onSent }: TeamComposerProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [mentioning, setMentioning] = useState(false)
  const [picking, setPicking] = useState(false)
  const draft = drafts.of(thread)
  // Replaces just the fields it is given: change({ text }) leaves the files and cards alone.
  const change = (next: Partial<TeamDraft>) => drafts.change(thread, () => next)

  // Mentions are read from the final text, so a name that was deleted again is not sent along.
  // Files go as tokens, and the text is trimmed here while the draft keeps its spaces.
  const send = useAction(
    ({ text, files, cards }: TeamDraft) =>
      window.kivo.teamChat.send(thread, {
        body: text.trim(),
        mentions: mentionsIn(text, others),
        files: files.map(({ token }) => token),
        cards: [...cards],
      }),
    {
      check: ['teamChat'],
      inline: true,
      failure: TEAM_COPY.sendFailed,
      // The field stays open for typing while a message is on its way. That is why removeSent is
      // told which draft was sent, and not just which thread.
      onDone: (message, sent) => {
        drafts.removeSent(thread, sent)
        onSent(message)
      },
    },
  )
  const canSend = !send.busy && !isEmptyDraft(draft)

  function handleSend() {
    // The button is disabled in this case, but Enter in the field comes here directly. Without
    // this check a second Enter could send the same draft twice.
    if (!canSend) return
    setMentioning(false)
    send.run(draft)
    field.current?.focus()
  }

  const addFiles = useAction(() => window.kivo.teamChat.pickFiles(), {
    failure: 'Couldn’t add the files. Try again.',
    onDone(picked) {
      // Works from the files in the draft at this moment, since it may have changed while the
      // files were being picked. New ones go to the end, so those past MAX_FILES are the ones
      // dropped.
      drafts.change(thread, ({ files }) => ({ files: [...files, ...picked].slice(0, MAX_FILES) }))
      field.current?.focus()
    },
  })

  function addCard(contact: PersonRecord) {
    const card = cardOf(contact)
    setPicking(false)
    // Compared by id, as two clients may share a name. A contact that is already attached is not
    // added again, and with MAX_CARDS reached the cut drops the new card.
    if (!draft.cards.some(({ person_id }) => person_id === card.person_id))
      change({ cards: [...draft.cards, card].slice(0, MAX_CARDS) })
    field.current?.focus()
  }

  function mention(name: string) {
    // The picker opens from typing as well as from its button, so insertMention gets the whole
    // text to work from.
    change({ text: insertMention(draft.text, name) })
    setMentioning(false)
    field.current?.focus()
  }

  return (
    <ChatComposer
      above={
        <>
          <Attached
            draft={draft}
            change={(next) => {
              // The pressed remove button disappears with its chip, so the focus has to be put
              // somewhere, and the message field is where work goes on.
              change(next)
              field.current?.focus()
            }}
          />
          {send.error && (
            <p className="kivo-team-composer__error" role="alert">
              {online ? send.error : TEAM_COPY.sendOffline}
            </p>
          )}
          <div className="kivo-team-composer__field">
            <ComposerField
              ref={field}
              autoFocus
              aria-label={placeholder}
              placeholder={placeholder}
              maxRows={8}
              maxLength={MAX_BODY}
              value={draft.text}
              onChange={(text) => {
                change({ text })
                // Decided anew with each change, so the list opens and closes as the text does or
                // doesn't end in a mention.
                setMentioning(endsWithMention(text))
              }}
              onKeyDown={(event) => {
                if (event.key === 'Escape') setMentioning(false)
                // With the list closed, the arrow key keeps its normal job of moving through the
                // lines of the message.
                if (event.key !== 'ArrowDown' || !mentioning) return
                event.preventDefault()
                // The popover draws its content outside the composer's own elements, so the first
                // choice is looked up in the whole document. Both popovers destroy their content
                // when hidden, which keeps a closed list from being found instead.
                focusChoices()
              }}
              onSubmit={handleSend}
            />
          </div>
        </>
      }
      foot={
        <>
          <TeamIcon size={12} />
          {TEAM_FOOTER}
        </>
      }
    >
      <ChatTool label="File or photo" onClick={addFiles.run}>
        <PaperclipIcon size={18} />
      </ChatTool>
      <Popover
        open={picking}
        onOpenChange={setPicking}
        trigger="click"
        placement="topLeft"
        arrow={false}
        destroyOnHidden
        content={<ContactPicker onPick={addCard} />}
      >
        <ChatTool label="Contact" aria-haspopup="dialog" aria-expanded={picking}>
          <ContactCardIcon size={18} />
        </ChatTool>
      </Popover>
      <Popover
        open={mentioning}
        onOpenChange={(open) => {
          // Covers the button and a click elsewhere, while typing sets the same state through
          // onChange.
          setMentioning(open)
          // From there the arrow keys lead into the list.
          if (open) field.current?.focus()
        }}
        trigger="click"
        placement="topLeft"
        arrow={false}
        destroyOnHidden
        content={<MentionPicker people={others} onPick={mention} />}
      >
        <ChatTool label="Mention" aria-haspopup="listbox" aria-expanded={mentioning}>
          <AtSignIcon size={18} />
        </ChatTool>
      </Popover>
      <span className="kivo-team-composer__gap" />
      <ChatSend title="Send (Enter)" disabled={!canSend} busy={send.busy} onClick={handleSend} />
    </ChatComposer>
  )
}
