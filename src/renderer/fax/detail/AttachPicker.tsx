/*
 * Lets the user search the contact list for the client a fax belongs to, or leave the search to
 * create a contact instead. The button owns whether the popover is open, while the search text
 * lives inside the popover content, which is unmounted on hiding, so the next opening starts with
 * an empty query. A choice travels from the list through a wrapper that closes the popover and
 * then calls the caller's handler with the person's id and display name.
 */
import './faxDetail.css'
import { Popover } from 'antd'
import { useMemo, useRef, useState, type KeyboardEvent } from 'react'

import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { displayName, STATUS_LABEL, type PersonRecord } from '#shared/clients/contacts.ts'
import { searchPeople } from '#shared/clients/nameSearch.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton, type ActionButtonProps } from '#ui/ActionButton.tsx'
import { SearchField } from '#ui/SearchField.tsx'

/**
 * Applied after sorting, so clients with the fax's number are moved up before the list is cut.
 */
const MOST_ROWS = 6

interface ChoiceProps {
  /** A to Z. Null while they aren't known. */
  people: readonly PersonRecord[] | null
  /** Clients with the fax's number come first. */
  number: string | null
  onPick: (personId: string, name: string) => void
  onCreate: (() => void) | undefined
}

/**
 * Sorting keeps the search order within each group, because toSorted is stable. If nine people
 * match and just the eighth has the number, the comparison gives 1 - 0 for that person, who moves
 * to first place and survives the cut to six.
 */
function rankClients(people: readonly PersonRecord[], query: string, number: string | null): PersonRecord[] {
  const found = searchPeople(people, query, (person) => ({ name: displayName(person), phones: person.phones }))
  const hasNumber = ({ phones }: PersonRecord) => phones.some((phone) => samePhone(phone, number))
  return found.toSorted((one, other) => Number(hasNumber(other)) - Number(hasNumber(one))).slice(0, MOST_ROWS)
}

/** A button that opens the search for a client. */
export function AttachPicker({
  look,
  children,
  onPick,
  onCreate,
  ...list
}: ChoiceProps & Required<Pick<ActionButtonProps, 'look' | 'children'>>) {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)

  // Wraps a handler so that the popover closes and the button regains focus before the handler
  // runs. A dialog opened by the handler can then take the focus after that, instead of losing it
  // to the button.
  const closing =
    <Args extends unknown[]>(then?: (...args: Args) => void) =>
    (...args: Args) => {
      setOpen(false)
      button.current?.focus()
      then?.(...args)
    }

  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      trigger="click"
      placement="bottomLeft"
      arrow={false}
      destroyOnHidden
      content={
        <Choices {...list} onPick={closing(onPick)} onCreate={onCreate && closing(onCreate)} onClose={closing()} />
      }
    >
      <ActionButton ref={button} look={look} aria-haspopup="dialog" aria-expanded={open}>
        {children}
      </ActionButton>
    </Popover>
  )
}

function Choices({ people, number, onPick, onCreate, onClose }: ChoiceProps & { onClose: () => void }) {
  const [query, setQuery] = useState('')
  const found = useMemo(() => rankClients(people ?? [], query, number), [people, query, number])

  // Arrow keys walk the inputs and buttons in document order, from the search field down to the
  // last button. Going past either end looks up index -1 or one beyond the last, finds nothing and
  // leaves the focus alone. preventDefault keeps the arrows from also moving the caret or
  // scrolling.
  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.key === 'Escape') return onClose()
    const step = Number(event.key === 'ArrowDown') - Number(event.key === 'ArrowUp')
    if (!step) return
    event.preventDefault()
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, button')]
    stops[stops.findIndex((stop) => stop === event.target) + step]?.focus()
  }

  return (
    <div className="kivo-fax-detail__picker" role="dialog" aria-label={FAX_COPY.attachToClient} onKeyDown={onKeyDown}>
      <SearchField autoFocus label="Find a client" value={query} onChange={setQuery} />
      <p>
        {found.length > 0
          ? 'CLIENTS'
          : !people
            ? 'Contacts haven’t loaded yet'
            : people.length > 0
              ? 'No client matches'
              : 'No contacts yet'}
      </p>
      {found.map((person) => (
        <button key={person.person_id} type="button" onClick={() => onPick(person.person_id, displayName(person))}>
          <b>{displayName(person)}</b>
          <small>
            {dots(
              person.status === 'scheduled' ? 'Client' : STATUS_LABEL[person.status],
              formatPhone(person.phones[0]),
            )}
          </small>
        </button>
      ))}
      {onCreate && (
        <>
          <hr />
          <button type="button" onClick={() => onCreate()}>
            Create a contact instead
          </button>
        </>
      )}
    </div>
  )
}
