/*
 * Adds, edits and deletes a fax contact in one dialog. The text fields share a single state
 * object, which is filled once from the contact or the prefill and sent whole on saving. Both
 * saving and deleting first update the local contact list and then tell the parent, so the parent
 * finds the list up to date. While either runs, the dialog is busy.
 */
import { Input } from 'antd'
import { useState, type ChangeEvent } from 'react'

import { FAX_KIND_OPTIONS } from '#renderer/fax/model/faxCopy.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { dropFaxContact, upsertFaxContact } from '#renderer/fax/model/useFaxContacts.ts'
import { faxE164, formatPhone, readDialled } from '#shared/clients/phone.ts'
import type { FaxContact } from '#shared/practice/fax.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { useToast } from '#ui/useToast.ts'

/** Without a contact, a new one is added. */
export interface EditedOffice {
  /**
   * Its presence alone switches the dialog to editing: it sets the title, sends the id and
   * revision along, and lets an admin delete.
   */
  contact?: FaxContact
  /**
   * Read only when there is no contact.
   */
  prefill?: { name: string; faxNumber: string }
}

/**
 * `practice` is only shown in the text. `admin` only decides whether the delete link appears.
 */
export interface FaxContactModalProps extends EditedOffice {
  practice: string
  admin: boolean
  onClose: () => void
  onSaved: (contact: FaxContact) => void
  onDeleted: () => void
}

export function FaxContactModal({
  contact,
  prefill,
  practice,
  admin,
  onClose,
  onSaved,
  onDeleted,
}: FaxContactModalProps) {
  const toast = useToast()
  const confirm = useConfirm()
  // An existing contact wins over a prefill. This is read for the first render's state only, so
  // another contact needs a newly mounted dialog.
  const start = contact ?? prefill
  // A prefill carries no kind, so each new contact starts as a provider.
  const [kind, setKind] = useState(contact?.kind ?? 'provider')
  const [typed, setTyped] = useState({
    name: start?.name ?? '',
    // Anything but a US number stays as it is, so that it is refused rather than read as another.
    faxNumber: formatPhone(faxE164(start?.faxNumber)) || (start?.faxNumber ?? ''),
    phone: formatPhone(contact?.phone),
    note: contact?.note ?? '',
  })
  // The number is checked by whether it converts, but what gets saved is the text as typed.
  const isValid = faxE164(typed.faxNumber) !== null
  // A number that is still too short shows no error, so the field doesn't complain while someone
  // is typing; Save stays disabled all the same. Any other number that doesn't convert shows the
  // refusal.
  const numberError = !isValid && readDialled(typed.faxNumber).kind !== 'short' && refusalText('INVALID_FAX_NUMBER')

  // An emptied phone field is sent as null. For a new contact the second argument is undefined;
  // for an existing one it names the contact and the revision being edited.
  const save = useFaxAction(
    () =>
      window.kivo.fax.saveContact(
        { ...typed, kind, phone: typed.phone || null },
        contact && { id: contact.id, rev: contact.rev },
      ),
    {
      inline: true,
      failure: 'Couldn’t save the fax contact. Try again.',
      // `created` is false for a new contact when the number was already in the list. The saved
      // contact is then the existing one, so the toast gives its name rather than the typed one,
      // and `onSaved` still runs.
      onDone({ contact: saved, created }) {
        upsertFaxContact(saved)
        if (!contact && !created) toast.info(`${saved.name} already had that number.`)
        onSaved(saved)
      },
    },
  )
  // The id is passed to `run` and comes back in `onDone`, so the contact dropped from the list is
  // the one that was asked about. This action isn't inline, and the dialog shows only the error of
  // `save`.
  const remove = useFaxAction((officeId: string) => window.kivo.fax.removeContact(officeId), {
    failure: 'Couldn’t delete it. Try again.',
    onDone(_answer, officeId) {
      dropFaxContact(officeId)
      onDeleted()
    },
  })

  // Nothing is removed unless the question is confirmed.
  async function askToDelete({ id, name }: FaxContact) {
    const text = 'Faxes with this office show the number again, for everyone at your practice.'
    if (await confirm({ title: `Delete ${name}?`, text, confirmLabel: 'Delete', cancelLabel: 'Keep it', danger: true }))
      remove.run(id)
  }

  // Ties an input to one key of `typed` and limits its length. It is spread after `control`, so
  // its props win over any of the same name.
  const bound = (name: keyof typeof typed, maxLength: number) => ({
    maxLength,
    value: typed[name],
    // The setter replaces the whole object, so the other fields have to be copied along.
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setTyped({ ...typed, [name]: target.value }),
  })

  return (
    <Dialog
      title={contact ? 'Edit fax contact' : 'Add a fax contact'}
      width={520}
      centered
      closeButton={false}
      busy={save.busy || remove.busy}
      error={save.error}
      action={{ label: 'Save', disabled: !typed.name.trim() || !isValid, onClick: save.run }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">
        An office you fax with: a provider, insurer, lab or school. Everyone at {practice} sees the same list.
      </p>
      <Fields>
        <Field label="Name">{(control) => <Input {...control} {...bound('name', 120)} autoFocus />}</Field>
        <FieldPair>
          <Field label="Fax number" error={numberError}>
            {(control) => <Input {...control} {...bound('faxNumber', 30)} inputMode="tel" />}
          </Field>
          <Field label="Phone · optional">
            {(control) => <Input {...control} {...bound('phone', 30)} inputMode="tel" placeholder="For questions" />}
          </Field>
        </FieldPair>
        <Field label="Kind">
          {() => (
            <SegmentedControl block aria-label="Kind" options={FAX_KIND_OPTIONS} value={kind} onChange={setKind} />
          )}
        </Field>
        <Field label="Note · optional">
          {(control) => <Input.TextArea {...control} {...bound('note', 1000)} rows={3} />}
        </Field>
        {contact && admin && (
          <div>
            <LinkButton tone="urgent" onClick={() => void askToDelete(contact)}>
              Delete…
            </LinkButton>
          </div>
        )}
      </Fields>
    </Dialog>
  )
}
