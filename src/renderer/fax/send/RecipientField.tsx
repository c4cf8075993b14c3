/*
 * Lets the user say who a fax goes to, by typing a number or picking a saved office. It keeps no
 * recipient of its own: what is typed or picked goes out as a partial draft through onChange, and
 * the parent hands back the draft together with its resolved form. A resolved office replaces the
 * search field with a chip, and a new number adds the fields for saving it as a contact. Focus,
 * the highlighted suggestion and whether anything was changed here are the local state.
 */
import './recipientField.css'
import { Checkbox, Input, Select } from 'antd'
import { useId, useState, type KeyboardEvent } from 'react'

import { FAX_KIND_OPTIONS } from '#renderer/fax/model/faxCopy.ts'
import { lastFaxWith, searchFaxContacts } from '#renderer/fax/model/faxRules.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { FaxContact } from '#shared/practice/fax.ts'
import { dayLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { FaxIcon, SearchIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

import { typedRecipient, type FaxDraft, type ResolvedDraft, type SendContext } from './faxDraft.ts'

/**
 * Keeps the menu short; the arrow keys move within this shortened list too.
 */
const MOST_SUGGESTIONS = 6

/**
 * The kind "other" would tell the reader nothing, so it is shown as "office".
 */
const officeLine = ({ faxNumber, kind }: FaxContact) => dots(formatPhone(faxNumber), kind === 'other' ? 'office' : kind)

interface RecipientFieldProps {
  draft: FaxDraft
  resolved: ResolvedDraft
  context: SendContext
  onChange: (change: Partial<FaxDraft>) => void
}

export function RecipientField(props: RecipientFieldProps) {
  const { draft, resolved, context, onChange } = props
  // Becomes true with the first change made in the search field and stays so. A chip that appears
  // after that takes over the focus, while a dialog that opens with its office already resolved
  // leaves the focus alone.
  const [chosen, setChosen] = useState(false)
  if (resolved.office) {
    return (
      <div className="kivo-recipient-field__chip">
        <FaxIcon size={16} />
        <b>{resolved.office.name}</b>
        <span>{officeLine(resolved.office)}</span>
        {/* The search field had the focus, and is gone. */}
        <LinkButton autoFocus={chosen} onClick={() => onChange({ officeId: null, toText: '', matchOffice: false })}>
          Change
        </LinkButton>
      </div>
    )
  }
  return (
    <>
      <RecipientSearch
        {...props}
        onChange={(change) => {
          // Set together with the draft change, so that the chip already sees it if this change is
          // the one that resolves an office.
          setChosen(true)
          onChange(change)
        }}
      />
      {resolved.isNew && context.contactsOn && (
        <div className="kivo-recipient-field__save">
          <Checkbox checked={draft.saveOffice} onChange={({ target }) => onChange({ saveOffice: target.checked })}>
            Save as a fax contact
          </Checkbox>
          {draft.saveOffice && (
            <>
              <Input
                aria-label="Office name"
                placeholder="Office name"
                maxLength={120}
                value={draft.officeName}
                onChange={({ target }) => onChange({ officeName: target.value })}
              />
              <Select
                aria-label="Kind of office"
                options={FAX_KIND_OPTIONS}
                value={draft.officeKind}
                onChange={(officeKind) => onChange({ officeKind })}
              />
            </>
          )}
        </div>
      )}
    </>
  )
}

function RecipientSearch({ draft: { toText }, resolved, context, onChange }: RecipientFieldProps) {
  const listId = useId()
  const now = useNow('day').getTime()
  const [focused, setFocused] = useState(false)
  // The index of the highlighted suggestion, where -1 means none, so Enter picks nothing until an
  // arrow key has been used.
  const [active, setActive] = useState(-1)
  // The menu shows while the field has the focus, contacts are available, something other than
  // spaces is typed and the text has not yet resolved to a number. It may be open without matches;
  // then only the hint about typing a number is left in it.
  const open = focused && context.contactsOn && toText.trim() !== '' && !resolved.to
  // Digits of a number abroad must not suggest an office here.
  const matches =
    open && !toText.startsWith('+') ? searchFaxContacts(context.faxContacts, toText).slice(0, MOST_SUGGESTIONS) : []
  // The typed text is cleared along with the pick, so the search words don't linger in the draft
  // beside the chosen office.
  const choose = ({ id }: FaxContact) => onChange({ officeId: id, toText: '' })

  function onKeyDown(event: KeyboardEvent) {
    // Gives 1 for down, -1 for up and 0 for other keys, so a zero falls through to the plain
    // return below.
    const step = Number(event.key === 'ArrowDown') - Number(event.key === 'ArrowUp')
    const chosen = event.key === 'Enter' && matches[active]
    // Enter counts only while a suggestion is highlighted. Arrow steps are held within the list:
    // from -1, down gives 0 and up gives 0 as well, and with six matches down from 5 stays at 5.
    if (chosen) choose(chosen)
    else if (step && matches.length > 0) setActive(Math.min(Math.max(active + step, 0), matches.length - 1))
    else return
    // Reached only for a key that was used here. Other keys keep their normal effect, such as
    // typing or moving the caret sideways.
    event.preventDefault()
  }

  return (
    <div className="kivo-recipient-field">
      <Input
        autoFocus
        autoComplete="off"
        role="combobox"
        aria-label="To"
        aria-expanded={matches.length > 0}
        aria-controls={matches.length > 0 ? listId : undefined}
        aria-activedescendant={matches[active] && `${listId}-${active}`}
        placeholder={context.contactsOn ? 'Office name or fax number' : 'Fax number'}
        prefix={resolved.to ? <FaxIcon size={16} /> : <SearchIcon size={16} />}
        suffix={<small>{resolved.isNew && 'New number'}</small>}
        value={toText}
        onChange={({ target }) => {
          // New text brings a new list of matches, so the old index could point at a different
          // office or past the end.
          setActive(-1)
          // Typing drops an earlier pick. Without this the draft could hold one office's id beside
          // text meant for another recipient.
          onChange({ toText: typedRecipient(target.value), officeId: null, matchOffice: false })
        }}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onKeyDown={onKeyDown}
      />
      {open && (
        // The field keeps the focus, so that the list is still there when the click lands.
        <div className="kivo-recipient-field__menu" onMouseDown={(event) => event.preventDefault()}>
          {matches.length > 0 && (
            <div id={listId} role="listbox" aria-label="Fax contacts">
              <small aria-hidden>FAX CONTACTS</small>
              {matches.map((office, index) => {
                // The last fax helps to tell similar offices apart. Its day is left out when there
                // is no such fax or its time isn't above zero.
                const last = lastFaxWith(office, context.faxes)
                return (
                  <div
                    key={office.id}
                    id={`${listId}-${index}`}
                    role="option"
                    aria-selected={index === active}
                    onClick={() => choose(office)}
                  >
                    <FaxIcon size={16} />
                    <span>
                      <Highlight text={office.name} query={toText} />
                      <small>
                        {dots(
                          officeLine(office),
                          last && last.createdAt > 0 && `last fax ${dayLabel(last.createdAt, now).toLowerCase()}`,
                        )}
                      </small>
                    </span>
                  </div>
                )
              })}
            </div>
          )}
          <small>Or type a 10-digit fax number</small>
        </div>
      )}
    </div>
  )
}

/**
 * Marks the first place where the query occurs, ignoring case. For "Lakeside Clinic" and "side"
 * the index is 4, which gives "Lake", a bold "side" and " Clinic". A name that doesn't contain the
 * query, as when digits were typed, is returned plain.
 */
function Highlight({ text, query }: { text: string; query: string }) {
  const wanted = query.trim().toLowerCase()
  const at = text.toLowerCase().indexOf(wanted)
  if (at < 0) return text
  return (
    <>
      {text.slice(0, at)}
      <b>{text.slice(at, at + wanted.length)}</b>
      {text.slice(at + wanted.length)}
    </>
  )
}
