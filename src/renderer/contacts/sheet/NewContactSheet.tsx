/*
 * Shows the drawer in which a contact is added or edited, and works out whether what was typed can
 * be saved or belongs to another contact. The values from opening stay fixed as `opened` while
 * typing changes `form`, and on each render checkForm, replacedPhone and replacedEmail compare the
 * two to set errors, notices and buttons. When another contact has the typed number or address,
 * saving stays blocked until the user marks it as shared, merges the two or enters something else.
 * Saving, merging and opening the other contact run through useAction, while the parent's
 * callbacks do the writing and inputOf decides what goes into the record.
 */
import './newContactSheet.css'
import { Button, Input, Select } from 'antd'
import { useId, useMemo, useState, type FormEvent } from 'react'

import { CONTACTS_SPINE_COPY as COPY, MERGE_FAILURES } from '#renderer/contacts/contactsCopy.ts'
import { mayBeOnePerson } from '#renderer/contacts/list/contactRules.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import type { Writer } from '#renderer/data/clients/writtenBy.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import {
  fullName,
  CONTACT_STATUSES,
  STATUS_LABEL,
  type ClinicianOption,
  type ContactInput,
  type ContactStatus,
  type PersonRecord,
} from '#shared/clients/contacts.ts'
import { mayBeNamed } from '#shared/clients/nameSearch.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { PersonIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { StatusTag, type StatusTone } from '#ui/StatusTag.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

import {
  checkForm,
  formOf,
  furtherPhones,
  inputOf,
  replacedEmail,
  replacedPhone,
  type ContactForm,
} from './contactForm.ts'
import { OldNumber } from './OldNumber.tsx'

const STATUS_TONE: Record<ContactStatus, StatusTone> = {
  new: 'attention',
  contacted: 'neutral',
  scheduled: 'tint',
  closed: 'muted',
}
const STATUS_OPTIONS = CONTACT_STATUSES.map((value) => ({
  value,
  label: <StatusTag tone={STATUS_TONE[value]}>{STATUS_LABEL[value]}</StatusTag>,
}))

export interface NewContactSheetProps {
  /** The contact being edited. The form is filled once, so a reload never replaces what is typed. */
  contact: PersonRecord | undefined
  /** A colleague has deleted or merged the contact meanwhile. */
  gone: boolean
  /** What is known of a new contact. */
  known: Partial<Writer> | undefined
  /**
   * May include the edited contact, which the sheet leaves out by its `person_id`.
   */
  contacts: readonly PersonRecord[]
  members: readonly ClinicianOption[]
  /**
   * The sheet passes this to the drawer and doesn't call it after a save, so closing then is up to
   * the parent's callbacks.
   */
  onClose: () => void
  /** `sharesPhone`: the new contact's number is another client's too. */
  onSave: (input: ContactInput, sharesPhone?: boolean) => Promise<void>
  /** `wrong`: the number with which they booked a visit. */
  onOpenExisting: (contact: PersonRecord, wrong?: string) => Promise<void>
  /** Merges another contact into the one being edited. */
  onMerge: (other: PersonRecord) => Promise<void>
}

