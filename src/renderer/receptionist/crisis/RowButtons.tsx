import { ActionButton } from '#ui/ActionButton.tsx'

import './rowButtons.css'
import { ArrowDownIcon, ArrowUpIcon, TrashIcon } from '#ui/icons/icons.ts'

import { moved, type DraftContact } from './crisisStep.ts'

interface RowButtonsProps {
  list: readonly DraftContact[]
  place: number
  onChange: (list: DraftContact[]) => void
}

/** Move a contact up or down, or take it off the list. */
export function RowButtons({ list, place, onChange }: RowButtonsProps) {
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
