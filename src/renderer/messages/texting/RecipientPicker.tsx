/*
 * Lets somebody tick contacts in a dialog and hands them over together. The inner component is
 * mounted only while the dialog is open and holds the filter and the picks, so closing discards
 * both. Contacts whose phone the caller already holds are shown ticked and can't be changed.
 */
import './recipientPicker.css'
import { Checkbox } from 'antd'
import { useMemo, useState } from 'react'

import { searchPeople } from '#shared/clients/nameSearch.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { WindowedList } from '#ui/list/WindowedList.tsx'
import { SearchField } from '#ui/SearchField.tsx'

import type { TextContact } from './useTextContacts.ts'

const ROW_HEIGHT = 38

export interface RecipientPickerProps {
  open: boolean
  contacts: readonly TextContact[]
  /** The phones that the caller already holds. */
  chosen: readonly string[]
  onClose: () => void
  onAdd: (contacts: TextContact[]) => void
}

/** Every opening starts with an empty filter and nothing picked. */
export function RecipientPicker({ open, ...props }: RecipientPickerProps) {
  return open && <OpenPicker {...props} />
}

function OpenPicker({ contacts, chosen, onClose, onAdd }: Omit<RecipientPickerProps, 'open'>) {
  const [filter, setFilter] = useState('')
  // Phones rather than rows, so a pick outlasts a change of the filter. Contacts that share a
  // number are ticked and unticked together.
  const [picked, setPicked] = useState<readonly string[]>([])
  // Members of a family may share a number, so a row's key is its place among the contacts.
  const rows = useMemo(() => {
    // The places are given out before the search, so a contact keeps its key whatever the filter
    // leaves.
    const listed = contacts.map((one, place) => ({ key: String(place), ...one }))
    return searchPeople(listed, filter, ({ name, phone }) => ({ name: name ?? null, phones: [phone] }))
  }, [contacts, filter])

  function add() {
    // Goes through all the contacts, not the rows on show, so picks that the filter now hides are
    // added too. They arrive in the order of the contacts, not in the order of ticking.
    onAdd(contacts.filter(({ phone }) => picked.includes(phone)))
    onClose()
  }

  return (
    <Dialog
      title="Choose from Contacts"
      width={440}
      onClose={onClose}
      action={{
        label: picked.length > 0 ? `Add ${picked.length}` : 'Add',
        disabled: picked.length === 0,
        onClick: add,
      }}
    >
      <SearchField
        autoFocus
        label="Filter contacts"
        placeholder="Filter by name or number"
        value={filter}
        onChange={setFilter}
      />
      <div className="kivo-recipient-picker">
        {rows.length === 0 ? (
          <p className="kivo-recipient-picker__none" role="status">
            {contacts.length === 0 ? 'No contacts with a phone number yet.' : 'No one matches.'}
          </p>
        ) : (
          <WindowedList key={filter} label="Contacts" items={rows} rowHeight={ROW_HEIGHT}>
            {({ phone, name }) => {
              // The caller's phones may be written differently from those in the contacts, hence
              // samePhone. The picks were copied from the contacts themselves, so a plain
              // comparison is enough for them.
              const isChosen = chosen.some((one) => samePhone(one, phone))
              return (
                <Checkbox
                  className="kivo-recipient-picker__row"
                  checked={isChosen || picked.includes(phone)}
                  disabled={isChosen}
                  onChange={({ target }) =>
                    setPicked(target.checked ? [...picked, phone] : picked.filter((one) => one !== phone))
                  }
                >
                  <span className="kivo-text-cut">{name || formatPhone(phone)}</span>{' '}
                  <span className="kivo-recipient-picker__phone">{formatPhone(phone)}</span>
                </Checkbox>
              )
            }}
          </WindowedList>
        )}
      </div>
    </Dialog>
  )
}
