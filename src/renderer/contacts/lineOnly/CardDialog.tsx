/*
 * Adds a contact or edits one, depending on whether a card is passed in. The fields are copied
 * into a form when the dialog opens, and that first copy is kept as the base of comparison. On
 * saving, changesOf reduces the form to what differs from the base, and the result goes to create
 * or update. Only a new contact has a phone field, whose number is checked against the other cards
 * before Save is enabled. After a successful save the lists are told to reload, then the caller
 * hears the card's id, then the dialog closes.
 */
import { Input, Select } from 'antd'
import { useState } from 'react'

import { CONTACTS_SPINE_COPY } from '#renderer/contacts/contactsCopy.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import { formatPhone, readDialled } from '#shared/clients/phone.ts'
import type { CardInput } from '#shared/ipcChannels/contacts.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { useToast } from '#ui/useToast.ts'

import { cardsChanged, NOTE_PLACEHOLDER } from './CardParts.tsx'
import { BUILT_IN_LABELS } from './cardRules.ts'

const { noteChanged } = CONTACTS_SPINE_COPY

type CardForm = Required<CardInput>

/**
 * Null and absent fields become empty strings, so the inputs stay controlled and each value can be
 * trimmed.
 */
const formOf = (card: ContactCard | undefined): CardForm => ({
  displayName: card?.display_name ?? '',
  email: card?.email ?? '',
  company: card?.company ?? '',
  label: card?.label ?? '',
  notes: card?.notes ?? '',
})

/** Only what differs from the opened form, so that a save never blanks or puts back another computer's fields. */
function changesOf(form: CardForm, opened: CardForm): CardInput {
  const trimmed = Object.entries(form).map(([field, value]) => [field, value.trim()] as const)
  // Both sides are compared without outer spaces. If "Bo" was opened with no company, a form of
  // "Bo " and "Acme" yields only the company. A field that was emptied differs too, and is sent as
  // an empty string to clear it.
  return Object.fromEntries(trimmed.filter(([field, value]) => value !== opened[field as keyof CardForm].trim()))
}

export interface CardDialogProps {
  /** The card to edit; without one the dialog adds a card. */
  card?: ContactCard
  /** Those that a new one must not replace: a number has one card. */
  others?: readonly ContactCard[]
  /**
   * Called with the id of the new or edited card, before onClose.
   */
  onSaved?: (cardId: string) => void
  onClose: () => void
}

export function CardDialog({ card, others = [], onSaved, onClose }: CardDialogProps) {
  const toast = useToast()
  // Fixed for the life of the dialog, even when a reload passes in a newer card. Comparing with
  // the newer card instead would make untouched fields look edited and send their old values.
  const [opened] = useState(() => formOf(card))
  const [form, setForm] = useState(opened)
  const [phone, setPhone] = useState('')
  const dialled = readDialled(phone)
  // Empty until a whole US number has been typed; the owner check, the error text and the Save
  // button all rely on that.
  const phoneNorm = dialled.kind === 'us' ? dialled.number : ''
  // An empty phoneNorm matches nobody, so there is no owner while a number is half typed or while
  // a card is being edited.
  const owner = others.find(({ phone_norm, display_name }) => phoneNorm && phone_norm === phoneNorm && display_name)
  // An untouched, empty field shows no error; a partial number does, and a taken one names its
  // owner.
  const phoneProblem = owner
    ? `This number is saved as ${owner.display_name}. Change that contact instead.`
    : phone !== '' && !phoneNorm && 'Enter a 10-digit number.'

  const save = useAction(
    async () => {
      const changes = changesOf(form, opened)
      // For a new card the base is blank, so just the filled fields go along with the number.
      if (!card) return (await window.kivo.contacts.create({ ...changes, phoneNorm })).id
      await window.kivo.contacts.update(card.id, changes)
      return card.id
    },
    {
      check: ['contacts'],
      failure: card ? 'Failed to update' : 'Failed to save',
      onDone(cardId) {
        cardsChanged()
        toast.success(card ? 'Contact updated' : 'Contact saved')
        onSaved?.(cardId)
        onClose()
      },
    },
  )

  // Ties a text field to its entry in the form; the other entries are carried over by the spread.
  const bind = (field: keyof CardForm) => ({
    value: form[field],
    onChange: ({ target }: { target: { value: string } }) => setForm({ ...form, [field]: target.value }),
  })

  // Save needs a name that isn't blank and either a card or a readable number. The notes hint
  // appears when the card's note has changed since the dialog opened. It is held back during a
  // save, whose own change could otherwise set it off.
  return (
    <Dialog
      title={card ? 'Edit Contact' : 'New Contact'}
      width={440}
      busy={save.busy}
      action={{
        label: card ? 'Save Changes' : 'Save Contact',
        disabled: !form.displayName.trim() || !(card ?? phoneNorm) || !!owner,
        onClick: save.run,
      }}
      onClose={onClose}
    >
      <Fields>
        <p>{card ? formatPhone(card.phone_norm) : 'Add a contact to see their name across calls and messages.'}</p>
        <Field label="Name" required>
          {(control) => <Input {...control} {...bind('displayName')} autoFocus placeholder="Alex Rivera" />}
        </Field>
        {!card && (
          <Field label="Phone" required error={phoneProblem}>
            {(control) => <PhoneField {...control} placeholder="(555) 123-4567" value={phone} onChange={setPhone} />}
          </Field>
        )}
        <Field label="Email">
          {(control) => <Input {...control} {...bind('email')} inputMode="email" placeholder="alex@example.com" />}
        </Field>
        <FieldPair>
          <Field label="Company">
            {(control) => <Input {...control} {...bind('company')} placeholder="Wellness Center" />}
          </Field>
          <Field label="Type">
            {({ id }) => <LabelSelect id={id} value={form.label} onChange={(label) => setForm({ ...form, label })} />}
          </Field>
        </FieldPair>
        <Field label="Notes" hint={card && card.notes !== opened.notes && !save.busy && noteChanged(card.notes)}>
          {(control) => (
            <Input.TextArea {...control} {...bind('notes')} rows={card ? 3 : 2} placeholder={NOTE_PLACEHOLDER} />
          )}
        </Field>
      </Fields>
    </Dialog>
  )
}

/** A built-in label, or any typed one, which is stored in lower case. */
function LabelSelect({ id, value, onChange }: { id: string; value: string; onChange: (value: string) => void }) {
  const [typed, setTyped] = useState('')
  // Typing " VIP " offers the value "vip".
  const custom = typed.trim().toLowerCase()
  // A fresh array on each render, so the push below leaves BUILT_IN_LABELS untouched.
  const options = [{ value: '', label: 'No label' }, ...BUILT_IN_LABELS.map(({ value, label }) => ({ value, label }))]
  // The option keeps the text as typed for its label, because the search filters by label and
  // would hide it otherwise. A built-in value isn't offered twice.
  if (custom && !options.some((option) => option.value === custom)) options.push({ value: custom, label: typed })
  return (
    <Select
      id={id}
      placeholder="Select or type..."
      showSearch={{ optionFilterProp: 'label', searchValue: typed, onSearch: setTyped }}
      options={options}
      value={value}
      onChange={(chosen) => {
        onChange(chosen)
        // The search text is controlled, so it has to be emptied here once a label is chosen.
        setTyped('')
      }}
    />
  )
}
