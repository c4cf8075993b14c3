/*
 * Edits a list of words that the parent owns, shown as chips with a field to add more. Only the
 * text being typed is kept here; additions and removals go to onChange as a new array.
 */
import { Button, Input } from 'antd'
import { useState, type FormEvent } from 'react'

import { Chip, Chips } from '#ui/Chips.tsx'

interface TagListProps {
  title: string
  placeholder: string
  items: readonly string[]
  onChange: (items: string[]) => void
}

/** A list of words, each added once. */
export function TagList({ title, placeholder, items, onChange }: TagListProps) {
  const [typed, setTyped] = useState('')

  // Runs for Enter as well as for the button, as both submit the form.
  function add(event: FormEvent) {
    event.preventDefault()
    const item = typed.trim()
    // A blank or repeated word is ignored, and its text stays in the field to be corrected. The
    // comparison is exact, so "Aetna" and "aetna" can both be added.
    if (!item || items.includes(item)) return
    onChange([...items, item])
    setTyped('')
  }
  return (
    <form className="kivo-card kivo-ai-knowledge-tab__card" onSubmit={add}>
      <h4 className="kivo-text-heading">{title}</h4>
      {items.length === 0 && <p className="kivo-text-quiet">None added</p>}
      <Chips label={title}>
        {items.map((item, index) => (
          <Chip key={`${index} ${item}`} value={item} onRemove={() => onChange(items.toSpliced(index, 1))} />
        ))}
      </Chips>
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
