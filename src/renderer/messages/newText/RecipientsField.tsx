/*
 * Lets the user put people on a text by typing a name or number, picking from contacts or pasting
 * a list, and shows them as removable chips. The list and the unfinished input belong to `to`, not
 * to this component, so the form can refuse to send while something typed or pasted hasn't been
 * added. Input that can't be read as a number stays where it was entered.
 */
import './recipientsField.css'
import { AutoComplete, Input } from 'antd'
import { useId, useMemo, useRef, useState, type ComponentRef, type KeyboardEvent } from 'react'

import { RecipientPicker } from '#renderer/messages/texting/RecipientPicker.tsx'
import { searchPeople } from '#shared/clients/nameSearch.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { MAX_RECIPIENTS } from '#shared/messages/bulkTexts.ts'
import { peopleCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { isEmergencyNumber, parseNumberList, recipientLabel, typedPhone, unreadRows } from './recipients.ts'
import type { Recipients } from './useRecipients.ts'

const CHIPS_SHOWN = 8
const MOST_SUGGESTIONS = 8

/** "To": the people on the text, and the three ways to add more. */
export function RecipientsField({ to }: { to: Recipients }) {
  const id = useId()
  const input = useRef<ComponentRef<typeof AutoComplete>>(null)
  const toast = useToast()
  const [showsAll, setShowsAll] = useState(false)
  const [pickerOpen, setPickerOpen] = useState(false)
  const [pasteOpen, setPasteOpen] = useState(false)
  const { phones, contacts, setTyped, setPasted } = to
  const { typed, pasted } = to.notAdded
  // Folding starts at ten people. Nine are shown in full, since the link would take the place of a
  // single chip; ten show eight chips and “+ 2 more”.
  const shown = showsAll || phones.length <= CHIPS_SHOWN + 1 ? phones : phones.slice(0, CHIPS_SHOWN)
  const hidden = phones.length - shown.length

  const suggestions = useMemo(() => {
    // Enter would take a client whose number has these digits, in place of the warning that 911 can't be texted.
    const searches = typed.trim() !== '' && !isEmergencyNumber(typed)
    const found = searches
      ? searchPeople(contacts, typed, ({ name, phone }) => ({ name: name ?? null, phones: [phone] }))
      : []
    // Two contacts can share a number, so the place is added to keep the option values distinct,
    // as in “+15035550142 0” and “+15035550142 1”.
    return found.slice(0, MOST_SUGGESTIONS).map((contact, place) => ({
      value: `${contact.phone} ${place}`,
      contact,
      'aria-label': `${recipientLabel(contact)}, ${formatPhone(contact.phone)}`,
      label: (
        <span className="kivo-recipients-field__suggestion">
          <span>{recipientLabel(contact)}</span> <small>{formatPhone(contact.phone)}</small>
        </span>
      ),
    }))
  }, [contacts, typed])

  // Called quietly when the field loses focus, so that leaving it with a name half typed brings no
  // warning. Enter and the comma call it aloud. The field is cleared only after a number was
  // added.
  function addTyped({ quiet }: { quiet: boolean }) {
    const phone = typedPhone(typed)
    if (phone) {
      to.add([{ phone }])
      setTyped('')
    } else if (typed.trim() && !quiet) toast.warning('Enter a 10-digit number, or pick a contact')
  }

  function onKeyDown(event: KeyboardEvent) {
    // Enter that finishes a composed character must not add anybody. While there are suggestions
    // the keys are left to the AutoComplete, whose first option is already active, so Enter picks
    // that contact and a comma is typed as usual.
    if (event.nativeEvent.isComposing || suggestions.length > 0 || !['Enter', ','].includes(event.key)) return
    // Keeps the comma itself out of the field.
    event.preventDefault()
    addTyped({ quiet: false })
  }

  function addPasted(text: string) {
    const numbers = parseNumberList(text)
    const unread = unreadRows(text)
    // The mark lets the form ask for confirmation even when a single pasted number is the whole
    // list.
    to.add(numbers.map((phone) => ({ phone, pasted: true })))
    // Whoever they belong to would be left out without a word.
    setPasted(unread.join('\n'))
    // The area closes once no row is left unread. Given two good numbers and one bad row, the two
    // are added, the bad row stays for correction, and the message speaks of “the rest”.
    if (unread.length === 0) {
      setPasteOpen(false)
      input.current?.focus()
    }
    if (numbers.length === 0) toast.info('No 10-digit numbers found')
    else if (unread.length > 0) toast.info('No 10-digit numbers found in the rest')
  }

  function remove(phone: string) {
    to.remove(phone)
    // The chip's button disappears with the person, so the focus needs a new place.
    input.current?.focus()
  }

  return (
    <div className="kivo-recipients-field" role="group" aria-labelledby={id}>
      <p className="kivo-recipients-field__label">
        <span id={id}>To</span> {phones.length > 0 && <small>{peopleCount(phones.length)}</small>}
      </p>
      <div className="kivo-recipients-field__box">
        {shown.map((phone) => (
          <Chip key={phone} phone={phone} to={to} onRemove={() => remove(phone)} />
        ))}
        {hidden > 0 && (
          <LinkButton label={`Show ${hidden} more people`} onClick={() => setShowsAll(true)}>
            + {hidden} more
          </LinkButton>
        )}
        <AutoComplete
          ref={input}
          className="kivo-recipients-field__input"
          variant="borderless"
          aria-label="Add a person by name or number"
          placeholder="Name or number"
          autoFocus={phones.length === 0}
          defaultActiveFirstOption
          popupMatchSelectWidth={320}
          options={suggestions}
          value={typed}
          showSearch={{ onSearch: setTyped }}
          onSelect={(_value, { contact }) => {
            // The contact is taken from the option, because its value ends in a place and is no
            // phone number. Passing it whole also hands over more than the bare number.
            to.add([contact])
            setTyped('')
          }}
          onInputKeyDown={onKeyDown}
          onBlur={() => addTyped({ quiet: true })}
        />
      </div>
      {to.overLimit && (
        <p className="kivo-recipients-field__limit" role="status">
          Up to {MAX_RECIPIENTS} people on one text. The rest weren’t added.
        </p>
      )}
      <div className="kivo-recipients-field__links">
        <LinkButton onClick={() => setPickerOpen(true)}>Choose from Contacts</LinkButton>
        <LinkButton
          expanded={pasteOpen}
          onClick={() => {
            // The text is cleared on closing as well as on opening. Left behind in a closed area,
            // it would still stop the form from sending, with nothing on screen to explain it.
            setPasteOpen(!pasteOpen)
            setPasted('')
          }}
        >
          Paste a list of numbers
        </LinkButton>
      </div>
      {pasteOpen && <PasteArea text={pasted} onType={setPasted} onAdd={() => addPasted(pasted)} />}
      <RecipientPicker
        open={pickerOpen}
        contacts={contacts}
        chosen={phones}
        onClose={() => setPickerOpen(false)}
        onAdd={to.add}
      />
    </div>
  )
}

/**
 * Someone who won't get the text keeps a chip, marked by style, tooltip and button label, so they
 * can still be removed.
 */
function Chip({ phone, to, onRemove }: { phone: string; to: Recipients; onRemove: () => void }) {
  const label = to.label(phone)
  const skipped = to.isSkipped(phone)
  return (
    <span
      className={cx(
        'kivo-recipients-field__chip',
        skipped && 'kivo-recipients-field__chip--skipped',
        isEmergencyNumber(phone) && 'kivo-recipients-field__chip--urgent',
      )}
      title={skipped ? 'Won’t get this text' : formatPhone(phone)}
    >
      <span>{label}</span>
      <button type="button" aria-label={`Remove ${label}${skipped ? ' (won’t get this text)' : ''}`} onClick={onRemove}>
        <XIcon size={12} />
      </button>
    </span>
  )
}

interface PasteAreaProps {
  text: string
  onType: (text: string) => void
  onAdd: () => void
}

/**
 * Its text is owned by the caller and survives in `to.notAdded`, which is how the form learns of
 * numbers that were pasted but not added.
 */
function PasteArea({ text, onType, onAdd }: PasteAreaProps) {
  return (
    <div className="kivo-recipients-field__paste">
      <Input.TextArea
        autoFocus
        autoSize={{ minRows: 3, maxRows: 6 }}
        aria-label="Numbers to add"
        placeholder="One number per line, or separated by commas"
        value={text}
        onChange={(event) => onType(event.target.value)}
      />
      <ActionButton onClick={onAdd}>Add numbers</ActionButton>
    </div>
  )
}
