/*
 * Collects a client's name, phone, status and referrer as typed from a fax, then creates the
 * contact and, if ticked, attaches the fax to it. Pressing the action runs createClient through
 * the fax action hook: the referrer is saved first because its id goes into the client's input,
 * then the contact is created, then the people list is reloaded. The outcome is reported in
 * onDone, which also updates the fax and closes the dialog. Creating and attaching can succeed
 * separately, so the answer carries the client and the attached fax as two facts.
 */
import { Checkbox, Input, Select } from 'antd'
import { useState } from 'react'

import { beforeSending } from '#renderer/data/reading/failure.ts'
import { Line, Quiet } from '#renderer/fax/FaxPane.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { pagesText } from '#renderer/fax/model/faxWords.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { upsertFaxContact } from '#renderer/fax/model/useFaxContacts.ts'
import { upsertFax } from '#renderer/fax/model/useFaxes.ts'
import { CONTACT_STATUSES, normalizePhone, STATUS_LABEL, type ContactStatus } from '#shared/clients/contacts.ts'
import type { ClientOfFax, FaxAnswer, FaxContact, FaxRecord } from '#shared/practice/fax.ts'
import { dots } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { FaxIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

const STATUS_OPTIONS = CONTACT_STATUSES.map((value) => ({ value, label: STATUS_LABEL[value] }))

export interface CreateContactModalProps {
  fax: FaxRecord
  office: FaxContact | undefined
  contactsOn: boolean
  onClose: () => void
  /**
   * Awaited before success is reported, so the promise should settle once the new client can be
   * found.
   */
  onCreated: () => Promise<unknown>
}

export function CreateContactModal({ fax, office, contactsOn, onClose, onCreated }: CreateContactModalProps) {
  const toast = useToast()
  const confirm = useConfirm()
  const [typed, setTyped] = useState({ first: '', last: '', phone: '', referrer: '' })
  const [status, setStatus] = useState<ContactStatus>('new')
  const [attach, setAttach] = useState(true)
  // The typed text stays untouched in state so that spaces can be entered; these trimmed copies
  // are what gets checked and sent. A blank phone becomes null, which means no phone and skips the
  // number check.
  const [firstName, lastName, phone] = [typed.first.trim(), typed.last.trim(), typed.phone.trim() || null]
  // The referrer is asked for when no office is known for this fax, contacts are on, and there is
  // a number to save the office under.
  const asksReferrer = !office && contactsOn && fax.number !== null
  // One name is enough, first or last. The result is the text to show, or a falsy value when
  // nothing stands in the way, and the same value disables the action button.
  const blocker =
    !firstName && !lastName
      ? 'Type the client’s name from the fax.'
      : phone && !normalizePhone(phone) && 'Type the whole phone number, or leave it empty.'
  const pages = pagesText(fax.pages)

  // Gives the id of the office that referred the client: the known office's, a newly saved one's,
  // or null. A rejected call is turned into null and handled like a refused one, with a warning
  // and no referrer, so a failure to save the office doesn't stop the client from being created.
  async function saveReferrer(): Promise<string | null> {
    const name = typed.referrer.trim()
    if (!asksReferrer || !name || !fax.number) return office?.id ?? null
    const saving = window.kivo.fax.saveContact({ name, faxNumber: fax.number, kind: 'provider' })
    // After a practice switch the client must not be created in the next practice.
    const saved = await beforeSending(saving.catch(() => null))
    if (saved?.ok) upsertFaxContact(saved.contact)
    else toast.warning('The office couldn’t be saved as a fax contact. The client is still created.')
    return saved?.ok ? saved.contact.id : null
  }

  async function createClient(): Promise<FaxAnswer<ClientOfFax>> {
    // The referrer is saved while this input is built, and the second attempt below reuses the
    // input, so confirming a shared phone doesn't save the office twice.
    const input = { firstName, lastName, phone, status, referredByFaxContactId: await saveReferrer(), attach }
    const { createContact } = window.kivo.fax
    let made = await createContact(fax.id, input)
    // A child is often referred with a parent's phone.
    if (!made.ok && made.code === 'CONTACT_EXISTS') {
      const sharesPhone = await confirm({ title: made.message, confirmLabel: 'They share this phone' })
      if (sharesPhone) made = await createContact(fax.id, { ...input, sharesPhone })
    }
    // The client exists even when attaching failed.
    const { personId, name } = made.ok ? made : (made.extra ?? {})
    // Without an id and a name there is no client to report, so the failure itself goes back to
    // the hook.
    if (!personId || !name) return made
    // Read first, or the fax would name a client who looks deleted.
    await onCreated()
    // Counts as a success even if attaching failed; a null fax tells onDone which it was.
    return { ok: true, personId, name, fax: made.ok ? made.fax : null }
  }

  const create = useFaxAction(createClient, {
    inline: true,
    failure: 'Couldn’t create the contact. Try again.',
    // With attaching ticked and a null fax, the client was added but the fax wasn't attached,
    // which gets an error toast. With attaching unticked, the same null is expected and gets a
    // plain success.
    onDone({ fax: attached, name }) {
      if (attached) upsertFax(attached)
      if (attach && !attached) toast.error(`${name} was added, but the fax couldn’t be attached. Attach it again.`)
      else toast.success(attached ? `Attached to ${name}` : `${name} was added to Contacts`)
      onClose()
    },
  })

  // Call this as a function, not as a component. It is made anew on each render, so as a component
  // type it would remount the input and lose the focus at every keystroke.
  const field = (name: keyof typeof typed, label: string, maxLength: number, placeholder?: string) => (
    <Field label={label}>
      {(control) => (
        <Input
          {...control}
          autoFocus={name === 'first'}
          maxLength={maxLength}
          placeholder={placeholder}
          value={typed[name]}
          onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
        />
      )}
    </Field>
  )

  return (
    <Dialog
      title="Create a contact"
      width={560}
      closeButton={false}
      busy={create.busy}
      error={create.error}
      action={{ label: FAX_COPY.createContact, disabled: !!blocker, onClick: create.run }}
      onClose={onClose}
    >
      <Fields>
        <div>
          <Quiet>{dots(`From the ${fax.label === 'referral' ? 'referral ' : ''}fax`, office?.name)}</Quiet>
          <p>
            Type the client’s details from the fax. Kivo doesn’t read faxes for you; health details stay with your
            practice.
          </p>
        </div>
        <FieldPair>
          {field('first', 'First name', 80)}
          {field('last', 'Last name', 80)}
        </FieldPair>
        <FieldPair>
          {field('phone', 'Phone (optional)', 30)}
          <Field label="Status">
            {({ id }) => <Select id={id} options={STATUS_OPTIONS} value={status} onChange={setStatus} />}
          </Field>
        </FieldPair>
        {office && (
          <Field label="Referred by">
            {({ id }) => (
              <Input
                id={id}
                readOnly
                prefix={<FaxIcon size={16} />}
                suffix={<Quiet>fax contact</Quiet>}
                value={office.name}
              />
            )}
          </Field>
        )}
        {asksReferrer && (
          <div>
            {field('referrer', 'Referred by (optional)', 120, FAX_COPY.whoSentPlaceholder)}
            <Quiet>Saved as a fax contact with this fax’s number, so the next fax from them shows their name.</Quiet>
          </div>
        )}
        <Checkbox checked={attach} onChange={({ target }) => setAttach(target.checked)}>
          Attach this fax{pages && ` (${pages})`} to {firstName ? `${firstName}’s` : 'their'} story
        </Checkbox>
        {blocker && (
          <Line>
            <Quiet>{blocker}</Quiet>
          </Line>
        )}
      </Fields>
    </Dialog>
  )
}
