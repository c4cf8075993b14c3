/*
 * Edits a list of team members that the parent owns: each change leaves through onChange as a
 * whole new array and comes back as the list prop. An entry reports only the fields that changed,
 * and the list component merges them into the clinician at that index. The entry itself holds just
 * what the list can't: whether its dropdown is open, a new name that isn't taken yet, and the
 * specialties as they are being typed.
 */
import { Button, Input, Select, type RefSelectProps } from 'antd'
import { useRef, useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { PlusIcon, TrashIcon } from '#ui/icons/icons.ts'

import { nameOptions, specialtiesIn, type Clinician } from './knowledgeForm.ts'

interface CliniciansProps {
  list: readonly Clinician[]
  onChange: (list: Clinician[]) => void
}

/** Who works here, and what each specializes in. */
export function Clinicians({ list, onChange }: CliniciansProps) {
  // A user without a name is offered by email, and one with neither is left out. Until the users
  // have loaded this is empty, and a name can still be typed by hand.
  const members = (usePracticeUsers().data ?? []).map(({ name, email }) => name || email).filter(Boolean)
  return (
    <>
      {list.map((clinician, index) => (
        <ClinicianEntry
          key={index}
          clinician={clinician}
          number={index + 1}
          names={nameOptions(members, list, index)}
          onChange={(changes) => onChange(list.with(index, { ...clinician, ...changes }))}
          onRemove={() => onChange(list.toSpliced(index, 1))}
        />
      ))}
      <Button
        type="dashed"
        block
        icon={<PlusIcon size={14} />}
        onClick={() => onChange([...list, { name: '', title: '', specialties: [] }])}
      >
        Add team member
      </Button>
    </>
  )
}

interface ClinicianEntryProps {
  clinician: Clinician
  number: number
  names: readonly string[]
  /**
   * Takes only the changed fields, such as { title: 'LCSW' }; the parent spreads them over the
   * clinician, so the others keep their values.
   */
  onChange: (changes: Partial<Clinician>) => void
  onRemove: () => void
}

function ClinicianEntry({ clinician, number, names, onChange, onRemove }: ClinicianEntryProps) {
  const [isOpen, setOpen] = useState(false)
  const [newName, setNewName] = useState('')
  // Needed to hand the focus back after a typed name is taken.
  const select = useRef<RefSelectProps>(null)
  // As typed, until the field is left: the list itself has no room for a trailing comma.
  const [typed, setTyped] = useState<string | null>(null)

  // Takes the typed name in place of a choice from the list. A blank one changes nothing and
  // leaves the dropdown open.
  function takeNewName() {
    const name = newName.trim()
    if (!name) return
    onChange({ name })
    setNewName('')
    setOpen(false)
    // The field that has the focus closes with the list.
    select.current?.focus()
  }
  return (
    <div className="kivo-ai-knowledge-tab__entry">
      <Select<string | null>
        ref={select}
        size="small"
        showSearch={{ optionFilterProp: 'label' }}
        aria-label={`Name of team member ${number}`}
        placeholder="Select or type a name"
        options={names.map((name) => ({ value: name, label: name }))}
        value={clinician.name || null}
        open={isOpen}
        onOpenChange={setOpen}
        onChange={(name) => name && onChange({ name })}
        popupRender={(options) => (
          <>
            {options}
            <Input
              size="small"
              aria-label="New name"
              placeholder="Or type a new name..."
              value={newName}
              onChange={({ target }) => setNewName(target.value)}
              onKeyDown={(event) => {
                // The list would take the keys for itself.
                event.stopPropagation()
                // Enter is the only way to take the typed name; the field has no button of its
                // own.
                if (event.key === 'Enter') takeNewName()
              }}
            />
          </>
        )}
      />
      <Input
        size="small"
        aria-label={`Title of team member ${number}`}
        placeholder="Title (e.g., LCSW)"
        value={clinician.title}
        onChange={({ target }) => onChange({ title: target.value })}
      />
      <Input
        size="small"
        aria-label={`Specialties of team member ${number}`}
        placeholder="Specialties (comma-separated)"
        value={typed ?? clinician.specialties.join(', ')}
        onChange={({ target }) => {
          // Both are set with every keystroke: the parent gets the parsed list at once, while the
          // field goes on showing the raw text. Once the field is left, it shows the list again,
          // so ['anxiety', 'grief'] reads "anxiety, grief".
          setTyped(target.value)
          onChange({ specialties: specialtiesIn(target.value) })
        }}
        onBlur={() => setTyped(null)}
      />
      <Button
        danger
        size="small"
        icon={<TrashIcon size={14} />}
        aria-label={`Remove team member ${number}`}
        onClick={onRemove}
      />
    </div>
  )
}
