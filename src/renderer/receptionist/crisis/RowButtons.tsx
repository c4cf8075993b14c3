/*
 * Renders the icon buttons for one row of a contact list. A click builds a new array, by swapping
 * or filtering, and passes it to `onChange`; `list` isn't changed and no state is held here, so
 * the row moves only once the parent passes the new list back.
 */
import type { OnCallContact } from '#shared/calls/crisis.ts'

import './rowButtons.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ArrowDownIcon, ArrowUpIcon, TrashIcon } from '#ui/icons/icons.ts'

interface RowButtonsProps<Contact> {
  list: readonly Contact[]
  place: number
  onChange: (list: Contact[]) => void
}

/** Swaps the contact with its neighbour. */
function moved<Contact>(list: readonly Contact[], place: number, by: 1 | -1): Contact[] {
  const [contact, neighbour] = [list[place], list[place + by]]
  // At place 0 with `by` -1, `list[-1]` is undefined and a plain copy goes back. Without this,
  // `with(-1, …)` would count from the end and overwrite the last contact.
  if (!contact || !neighbour) return [...list]
  return list.with(place, neighbour).with(place + by, contact)
}

/** Move a contact up or down, or take it off the list. */
export function RowButtons<Contact extends OnCallContact>({ list, place, onChange }: RowButtonsProps<Contact>) {
  // `||` also catches a blank name: the row at place 0 is then read out as "contact 1".
  const name = list[place]?.name.trim() || `contact ${place + 1}`
  return (
    <div className="kivo-row-buttons">
      <ActionButton
        look="icon"
        aria-label={`Move ${name} up`}
        disabled={place === 0}
        onClick={() => onChange(moved(list, place, -1))}
      >
        <ArrowUpIcon size={16} />
      </ActionButton>
      <ActionButton
        look="icon"
        aria-label={`Move ${name} down`}
        disabled={place === list.length - 1}
        onClick={() => onChange(moved(list, place, 1))}
      >
        <ArrowDownIcon size={16} />
      </ActionButton>
      <ActionButton
        look="icon"
        aria-label={`Remove ${name}`}
        onClick={() => onChange(list.filter((_contact, at) => at !== place))}
      >
        <TrashIcon size={16} />
      </ActionButton>
    </div>
  )
}
