/*
 * Asks whom the AI should transfer calls to and when, and hands the answer to `onSave`. For a new
 * target the user searches and picks a line or a person, and the question of when appears once one
 * is picked. For an existing target the picker is left out and just the wording can change. One
 * string key stands for the choice throughout, prefixed by its kind, so that both card groups can
 * share one state.
 */
import './addTransfer.css'
import { Input } from 'antd'
import { useState } from 'react'

import type { AiTransferOptions, TransferTarget } from '#shared/practice/receptionist.ts'
import { staffLabel } from '#shared/team/roles.ts'
import { andList, dots, firstName, searchFor } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields, Labelled } from '#ui/Field.tsx'
import { RadioCardGroup, type RadioCardOption } from '#ui/RadioCardGroup.tsx'
import { SearchField } from '#ui/SearchField.tsx'

import { keyOfTarget, targetOfKey } from './transfer.ts'

const WHEN_MAX = 200

export interface AddTransferModalProps {
  editing: TransferTarget | 'new'
  options: AiTransferOptions
  targets: readonly TransferTarget[]
  onCancel: () => void
  onSave: (target: TransferTarget) => void
}

/**
 * The prefixes keep a line and a person with the same id apart. The fallback "them" keeps the
 * question readable when no name can be found for the key.
 */
function nameOfKey(key: string, { people, lines }: AiTransferOptions): string {
  const line = lines.find(({ line_id }) => key === `line:${line_id}`)
  if (line) return `${line.name} team`
  return firstName(people.find(({ user_id }) => key === `person:${user_id}`)?.name) ?? 'them'
}

/** Mounted while it is open. */
export function AddTransferModal({ editing, options, targets, onCancel, onSave }: AddTransferModalProps) {
  const existing = editing === 'new' ? null : editing
  const [search, setSearch] = useState('')
  const [key, setKey] = useState(existing && keyOfTarget(existing))
  const [when, setWhen] = useState(existing?.when ?? '')
  // Looked up in the full options and not in the filtered cards, so a choice keeps its name, and
  // can still be saved, when a later search hides its card.
  const name = key === null ? null : nameOfKey(key, options)

  // `keyOfTarget` must build keys of the same form as the `line:` and `person:` values below.
  // Otherwise somebody already on the list could be added twice.
  const taken = new Set(targets.map(keyOfTarget))
  const matches = searchFor(search)
  const lines = options.lines
    .filter((line) => matches([line.name]))
    .map((line): RadioCardOption<string> => {
      const value = `line:${line.line_id}`
      // A line without members can still be chosen; its card just says that nobody is on it.
      const description = andList(line.members) || 'Nobody on it yet'
      return { value, label: `${line.name} team`, description, disabled: taken.has(value) }
    })
  // Somebody without a mobile number is listed but can't be chosen, and the description gives the
  // reason.
  const people = options.people
    .filter((person) => matches([person.name]))
    .map((person): RadioCardOption<string> => {
      const value = `person:${person.user_id}`
      return {
        value,
        label: person.name,
        description: dots(
          staffLabel(person.role) || 'Team',
          person.has_mobile ? 'mobile added' : 'no mobile added yet',
        ),
        meta: <Avatar name={person.name} size={28} tone="soft" />,
        disabled: !person.has_mobile || taken.has(value),
      }
    })

  // An existing target keeps its other fields and gets the new wording, while a new one is built
  // from the key. The text is trimmed, so "  Billing " is saved as "Billing", and the button stays
  // disabled while there are just spaces.
  function save() {
    if (key === null) return
    onSave(existing ? { ...existing, when: when.trim() } : targetOfKey(key, when.trim()))
  }

  return (
    <Dialog
      title={existing ? 'When should the AI transfer?' : 'Add someone to transfer to'}
      onClose={onCancel}
      action={{
        label: existing ? 'Save' : name ? `Add ${name}` : 'Add',
        disabled: key === null || !when.trim(),
        onClick: save,
      }}
    >
      <Fields>
        {!existing && (
          <>
            <SearchField autoFocus label="Search your team or lines" value={search} onChange={setSearch} />
            <div className="kivo-add-transfer">
              {lines.length > 0 && (
                <Labelled label="Lines">
                  <RadioCardGroup aria-label="Lines" options={lines} value={key} onChange={setKey} />
                </Labelled>
              )}
              {people.length > 0 && (
                <Labelled label="People">
                  <RadioCardGroup aria-label="People" options={people} value={key} onChange={setKey} />
                </Labelled>
              )}
              {search.trim() && lines.length + people.length === 0 && <p>Nobody matches “{search.trim()}”.</p>}
            </div>
          </>
        )}
        {name && (
          <Field label={`When should the AI transfer to ${name}?`}>
            {(control) => (
              <Input
                {...control}
                autoFocus
                maxLength={WHEN_MAX}
                placeholder="e.g. Questions about billing or insurance"
                value={when}
                onChange={({ target }) => setWhen(target.value)}
              />
            )}
          </Field>
        )}
      </Fields>
    </Dialog>
  )
}
