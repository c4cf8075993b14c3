/*
 * Picks one person to put on call, either a member of the practice or someone typed in by name and
 * number. The choice decides which of the two is handed to onAdd, and nothing is saved here. A
 * typed contact is checked together with those already listed, by the same rules as the whole
 * crisis draft.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { CONTACT_NAME_MAX, validateCrisisDraft, type OnCallContact } from '#shared/calls/crisis.ts'
import { toUsE164 } from '#shared/clients/phone.ts'
import type { AiTransferOptions } from '#shared/practice/receptionist.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { MyMobile } from './MyMobile.tsx'

/**
 * Shares one set of radio values with the user ids of the members, so it must not equal one of
 * them.
 */
const SOMEONE_ELSE = 'someone else'

export interface OnCallModalProps {
  listed: readonly OnCallContact[]
  people: AiTransferOptions['people']
  lineNumber: string | null
  onCancel: () => void
  onAdd: (contact: OnCallContact) => void
}

/** Mounted while it is open. */
export function OnCallModal({ listed, people, lineNumber, onCancel, onAdd }: OnCallModalProps) {
  const [choice, setChoice] = useState<string | null>(null)
  const [name, setName] = useState('')
  const [number, setNumber] = useState('')

  // Undefined for "someone else" and before a choice is made.
  const member = people.find(({ user_id }) => user_id === choice)
  // A number that can't be converted stays as typed, so the check below sees it and can report it.
  const typed = { name: name.trim(), number: toUsE164(number) ?? number }
  const oncall = [...listed, typed]
  // The typed contact is last in the list, so its errors are the last entry. Just that entry is
  // read, and the null ring time plays no part.
  const { errors } = validateCrisisDraft({ mode: 'oncall_then_988', oncall, ring_secs: null }, lineNumber)
  // False if nothing is wrong. An empty number counts as an error and blocks adding, but the field
  // doesn't show it until something is typed.
  const numberError = errors.contacts.at(-1)?.number ?? (!toUsE164(number) && 'Use a US number, like (555) 123-4567')
  const canAdd = member ? true : choice === SOMEONE_ELSE && !!typed.name && !numberError

  return (
    <Dialog
      title="Add someone on call"
      onClose={onCancel}
      action={{
        label: 'Add',
        disabled: !canAdd,
        // A member goes in with an empty number, because the user_id says whom to ring.
        onClick: () => onAdd(member ? { name: member.name, number: '', user_id: member.user_id } : typed),
      }}
    >
      <Fields>
        <RadioCardGroup
          aria-label="Who"
          options={[
            ...people
              .filter(({ user_id }) => !listed.some((contact) => contact.user_id === user_id))
              .map((person) => ({
                value: person.user_id,
                label: person.name,
                description: person.has_mobile ? 'Mobile added' : 'No mobile added yet',
                meta: <Avatar name={person.name} size={28} tone="soft" />,
                disabled: !person.has_mobile,
              })),
            {
              value: SOMEONE_ELSE,
              label: 'Someone else',
              description: 'An answering service or a clinician outside Kivo',
              details: choice === SOMEONE_ELSE && (
                <Fields>
                  <Field label="Name">
                    {(control) => (
                      <Input
                        {...control}
                        autoFocus
                        maxLength={CONTACT_NAME_MAX}
                        placeholder="Name"
                        value={name}
                        onChange={({ target }) => setName(target.value)}
                      />
                    )}
                  </Field>
                  <Field label="Phone number" error={!!number && numberError}>
                    {(control) => (
                      <PhoneField {...control} placeholder="(512) 555-0100" value={number} onChange={setNumber} />
                    )}
                  </Field>
                </Fields>
              ),
            },
          ]}
          value={choice}
          onChange={setChoice}
        />
        <MyMobile />
      </Fields>
    </Dialog>
  )
}
