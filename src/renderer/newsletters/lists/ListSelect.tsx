/*
 * Offers the mailing lists in a select, with a last entry that creates one. The parent holds the
 * value: a pick or a newly created list goes up through onPick, and the select changes when the
 * new value comes back down. An id that isn't among the lists still gets an entry of its own, so
 * the select has words to show for it.
 */
import { Select } from 'antd'
import { useState } from 'react'

import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { PlusIcon } from '#ui/icons/icons.ts'

import { ListNameDialog } from './ListNameDialog.tsx'

interface ListSelectProps {
  id?: string
  label?: string
  /**
   * The id of the picked list. An empty one is turned into null below, so that the placeholder
   * shows.
   */
  value: string
  /** Shown until the lists have loaded. */
  valueName?: string | undefined
  isGone?: boolean
  onPick: (list: MailingList) => void
}

/** No list has this id: it has a character that ids can't have. */
const CREATE = '+create'

/** Picks one of the practice's mailing lists, or makes one. */
export function ListSelect({ id, label, value, valueName, isGone = false, onPick }: ListSelectProps) {
  const { available, lists } = useMailingLists()
  const [creating, setCreating] = useState(false)
  // Undefined until the lists have loaded, which counts as not listed.
  const isListed = lists?.some(({ list_id }) => list_id === value)
  // For a value that isn't listed, the extra entry reads valueName or 'Loading…' while the lists
  // load, and 'A deleted list' once they are there without it.
  const options = [
    ...(lists ?? []).map(({ list_id, name }) => ({ value: list_id, label: name })),
    ...(value && !isListed ? [{ value, label: lists ? 'A deleted list' : valueName || 'Loading…' }] : []),
  ]

  return (
    <>
      <Select<string | null>
        {...(id && { id })}
        {...(label && { 'aria-label': label })}
        placeholder={lists?.length === 0 ? 'No lists yet' : 'Pick a list'}
        loading={!lists}
        popupMatchSelectWidth={false}
        disabled={available === false}
        status={isGone ? 'error' : ''}
        options={lists ? [...options, { value: CREATE, label: 'Create a list' }] : options}
        optionRender={({ value: option, label: text }) =>
          option === CREATE ? (
            <>
              <PlusIcon size={14} /> {text}
            </>
          ) : (
            text
          )
        }
        value={value || null}
        onChange={(listId) => {
          // CREATE matches no list, so it falls through to opening the dialog. The value stays as
          // it was, and cancelling the dialog leaves the earlier pick in place.
          const list = lists?.find(({ list_id }) => list_id === listId)
          if (list) onPick(list)
          else if (listId === CREATE) setCreating(true)
        }}
      />
      {creating && (
        <ListNameDialog
          list={null}
          onClose={() => setCreating(false)}
          onSaved={(list) => {
            // The new list is picked straight away, so the user needn't look for it in the select.
            setCreating(false)
            onPick(list)
          }}
        />
      )}
    </>
  )
}
