/*
 * Asks for a link's name, address and occasion, and hands back a complete LinkAction. What is
 * typed stays in local state until Save, so cancelling changes nothing. Save works on the trimmed
 * texts and stays disabled until all three are filled and the address passes isLink.
 */
import { Input } from 'antd'
import { useState } from 'react'

import type { LinkAction } from '#shared/practice/receptionist.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

const FIELDS = [
  { name: 'name', label: 'Name', max: 60, placeholder: 'e.g. Directions' },
  { name: 'url', label: 'Link', max: 2000, placeholder: 'https://' },
  { name: 'description', label: 'When to send it', max: 160, placeholder: 'e.g. When someone asks where you are' },
] as const

/**
 * Needs the lowercase https prefix, then at least one character, a dot and one more, so a bare
 * host without a dot fails.
 */
const isLink = (text: string) => /^https:\/\/\S+\.\S/.test(text)

const newId = () => `action_${Date.now()}`

export interface LinkModalProps {
  link: LinkAction | 'new'
  onCancel: () => void
  onSave: (link: LinkAction) => void
}

/** Mounted while it is open. */
export function LinkModal({ link, onCancel, onSave }: LinkModalProps) {
  const existing = link === 'new' ? null : link
  const [typed, setTyped] = useState({
    name: existing?.name ?? '',
    url: existing?.url ?? '',
    description: existing?.description ?? '',
  })
  const [name, url, description] = [typed.name.trim(), typed.url.trim(), typed.description.trim()]

  // The order of the spread matters: an existing link's id and type replace the fresh ones, so the
  // caller updates it instead of adding a second. The typed texts then replace its old ones, and
  // enabled comes last, so a link stored as off is turned on.
  const save = () => onSave({ id: newId(), type: 'custom', ...existing, name, url, description, enabled: true })

  return (
    <Dialog
      title={existing ? 'Change link' : 'Add a link'}
      onClose={onCancel}
      action={{ label: 'Save', disabled: !name || !isLink(url) || !description, onClick: save }}
    >
      <Fields>
        {FIELDS.map((field) => (
          <Field
            key={field.name}
            label={field.label}
            error={field.name === 'url' && !!url && !isLink(url) && 'Use a link that starts with https://'}
          >
            {(control) => (
              <Input
                {...control}
                autoFocus={field.name === 'name'}
                maxLength={field.max}
                placeholder={field.placeholder}
                value={typed[field.name]}
                onChange={({ target }) => setTyped({ ...typed, [field.name]: target.value })}
              />
            )}
          </Field>
        ))}
      </Fields>
    </Dialog>
  )
}