export function NewContactSheet(props: NewContactSheetProps) {
  const { contact, gone, known, contacts, members, onClose, onSave, onOpenExisting, onMerge } = props
  useFocusBack()
  // The submit button sits in the drawer's footer, outside the form element, and is tied to it by
  // this id.
  const formId = useId()
  // The baseline for telling what the user changed. It must not follow a reload: if a colleague
  // changes the note from "Old" to "New" meanwhile, the form still has "Old", which equals the
  // baseline, so the note isn't sent and theirs stays. Against a newer baseline, "Old" would look
  // like an edit and overwrite it.
  const [opened] = useState(() => formOf(contact, known))
  const [form, setForm] = useState(opened)
  // Builds on the current state rather than on the `form` of one render, because the merge calls
  // this after a wait, when other fields may have changed.
  const edit = (change: Partial<ContactForm>) => setForm((current) => ({ ...current, ...change }))
  const editedId = contact?.person_id
  // For a new contact `editedId` is undefined and nobody is left out.
  const others = useMemo(() => contacts.filter(({ person_id }) => person_id !== editedId), [contacts, editedId])
  // `contact` is the latest record, not the one from opening, so a number that it has received
  // meanwhile doesn't count as taken.
  const { phoneInvalid, emailInvalid, taken, sharesWith, canSave } = checkForm(form, opened, others, contact)
  const save = useAction(() => onSave(inputOf(form, opened, contact), !!sharesWith), {
    check: ['contacts'],
    inline: true,
    failure: COPY.saveFailed,
  })
  const confirm = useConfirm()
  // Merges first and saves second. The record to save is worked out from the numbers of both
  // contacts, so that replacing the first number doesn't lose those that the other one brought.
  const merge = useAction(
    async (other: PersonRecord) => {
      // The merge adds what was typed, even if only later. To save it as well would take the former address away.
      const { phone, email } = opened
      // The fields are set back whether the merge succeeds or fails, and a failure then skips the
      // save below. Only the state changes: `form` in this run still has the typed phone, which
      // the save needs.
      await onMerge(other).finally(() => edit({ phone, email }))
      // A new number comes last by the merge, and the first is called. The sheet has asked what becomes of the former one.
      const merged = contact && { ...contact, phones: [...contact.phones, ...other.phones] }
      // What was typed replaces the note that the merge has joined.
      const notes = form.notes === opened.notes ? form.notes : `${form.notes}\n\n${other.notes}`.trim()
      // With the address from opening in place of the typed one, inputOf sees no change there and
      // sends no `emails`. The phone is still the typed one, so it goes first if it is new.
      await onSave(inputOf({ ...form, email, notes }, opened, merged))
    },
    { check: ['contacts'], inline: true, failure: COPY.saveFailed, codes: MERGE_FAILURES },
  )
  const open = useAction(
    (owner: PersonRecord) => {
      // Only a new contact can yield a `corrected_phone`. Say the sheet opened with number A from
      // a booking and the user typed B, which the owner has: A is then passed on as wrong,
      // provided that the owner may bear the typed name. For an edited contact it is undefined.
      const { corrected_phone } = inputOf(form, opened, contact)
      return onOpenExisting(owner, mayBeNamed(owner, fullName(form)) ? corrected_phone : undefined)
    },
    { check: ['contacts'], inline: true, failure: COPY.saveFailed },
  )
  // One message at a time. That the contact is gone comes first, since saving is blocked then
  // whatever the actions report.
  const error = gone ? COPY.gone : (merge.error ?? open.error ?? save.error)

  // `kept` is the contact in the sheet and `other` the one that disappears, so swapping them would
  // make the question name the wrong one. Nothing is merged unless the user agrees.
  async function askToMerge(kept: PersonRecord, other: PersonRecord) {
    const agreed = await confirm({
      title: `Are ${listName(kept)} and ${listName(other)} the same person?`,
      text: `Their numbers, emails, tags and note move here, and ${listName(other)} is removed. This can’t be undone.`,
      confirmLabel: 'Merge',
      danger: true,
    })
    if (agreed) merge.run(other)
  }

  // Null while a number is half typed: "503 555" is neither whole nor empty, so the question about
  // the old number doesn't flicker with each key.
  const replaced = replacedPhone(form, opened)
  // Ticking off a further number counts too, even if the one in the field stays as it was.
  const hasNewPhone = !!contact && (!!replaced || form.lostPhones.length > 0)
  const hasNewEmail = !!contact && !!replacedEmail(form, opened)
  // Stands in two places below, after the phone and after the email. The second requires that
  // there is no new phone, so the notice shows once even if both have changed.
  const remindersStay = (
    <p className="kivo-text-quiet" role="status">
      {COPY.remindersStay}
    </p>
  )
  // Warns when saving would replace a note that changed since opening. With "Old" at opening, "B"
  // now and "C" typed, it shows "B". If the user left "Old" alone, the note isn't sent, and if
  // they typed "B" themselves nothing is lost, so it stays hidden.
  const noteChanged = contact && ![opened.notes, form.notes].includes(contact.notes) && form.notes !== opened.notes
  // The empty id stands for nobody in the select, and its change handler turns it back into null
  // for the form.
  const clinicians = [{ id: '', name: 'Anyone' }, ...members]
  // An assignee who isn't among the members gets an entry of their own, or the select would show
  // the bare id.
  if (form.assigned_to && !members.some(({ id }) => id === form.assigned_to)) {
    clinicians.push({ id: form.assigned_to, name: 'A team member' })
  }

  /** Whoever shares a phone often shares the address as well. */
  function share({ owner, what }: NonNullable<typeof taken>) {
    const isTheirs = owner.emails.some((own) => sameEmail(own, form.email))
    // What is stored is the text itself, not a mere yes. If the user then types a third person's
    // number, it no longer matches `sharedPhone`, and the sheet asks again.
    edit({ ...(what === 'number' && { sharedPhone: form.phone }), ...(isTheirs && { sharedEmail: form.email }) })
  }

  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (canSave && !gone && !merge.busy) save.run()
  }

  // Both names share these limits and differ in the key they write. Only the first name takes the
  // focus on opening.
  const nameField = (label: string, field: 'first_name' | 'last_name') => (
    <Field label={label}>
      {(control) => (
        <Input
          {...control}
          autoFocus={field === 'first_name'}
          autoComplete="off"
          maxLength={80}
          value={form[field]}
          onChange={({ target }) => edit({ [field]: target.value })}
        />
      )}
    </Field>
  )

  // `noValidate` keeps the browser's own messages away, so that the errors from checkForm are the
  // ones shown. Merge is disabled while the phone is invalid, because the save after the merge
  // would otherwise drop the former number without a whole one to replace it.
  return (
    <DrawerPanel
      open
      width={460}
      title={contact ? 'Edit details' : COPY.newContact}
      onClose={onClose}
      footerActions={
        <Button type="primary" htmlType="submit" form={formId} disabled={!canSave || save.busy || merge.busy || gone}>
          {save.busy ? 'Saving…' : contact ? 'Save changes' : 'Save contact'}
        </Button>
      }
    >
      <form id={formId} noValidate onSubmit={submit}>
        <Fields>
          {!contact && (
            <p className="kivo-text-quiet">
              Kivo adds callers you missed and visitors who write in your website’s chat. Add everyone else here.
            </p>
          )}
          <FieldPair>
            {nameField('First name', 'first_name')}
            {nameField('Last name', 'last_name')}
          </FieldPair>
          <Field label="Mobile phone" error={phoneInvalid && 'Enter a 10-digit number.'}>
            {(control) => (
              <PhoneField
                {...control}
                placeholder="(512) 555-0100"
                value={form.phone}
                onChange={(phone) => edit({ phone })}
              />
            )}
          </Field>
          {contact && replaced && (
            <OldNumber
              others={others}
              phone={replaced}
              kept={form.keepsOldPhone}
              onChange={(keepsOldPhone) => edit({ keepsOldPhone })}
            />
          )}
          {contact &&
            furtherPhones(form, opened, contact).map((phone) => (
              <OldNumber
                key={phone}
                others={others}
                phone={phone}
                isFurther
                kept={!form.lostPhones.includes(phone)}
                onChange={(kept) =>
                  edit({ lostPhones: [...form.lostPhones.filter((one) => one !== phone), ...(kept ? [] : [phone])] })
                }
              />
            ))}
          {/* The new contact itself arrives in the list just before its save resolves. */}
          {taken && !save.busy && (
            <div className="kivo-new-contact-sheet__taken" role="status">
              <PersonIcon size={18} />
              <div className="kivo-new-contact-sheet__taken-words">
                <p>
                  {listName(taken.owner)} already has this {taken.what}
                </p>
                <p className="kivo-text-quiet">{STATUS_LABEL[taken.owner.status]}</p>
              </div>
              {contact && !gone && mayBeOnePerson(form.first_name, taken.owner.first_name) && (
                <LinkButton disabled={phoneInvalid || merge.busy} onClick={() => void askToMerge(contact, taken.owner)}>
                  Merge
                </LinkButton>
              )}
              <LinkButton onClick={() => share(taken)}>
                They share this {taken.what === 'number' ? 'phone' : 'email'}
              </LinkButton>
              <LinkButton disabled={open.busy} onClick={() => open.run(taken.owner)}>
                Open {taken.owner.first_name.trim() || listName(taken.owner)}
              </LinkButton>
            </div>
          )}
          {sharesWith && !save.busy && (
            <p className="kivo-text-quiet" role="status">
              {listName(sharesWith)} has this {form.sharedPhone ? 'number' : 'email'} too.
            </p>
          )}
          {hasNewPhone && remindersStay}
          <Field label="Email" error={emailInvalid && 'Check the email address.'}>
            {(control) => (
              <Input
                {...control}
                inputMode="email"
                autoComplete="off"
                placeholder="name@example.com"
                value={form.email}
                onChange={({ target }) => edit({ email: target.value })}
              />
            )}
          </Field>
          {!hasNewPhone && hasNewEmail && remindersStay}
          <FieldPair>
            <Field label="Status">
              {({ id }) => (
                <Select id={id} options={STATUS_OPTIONS} value={form.status} onChange={(status) => edit({ status })} />
              )}
            </Field>
            <Field label="Clinician">
              {({ id }) => (
                <Select
                  id={id}
                  options={clinicians.map((member) => ({ value: member.id, label: member.name }))}
                  value={form.assigned_to ?? ''}
                  onChange={(member) => edit({ assigned_to: member || null })}
                />
              )}
            </Field>
          </FieldPair>
          <Field label={COPY.note}>
            {(control) => (
              <Input.TextArea
                {...control}
                autoSize={{ minRows: 1, maxRows: 6 }}
                placeholder="Optional"
                maxLength={4000}
                value={form.notes}
                onChange={({ target }) => edit({ notes: target.value })}
              />
            )}
          </Field>
          {noteChanged && <p className="kivo-text-quiet">{COPY.noteChanged(contact.notes)}</p>}
          <p className="kivo-text-quiet">Only a name and a phone or email are needed.</p>
          {error && (
            <p className="kivo-field__error" role="alert">
              {error}
            </p>
          )}
        </Fields>
      </form>
    </DrawerPanel>
  )
}
