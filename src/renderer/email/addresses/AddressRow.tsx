/*
 * Draws one address in the settings list, with its alerts and, while open, a panel for its name,
 * signature, readers and removal. Nothing here calls the service: a click becomes an AddressAction
 * and goes up through onAction, and the result comes back as a changed sender prop. The name,
 * signature and reader pickers hold unsaved input in their own state, while open and busy belong
 * to the parent. What a person sees depends on the viewer, through the rules imported from
 * addressRules.
 */
import { Button, Input, Select } from 'antd'
import { useId, useState } from 'react'

import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import type { EmailSender } from '#shared/email/emailSenders.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { dots } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { ADDRESSES_COPY as COPY, displayNameProblem, signatureProblem, signatureStarter } from './addressCopy.ts'
import {
  canEditSignature,
  canManageAddress,
  isAddressOwner,
  nameOf,
  readerCandidates,
  readersWith,
  type Viewer,
} from './addressRules.ts'

/**
 * The parent switches on kind. A null signature clears the saved one, sub names the reader to add
 * or remove, and reload and give change nothing by themselves: one reads the list again, the other
 * opens a dialog.
 */
export type AddressAction =
  | { kind: 'rename'; name: string }
  | { kind: 'sign'; signature: string | null }
  | { kind: 'add_reader' | 'remove_reader'; sub: string }
  | { kind: 'confirm_readers' | 'give' | 'remove' | 'reload' }

interface AddressRowProps {
  sender: EmailSender
  address: string
  /** Where replies go while nobody can read the address. */
  fallback: string | null
  viewer: Viewer
  members: readonly TeamMember[]
  /** The lines of a first signature. */
  starter: (string | null | undefined)[]
  /**
   * Held by the parent as a single open id, so opening one row closes the one that was open
   * before.
   */
  open: boolean
  /**
   * Shared by the whole section: while one change runs, the saving buttons of the other rows are
   * disabled too.
   */
  busy: boolean
  onToggle: () => void
  onAction: (action: AddressAction) => void
}

export function AddressRow(props: AddressRowProps) {
  const { sender, address, fallback, viewer, members, open, busy, onToggle, onAction } = props
  const { kind, owner_sub, local_part, display_name, reader_list } = sender
  const owns = isAddressOwner(viewer, sender)
  const owner = nameOf(owner_sub, members, viewer)
  // For a personal address of the viewer this is the bare owner name, "You"; for somebody else's
  // it reads like "Kim Ito’s address".
  const whose = kind === 'practice' ? 'Practice address' : owns ? owner : `${owner}’s address`
  // Only the owner can sign the reader list, so an admin looking at someone else's address gets no
  // prompt to confirm. The alert below also needs the readers to be known, as there would be no
  // names to confirm otherwise.
  const unconfirmed = owns && (reader_list === 'unsigned' || reader_list === 'unverified')
  // The keys on NameField and SignatureField contain the saved value. When a save or a reload
  // brings a different one, React mounts the field afresh and its draft starts from the new value.
  // Without the key, useState would keep the old text.
  return (
    <div className="kivo-addresses__address" data-address={sender.id}>
      <SettingsRow
        label={address}
        description={dots(whose, display_name)}
        control={
          <Button aria-label={`${open ? 'Done' : 'Edit'} ${address}`} aria-expanded={open} onClick={onToggle}>
            {open ? 'Done' : 'Edit'}
          </Button>
        }
      />
      {sender.no_reader && (
        <div className="kivo-addresses__alert">
          <div>
            <strong>No one can read {local_part}@</strong>
            <p>New replies go to {fallback ?? 'the practice address'}. Past emails stay locked.</p>
          </div>
          {viewer.admin && kind === 'personal' && (
            <Button
              aria-label={`Give ${address} to someone`}
              disabled={busy}
              onClick={() => onAction({ kind: 'give' })}
            >
              Give it to someone
            </Button>
          )}
        </div>
      )}
      {unconfirmed && sender.readers && (
        <div className="kivo-addresses__alert">
          <div>
            <strong>{COPY.confirmReaders}</strong>
            <p>{COPY.confirmReadersSub}</p>
          </div>
          <Button disabled={busy} onClick={() => onAction({ kind: 'confirm_readers' })}>
            Confirm readers
          </Button>
        </div>
      )}
      {open && (
        <div className="kivo-addresses__panel">
          {viewer.admin ? (
            <NameField key={`name ${display_name}`} {...props} />
          ) : (
            display_name && <p>Name clients see: {display_name}</p>
          )}
          {canEditSignature(viewer, sender) && <SignatureField key={`signature ${sender.my_signature}`} {...props} />}
          <Readers {...props} />
          {canManageAddress(viewer, sender) && (
            <Button danger disabled={busy} onClick={() => onAction({ kind: 'remove' })}>
              Remove address
            </Button>
          )}
        </div>
      )}
    </div>
  )
}

/**
 * Edits a draft of the name clients see. The draft is sent trimmed, and Save stays disabled while
 * it equals the saved name, has a problem, or another change is running.
 */
