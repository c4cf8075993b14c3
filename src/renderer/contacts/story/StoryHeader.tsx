/*
 * Heads a contact's page with their name, status and key facts, and with the buttons to call,
 * text, send forms, fax, edit and delete. What can be reached, and why not, comes from `useReach`;
 * the parent supplies the fax state and the functions that save changes. Status changes are saved
 * at once, while deleting goes through a confirmation that holds on to the revision the contact
 * had when it was asked for. The only local state is that revision, and it also decides whether
 * the dialog is open.
 */
import { useState } from 'react'

import './storyHeader.css'
import { ChoiceMenu } from '#renderer/contacts/ChoiceMenu.tsx'
import type { ContactChanges } from '#renderer/contacts/contactChanges.ts'
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import { useReach, whichPhoneNote } from '#renderer/data/clients/useReach.ts'
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { faxClientOf, openSendFax } from '#renderer/fax/send/openSendFax.ts'
import { navigateTo, openDialer, textsPath } from '#renderer/frame/shell/navigation.ts'
import {
  CONTACT_STATUSES,
  fullName,
  STATUS_LABEL,
  type ContactStatus,
  type PersonRecord,
} from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { FaxIcon, MessageIcon, PencilIcon, PersonPlusIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { SendFormsButton } from './SendFormsButton.tsx'
import { eyebrowText } from './storyWords.ts'
import type { StoryFaxes } from './useStoryFaxes.ts'

const STATUS_CHOICES = CONTACT_STATUSES.map((value) => ({ value, label: STATUS_LABEL[value] }))
/**
 * Shown as the list of consequences in the delete dialog, so it has to stay in step with what
 * `changes.remove` really does.
 */
const DELETE_CONSEQUENCES = [
  'They’re removed from Contacts on every computer and phone in your practice.',
  'Calls, texts and voicemails with them stay where they are.',
]

export interface StoryHeaderProps {
  contact: PersonRecord
  clinician: string | null
  noVisits: boolean
  nextVisitAt?: number | undefined
  fax: StoryFaxes
  /** The crisis block's call-back is then the main button. */
  crisisOpen: boolean
  now: number
  changes: ContactChanges
  onEdit: () => void
}

export function StoryHeader(props: StoryHeaderProps) {
  const { contact, clinician, noVisits, nextVisitAt, fax, crisisOpen, now, changes, onEdit } = props
  const { person_id: id, status, phones, emails } = contact
  // Someone without a name is treated differently throughout: the heading is set as phone digits,
  // the number isn't repeated below it, and "Add a name" and a visible "Edit details" button
  // appear.
  const named = fullName(contact) !== ''
  const name = listName(contact)
  // Looks up the first phone, but Call and Text use `reach.phone` that comes back, and take their
  // disabled state and tooltip from the same result. The line under the name still prints
  // `phones[0]`.
  const reach = useReach(phones[0] ?? null)
  const phoneNote = whichPhoneNote(reach.phone, contact)
  /** The revision that the person decided to delete. */
  const [deletingRev, setDeletingRev] = useState<number | null>(null)
  // A failure is shown by this header, in the error line below the buttons, where it comes before
  // a delete error.
  const setStatus = useAction((next: ContactStatus) => changes.update(id, { status: next }), {
    check: ['contacts'],
    inline: true,
    failure: COPY.saveFailed,
  })
  // Sends the revision along with the id, so that a contact who was edited in the meantime is
  // refused with CONTACT_CHANGED and not deleted on the strength of old details.
  const remove = useAction((rev: number) => changes.remove(id, rev), {
    check: ['contacts'],
    inline: true,
    failure: COPY.deleteFailed,
    codes: { CONTACT_CHANGED: COPY.deleteChanged },
  })
  // This one failure closes the dialog and moves its message to the header, because confirming
  // again would send the same outdated revision. Other failures stay inside the dialog, where
  // another attempt can still succeed.
  const hasChanged = remove.failure?.code === 'CONTACT_CHANGED'

  // Opens the dialog with a revision and closes it with null. Opening takes `contact.rev` at that
  // moment; if the contact changes while the dialog is open, the older value is kept on purpose,
  // as that is what the person saw. The earlier failure has to be cleared too: after
  // CONTACT_CHANGED, `hasChanged` would otherwise keep the dialog shut when Delete is chosen
  // again.
  function askToDelete(rev: number | null) {
    setDeletingRev(rev)
    remove.clear()
  }

  // Call loses its filled look while a crisis is open, so only one button stands out on the page.
  // For a new contact without a name it reads "Call back". The dialog compares the revision with
  // null and not by truthiness, so a revision of 0 would still open it and be deleted.
  return (
    <header className="kivo-story-header">
      <SectionMarker variant="eyebrow">{eyebrowText(contact, now)}</SectionMarker>
      <h2 className="kivo-story-header__name">{named ? name : <PhoneDigits>{name}</PhoneDigits>}</h2>
      <div className="kivo-story-header__meta">
        <ChoiceMenu
          label={`Status: ${STATUS_LABEL[status]}. Change`}
          value={status}
          choices={STATUS_CHOICES}
          busy={setStatus.busy}
          onChoose={setStatus.run}
        >
          {status === 'new' && <StatusDot tone="attention" />}
          {STATUS_LABEL[status]}
        </ChoiceMenu>
        {named && phones[0] && (
          <span>
            <PhoneDigits>{formatPhone(phones[0])}</PhoneDigits>
          </span>
        )}
        {emails[0] && <span>{emails[0]}</span>}
        {clinician && <span>Client of {clinician}</span>}
        {fax.office && (
          <span>
            Referred by{' '}
            <LinkButton onClick={() => navigateTo(`/faxes/contacts/${encodeURIComponent(fax.office?.id ?? '')}`)}>
              {fax.office.name}
            </LinkButton>
          </span>
        )}
        {noVisits && <span>No visits yet</span>}
      </div>
      {!named && (
        <LinkButton icon={<PencilIcon size={14} />} onClick={onEdit}>
          Add a name
        </LinkButton>
      )}

      <div className="kivo-story-header__actions">
        <ActionButton
          look={crisisOpen ? 'tinted' : 'filled'}
          disabled={!reach.call.enabled}
          title={reach.call.reason ?? undefined}
          onClick={() => openDialer(reach.phone ?? '')}
        >
          <PhoneIcon size={16} />
          {!named && status === 'new' ? 'Call back' : 'Call'}
        </ActionButton>
        <ActionButton
          disabled={!reach.text.enabled}
          title={reach.text.reason ?? undefined}
          onClick={() => navigateTo(textsPath(reach.phone ?? '', null))}
        >
          <MessageIcon size={16} />
          Text
        </ActionButton>
        <SendFormsButton contact={contact} label="Send forms" nextVisitAt={nextVisitAt} />
        {fax.on && (
          <ActionButton
            disabled={!fax.canSend}
            title={fax.needsNumber ? FAX_COPY.sendOff : undefined}
            onClick={() => openSendFax({ client: faxClientOf(contact) })}
          >
            <FaxIcon size={16} />
            Send fax
          </ActionButton>
        )}
        {!named && (
          <ActionButton onClick={onEdit}>
            <PersonPlusIcon size={16} />
            Edit details
          </ActionButton>
        )}
        <RowMenu
          label="More actions"
          items={[
            { label: 'Edit details', onSelect: onEdit },
            'divider',
            { label: 'Delete contact', danger: true, onSelect: () => askToDelete(contact.rev) },
          ]}
        />
      </div>
      {reach.hint && <p className="kivo-text-quiet">{reach.hint}</p>}
      {phoneNote && <p className="kivo-text-quiet">{phoneNote}</p>}
      <ErrorLine>{setStatus.error ?? (hasChanged && remove.error)}</ErrorLine>

      <ConfirmDanger
        open={deletingRev !== null && !hasChanged}
        title={`Delete ${name}?`}
        consequences={DELETE_CONSEQUENCES}
        confirmText="DELETE"
        confirmLabel="Delete contact"
        extra={
          <>
            <NeededBy thing={{ kind: 'contact', id, person: contact }} onOpen={() => askToDelete(null)} />
            {remove.error && (
              <p className="kivo-dialog__error" role="alert">
                {remove.error}
              </p>
            )}
          </>
        }
        onConfirm={async () => void (deletingRev !== null && (await remove.attempt(deletingRev)))}
        onCancel={() => askToDelete(null)}
      />
    </header>
  )
}
