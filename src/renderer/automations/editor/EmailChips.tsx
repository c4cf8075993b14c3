/*
 * Edits a list of email addresses as chips with one field for adding another. The parent owns the
 * list: adding and removing call onChange with a new array, while the text being typed stays here
 * until it is committed. Enter and leaving the field both commit, and Escape discards. The
 * `isOpen` ref tells a blur that the person caused from one that comes from the field closing.
 */
import './emailChips.css'
import { Input } from 'antd'
import { useId, useRef, useState } from 'react'

import { validEmail } from '#shared/automations/stepTypes.ts'
import { Chip, Chips } from '#ui/Chips.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

interface EmailChipsProps {
  /**
   * May hold the same address twice: it gets one chip, and removing that chip removes every copy.
   */
  value: readonly string[]
  readOnly: boolean
  error: string | undefined
  onChange: (addresses: string[]) => void
}

export function EmailChips({ value, readOnly, error, onChange }: EmailChipsProps) {
  const labelId = useId()
  /** Null while no address is being typed. */
  const [typed, setTyped] = useState<string | null>(null)
  // Set by a failed commit and cleared by the next keystroke. While set, its message is shown in
  // place of the parent's `error`.
  const [invalid, setInvalid] = useState(false)
  // After Enter or Escape, "Add email" takes the focus when it returns, so the next address can be
  // added from the keyboard.
  const [leftByKey, setLeftByKey] = useState(false)
  // The field loses the focus when it closes, which must not add what Escape discarded.
  const isOpen = useRef(false)

  function open() {
    isOpen.current = true
    setTyped('')
  }

  // The ref changes immediately, whereas `typed` keeps its old value in handlers of the current
  // render. A blur during closing therefore has to ask the ref.
  function close() {
    isOpen.current = false
    setTyped(null)
    setInvalid(false)
  }

  // Text that isn't an address keeps the field open with its error. Blank text, such as two
  // spaces, and an address already in the list close the field without calling onChange.
  function commit() {
    const address = typed?.trim()
    if (address && !validEmail(address)) return setInvalid(true)
    if (address && !value.includes(address)) onChange([...value, address])
    close()
  }

  return (
    <div className="kivo-email-chips" role="group" aria-labelledby={labelId}>
      <span id={labelId} className="kivo-email-chips__label">
        To
      </span>
      <Chips>
        {[...new Set(value)].map((address) => (
          <Chip
            key={address}
            value={address}
            onRemove={!readOnly && (() => onChange(value.filter((one) => one !== address)))}
          />
        ))}
        {!readOnly && typed === null && (
          <li>
            <LinkButton icon={<PlusIcon size={14} />} autoFocus={leftByKey} onClick={open}>
              Add email
            </LinkButton>
          </li>
        )}
        {typed !== null && (
          <li>
            <Input
              size="small"
              type="email"
              autoFocus
              className="kivo-email-chips__input"
              aria-label="Email to add"
              placeholder="office@yourpractice.com"
              status={invalid ? 'error' : ''}
              value={typed}
              onChange={({ target }) => {
                setTyped(target.value)
                setInvalid(false)
              }}
              onKeyDown={(event) => {
                setLeftByKey(event.key === 'Enter' || event.key === 'Escape')
                if (event.key === 'Escape') close()
                // While an input method is composing, Enter accepts its suggestion and must not
                // commit half-typed text. Escape also ends here, already closed.
                if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
                // Otherwise the same Enter could press "Add email", which takes the field's place
                // and the focus.
                event.preventDefault()
                commit()
              }}
              onBlur={() => isOpen.current && commit()}
            />
          </li>
        )}
      </Chips>
      {(invalid || error) && <ErrorLine>{invalid ? 'Enter an email address.' : error}</ErrorLine>}
    </div>
  )
}
