// What the contacts page and the contact drawer of the line-only build have in common.
import { Button, Input } from 'antd'

import './cardParts.css'
import { useRef, useState, type ReactNode } from 'react'

import { callContact } from '#renderer/calls/place/placeCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { keptNote, useKeepNote, type NoteDraft } from '#renderer/contacts/about/keptNote.ts'
import { CONTACTS_SPINE_COPY } from '#renderer/contacts/contactsCopy.ts'
import { contactOfCard } from '#renderer/data/clients/directory.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import type { CardInput } from '#shared/ipcChannels/contacts.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Hint } from '#ui/Hint.tsx'
import { MessageIcon, PhoneIcon, TrashIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

import { cardName, initialOf, labelColor, labelText } from './cardRules.ts'

export const NOTE_PLACEHOLDER = 'Prefers evening appointments. Referred by Dr. Patel.'
/**
 * The order counts: avatarColor picks by position, so adding or moving an entry recolours existing
 * avatars.
 */
const AVATAR_COLORS = ['tint', 'amber', 'violet', 'coral']

/** Every list of cards and of names reloads on this. */
export const cardsChanged = (): void => tellPages('kivo-contacts-changed', null)

/**
 * Adds up the character codes and takes the remainder by the number of colours, so that a name has
 * the same colour wherever it is shown. "Bo" is 66 + 111 = 177, and 177 % 4 = 1 gives amber. An
 * empty name adds up to 0 and gets tint.
 */
const avatarColor = (name: string) =>
  AVATAR_COLORS[Array.from(name).reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % AVATAR_COLORS.length]

/**
 * Hidden from screen readers, so the name has to stand in text beside it. A name that yields no
 * initial shows "#".
 */
export const CardAvatar = ({ name, large }: { name: string; large?: true }) => (
  <span className="kivo-card-parts__avatar" data-color={avatarColor(name)} data-large={large} aria-hidden>
    {initialOf(name) || '#'}
  </span>
)

/**
 * For an empty label this returns the empty string, which React draws as nothing.
 */
export const LabelTag = ({ label }: { label: string }) =>
  label && <StatusTag tone={labelColor(label)}>{labelText(label)}</StatusTag>

export function CardSection({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="kivo-card-parts__section" aria-label={title}>
      <div className="kivo-text-quiet kivo-card-parts__head">
        <h3 className="kivo-card-parts__title">{title}</h3>
        {aside}
      </div>
      {children}
    </section>
  )
}

export interface CardActionsProps {
  phone: string
  lines: readonly LineRecord[]
  /** Runs before the text thread opens. */
  onLeave?: () => void
  /** More buttons. */
  children?: ReactNode
}

export function CardActions({ phone, lines, onLeave, children }: CardActionsProps) {
  const place = usePlaceCall()
  const lineIds = lines.map(({ id }) => id)
  // The await makes the action last until the call has been placed or has failed, and void drops
  // the result.
  const call = useAction(async () => void (await place(callContact(phone, lineIds))))

  function message() {
    // Comes before the navigation, so that the contact drawer can step back before the page
    // changes.
    onLeave?.()
    // Encoding turns the plus sign of "+15415550173" into "%2B", so it can't be taken for a space.
    navigateTo(`/conversations/${encodeURIComponent(phone)}`)
  }

  return (
    <div className="kivo-card-parts__actions">
      <ActionButton look="filled" busy={call.busy} onClick={call.run}>
        <PhoneIcon size={16} />
        Call
      </ActionButton>
      <ActionButton onClick={message}>
        <MessageIcon size={16} />
        Message
      </ActionButton>
      {children}
    </div>
  )
}

interface CardNotesProps {
  phone: string
  notes: string
  /**
   * May be handed an empty change, when the note was saved untouched. A rejection keeps the editor
   * open.
   */
  onSave: (change: CardInput) => Promise<unknown>
}

/**
 * The editor stays open with its text when the save fails. An untouched note isn't sent: it would put back what another
 * computer has changed meanwhile.
 */
export function CardNotes({ phone, notes, onSave }: CardNotesProps) {
  const toast = useToast()
  // Read once, on mount. If a draft was kept for this number the editor opens with it straight
  // away; null starts with the plain note.
  const [kept] = useState(() => keptNote(phone, notes))
  const [draft, setDraft] = useState(kept)
  useKeepNote(phone, draft)
  // A ref and not state, because it is read while React attaches the Edit button and must not
  // cause another render.
  const wasEditing = useRef(false)
  // The comparison is with the note as it was when editing began, not with the current one, which
  // may have changed since.
  const save = useAction(({ text, from }: NoteDraft) => onSave(text === from ? {} : { notes: text }), {
    check: ['contacts'],
    failure: 'Failed to save note',
    onDone() {
      close()
      cardsChanged()
      toast.success('Note saved')
    },
  })

  function close() {
    // Must be set before the editor goes, since takeFocusBack reads it as soon as the Edit button
    // appears. Save and Cancel both come through here.
    wasEditing.current = true
    setDraft(null)
  }

  /** The field has gone, with the focus unless that has moved on. */
  function takeFocusBack(edit: HTMLButtonElement | null) {
    // When a focused field is removed, the browser falls back to the body; any other active
    // element means that the user has moved on, and is left alone.
    if (wasEditing.current && document.activeElement === document.body) edit?.focus()
    // React may call this ref again on later renders. Clearing the flag keeps those from pulling
    // the focus to Edit.
    wasEditing.current = false
  }

  // Edit starts a draft whose text and from are both the current note. Typing replaces only text,
  // so from still tells what the user started with.
  if (draft === null) {
    return (
      <CardSection
        title="Notes"
        aside={
          <LinkButton ref={takeFocusBack} onClick={() => setDraft({ text: notes, from: notes })}>
            Edit
          </LinkButton>
        }
      >
        <p className="kivo-card-parts__note" data-empty={!notes || undefined}>
          {notes || 'No notes yet. Click Edit to add.'}
        </p>
      </CardSection>
    )
  }
  // A kept draft is the same object as kept and doesn't grab the focus when the pane opens; one
  // started with Edit is a new object and does. The hint compares the current note with from, so
  // it shows when the note was changed elsewhere, not when the user types.
  return (
    <CardSection title="Notes">
      <Input.TextArea
        autoFocus={draft !== kept}
        aria-label="Note"
        rows={3}
        placeholder={NOTE_PLACEHOLDER}
        value={draft.text}
        onChange={({ target }) => setDraft({ ...draft, text: target.value })}
      />
      {notes !== draft.from && !save.busy && <Hint>{CONTACTS_SPINE_COPY.noteChanged(notes)}</Hint>}
      <div className="kivo-card-parts__actions">
        <Button type="primary" loading={save.busy} onClick={() => save.run(draft)}>
          Save
        </Button>
        <Button onClick={close}>Cancel</Button>
      </div>
    </CardSection>
  )
}

export function RemoveCard({ card }: { card: ContactCard }) {
  const toast = useToast()
  const confirm = useConfirm()
  const remove = useAction(() => window.kivo.contacts.remove(card.id), {
    check: ['contacts'],
    failure: 'Failed to delete',
    // On the contacts page this also closes the detail pane: once the list has reloaded, the
    // selected id finds no card.
    onDone() {
      cardsChanged()
      toast.success('Contact removed')
    },
  })

  async function ask() {
    // A client's new number gets a card of its own, and the old one goes.
    const text = (
      <>
        <p>"{cardName(card)}" will be removed from your contacts.</p>
        <NeededBy thing={{ kind: 'contact', id: card.id, person: contactOfCard(card) }} />
      </>
    )
    // Nothing is deleted unless the dialog is confirmed. The button shows its loading state only
    // from here on, not while the question is open.
    if (await confirm({ title: 'Remove contact?', text, confirmLabel: 'Remove', danger: true })) remove.run()
  }

  return (
    <div>
      <Button danger icon={<TrashIcon size={16} />} loading={remove.busy} onClick={() => void ask()}>
        Remove contact
      </Button>
    </div>
  )
}