function NameField({ sender, busy, onAction }: AddressRowProps) {
  const before = sender.display_name ?? ''
  const [name, setName] = useState(before)
  // An unchanged name isn't checked, so an address that has no name yet opens with an empty field
  // and no error. Clearing "Willow" does show one, because the draft then differs from what is
  // saved.
  const problem = name === before ? null : displayNameProblem(name)
  return (
    <div className="kivo-addresses__field">
      <Field label="Name clients see" error={problem}>
        {(input) => (
          <Input
            {...input}
            value={name}
            maxLength={200}
            placeholder={`${SAMPLE_CLIENT.clinician}, Willow Counseling`}
            onChange={(event) => setName(event.target.value)}
          />
        )}
      </Field>
      <Button
        disabled={busy || problem !== null || name === before}
        onClick={() => onAction({ kind: 'rename', name: name.trim() })}
      >
        Save name
      </Button>
    </div>
  )
}

/**
 * Edits the viewer's own signature, with a preview that follows each keystroke. The starter link
 * shows only while the text is empty, so it can't overwrite something already typed. Text of
 * nothing but spaces is sent as null, and other text goes out exactly as typed, line breaks and
 * outer spaces included.
 */
function SignatureField({ sender, starter, busy, onAction }: AddressRowProps) {
  const before = sender.my_signature ?? ''
  const [text, setText] = useState(before)
  // Empty text passes the check, because having no signature is allowed; that is how a saved one
  // gets cleared.
  const problem = signatureProblem(text)
  return (
    <div className="kivo-addresses__field">
      <Field label="Your signature" error={problem}>
        {(input) => (
          <Input.TextArea {...input} rows={4} value={text} onChange={(event) => setText(event.target.value)} />
        )}
      </Field>
      {!text && (
        <LinkButton onClick={() => setText(signatureStarter(...starter))}>Fill in your name and practice</LinkButton>
      )}
      <figure className="kivo-addresses__preview">
        <figcaption>Preview</figcaption>
        <p>Hi {SAMPLE_CLIENT.firstName},</p>
        <p>See you Tuesday.</p>
        {text && <p className="kivo-addresses__signature">{text}</p>}
      </figure>
      <Button
        disabled={busy || problem !== null || text === before}
        onClick={() => onAction({ kind: 'sign', signature: text.trim() ? text : null })}
      >
        Save signature
      </Button>
    </div>
  )
}

/**
 * Lists who may read replies. A practice address gets one fixed sentence, a personal one its
 * readers, or an error with a retry when they are unknown. Adding is offered to the owner alone,
 * while removing follows canManageAddress, so the two can be open to different people.
 */
function Readers({ sender, viewer, members, busy, onAction }: AddressRowProps) {
  const headId = useId()
  const [picked, setPicked] = useState<string | null>(null)
  const { kind, owner_sub, readers } = sender
  const owns = isAddressOwner(viewer, sender)
  const name = (sub: string | null) => nameOf(sub, members, viewer)
  const candidates = readerCandidates(sender, members)
  // The owner has a line of their own without a Remove link, so they are left out here: readers
  // dana and sam on Dana's address leave only sam.
  const others = readersWith(sender).filter((sub) => sub !== owner_sub)
  return (
    <section className="kivo-addresses__readers" aria-labelledby={headId}>
      <h3 id={headId}>Who may read its replies</h3>
      {kind === 'practice' && <p>{COPY.everyone}</p>}
      {kind === 'personal' && !readers && (
        <>
          <p>{name(owner_sub)} and the people they add.</p>
          <ErrorLine>
            {COPY.readersUnknown} <LinkButton onClick={() => onAction({ kind: 'reload' })}>Try again</LinkButton>
          </ErrorLine>
        </>
      )}
      {kind === 'personal' && readers && (
        <ul>
          {owner_sub && <li>{name(owner_sub)} (address owner)</li>}
          {others.map((sub) => (
            <li key={sub}>
              {name(sub)}
              {canManageAddress(viewer, sender) && (
                <LinkButton
                  label={`Remove ${name(sub)}`}
                  disabled={busy}
                  onClick={() => onAction({ kind: 'remove_reader', sub })}
                >
                  Remove
                </LinkButton>
              )}
            </li>
          ))}
        </ul>
      )}
      {owns && readers && (
        <div className="kivo-addresses__add-reader">
          <Select
            aria-label="Add a reader"
            placeholder="Add a reader"
            options={candidates}
            value={picked}
            disabled={busy || candidates.length === 0}
            onChange={setPicked}
          />
          <Button
            disabled={busy || !picked}
            onClick={() => {
              // Only a request: the parent still asks for confirmation and may read the list again
              // first. The choice is cleared at once either way, so after declining the person has
              // to pick again.
              if (picked) onAction({ kind: 'add_reader', sub: picked })
              setPicked(null)
            }}
          >
            Add
          </Button>
        </div>
      )}
      {kind === 'personal' && !owns && viewer.admin && <p className="kivo-addresses__note">{COPY.onlyOwnerAdds}</p>}
    </section>
  )
}
