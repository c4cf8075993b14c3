/*
 * Shows a contact's tags as removable chips and adds new ones through a text field with
 * suggestions. Typed text and picked suggestions both end in add, which drops blanks and tags the
 * contact already has. Adding and removing share one action, keyed by tag, so only the chip
 * concerned looks busy.
 */
import { AutoComplete, Input } from 'antd'
import { useRef, type KeyboardEvent } from 'react'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { hasTag } from '#renderer/contacts/list/contactRules.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { TAG_LENGTH, TAGS_MAX, type PersonRecord } from '#shared/clients/contacts.ts'
import { searchFor } from '#shared/values/words.ts'
import { Chip, Chips } from '#ui/Chips.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock } from './AboutBlock.tsx'
import { useEditor } from './useEditor.ts'

export interface TagsProps {
  contact: PersonRecord
  knownTags: readonly string[]
  /**
   * Takes a function instead of a finished list, so the caller can apply the edit to the newest
   * tags rather than to those on screen at the click.
   */
  onChange: (edit: (tags: string[]) => string[]) => Promise<void>
}

export function Tags({ contact, knownTags, onChange }: TagsProps) {
  // Null hides the field, while an empty string is an open field with nothing typed.
  const { draft, setDraft, refocus, close } = useEditor<string>()
  /** Whether Enter picks the highlighted suggestion rather than the typed text. */
  const browsing = useRef(false)
  // With keep the tag goes to the end, without it the exact text is filtered out: removing "VIP"
  // from "VIP" and "Mornings" leaves "Mornings".
  const change = useAction(
    (tag: string, keep: boolean) => onChange((tags) => (keep ? [...tags, tag] : tags.filter((one) => one !== tag))),
    { check: ['contacts'], inline: true, failure: COPY.saveFailed, keyOf: (tag) => tag },
  )
  const matches = searchFor(draft ?? '')
  const suggestions = knownTags.filter((tag) => !hasTag(contact, tag) && matches([tag]))

  function add(text: string) {
    const tag = text.trim()
    close()
    if (tag && !hasTag(contact, tag)) change.run(tag, true)
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, nativeEvent } = event
    // While an input method is composing, Enter confirms characters and must not add a
    // half-written tag.
    if (nativeEvent.isComposing) return
    if (key === 'Escape') close()
    // An arrow key starts browsing if there are suggestions, and any other key but Enter ends it.
    // So ArrowDown then Enter leaves the choice to AutoComplete, while ArrowDown, a letter and
    // Enter adds the typed text.
    if (key !== 'Enter') return void (browsing.current = suggestions.length > 0 && /^Arrow(Up|Down)$/.test(key))
    // Otherwise the same key press would click the button that gets the focus next.
    event.preventDefault()
    if (!browsing.current) add(draft ?? '')
  }

  return (
    <AboutBlock label={COPY.tags} error={change.error}>
      {contact.tags.length > 0 && (
        <Chips>
          {contact.tags.map((tag) => (
            <Chip
              key={tag}
              value={tag}
              removeLabel={`Remove tag ${tag}`}
              busy={change.isBusy(tag)}
              onRemove={() => change.run(tag, false)}
            />
          ))}
        </Chips>
      )}
      {draft === null ? (
        <AboutActions>
          {contact.tags.length < TAGS_MAX && (
            <LinkButton autoFocus={refocus} onClick={() => setDraft('')}>
              Add a tag
            </LinkButton>
          )}
        </AboutActions>
      ) : (
        <AutoComplete
          autoFocus
          defaultOpen
          value={draft}
          options={suggestions.map((value) => ({ value }))}
          showSearch={{ onSearch: setDraft }}
          onSelect={add}
          onBlur={() => draft.trim() || setDraft(null)}
        >
          <Input aria-label="New tag" placeholder="Tag" maxLength={TAG_LENGTH} onKeyDown={onKeyDown} />
        </AutoComplete>
      )}
    </AboutBlock>
  )
}
