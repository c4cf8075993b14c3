/*
 * Sets the link of an action, either to one of the practice's forms or to an address typed by
 * hand. What is shown follows from `action.url` and the links, with one piece of own state for
 * what these can't tell: that the user asked to paste.
 */
import { Input, Select, Tag } from 'antd'
import { useState } from 'react'

import type { LinkAction } from '#shared/practice/receptionist.ts'
import { Hint } from '#ui/Hint.tsx'

/** A form or a packet of the practice. */
export interface SendableLink {
  name: string
  url: string
  isPacket: boolean
  books: boolean
}

const PASTE = 'paste'

interface LinkFieldProps {
  action: LinkAction
  links: readonly SendableLink[]
  hint: string
  onChange: (fields: Partial<LinkAction>) => void
}

/** One of the practice's forms, or any other address. */
export function LinkField({ action, links, hint, onChange }: LinkFieldProps) {
  const [wantsPaste, setWantsPaste] = useState(false)
  const chosen = links.find(({ url }) => url === action.url)
  // A stored address that matches none of the forms opens the text field by itself, and so does a
  // practice without forms.
  const pastes = links.length === 0 || wantsPaste || (!!action.url && !chosen)

  // `PASTE` matches no form, so it opens the text field. A form's address is cleared then, while
  // one typed by hand stays. Choosing a form also fills in the action's name if it has none, and
  // leaves a name that is already there.
  function choose(value: string) {
    const link = links.find(({ url }) => url === value)
    setWantsPaste(!link)
    if (link) onChange({ url: link.url, ...(!action.name && { name: link.name }) })
    else if (chosen) onChange({ url: '' })
  }

  const isBooking = action.type === 'scheduling'
  // Sorts without hiding: a scheduling action lists the booking forms first, any other action
  // lists them last.
  const suited = [
    ...links.filter(({ books }) => books === isBooking),
    ...links.filter(({ books }) => books !== isBooking),
  ]
  return (
    <>
      {links.length > 0 && (
        <Select<string | null>
          aria-label="Link to send"
          placeholder="Choose one of your forms"
          options={[
            {
              label: 'Your forms',
              options: suited.map(({ url, name, isPacket, books }) => ({
                value: url,
                'aria-label': name,
                label: (
                  <>
                    {name} {isPacket && <Tag>Packet</Tag>}
                    {books && <Tag>Booking</Tag>}
                  </>
                ),
              })),
            },
            { label: 'Other', options: [{ value: PASTE, label: 'Paste a link…' }] },
          ]}
          value={pastes ? PASTE : (chosen?.url ?? null)}
          onChange={(value) => value && choose(value)}
        />
      )}
      {pastes ? (
        <Input
          aria-label={hint}
          placeholder={hint}
          value={action.url}
          onChange={({ target }) => onChange({ url: target.value })}
        />
      ) : (
        chosen && <Hint>{chosen.url}</Hint>
      )}
    </>
  )
}
