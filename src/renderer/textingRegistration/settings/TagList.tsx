/*
 * Edits a list of words that its parent owns. Just the text being typed is kept here; adding and
 * removing pass a new array to onChange, and the tags change once the parent hands it back as
 * items.
 */
import { Button, Input } from 'antd'
import { useState, type FormEvent } from 'react'

import { XIcon } from '#ui/icons/icons.ts'

interface TagListProps {
  title: string
  placeholder: string
  items: readonly string[]
  onChange: (items: string[]) => void
}

/** A list of words, each added once. */
export function TagList({ title, placeholder, items, onChange }: TagListProps) {
  const [typed, setTyped] = useState('')

  function add(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    const item = typed.trim()
    // With "Fax" in the list, " Fax " is trimmed, found and not added, and the typed text stays
    // for correcting. The comparison is case-sensitive, so "fax" would be added.
    if (!item || items.includes(item)) return
    onChange([...items, item])
    setTyped('')
  }
  // The index in the key keeps it unique even if items arrives with duplicates. The remove buttons
  // need type="button", or they would submit the form.
  return (
    <form className="kivo-card kivo-ai-knowledge-tab__card" onSubmit={add}>
      <h4 className="kivo-card__title">{title}</h4>
      {items.length === 0 && <p className="kivo-card__sub">None added</p>}
      <ul className="kivo-ai-knowledge-tab__tags" aria-label={title}>
        {items.map((item, index) => (
          <li key={`${index} ${item}`}>
            {item}
            <button
              type="button"
              className="kivo-btn-icon"
              aria-label={`Remove ${item}`}
              onClick={() => onChange(items.toSpliced(index, 1))}
            >
              <XIcon size={12} />
            </button>
          </li>
        ))}
      </ul>
      <div className="kivo-ai-knowledge-tab__row">
        <Input
          aria-label={`Add to ${title}`}
          placeholder={placeholder}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <Button htmlType="submit">Add</Button>
      </div>
    </form>
  )
}
