/*
 * Draws the head of the contact list: title and count, the button for a new contact, the search
 * field, the status menu and the tag filter. The filter itself lives in the list model. Each
 * control reads its part from there and calls changeFilter with just that part, which the model
 * merges into the rest. The only state kept here is the search text while a transition runs and
 * whether the tag chooser is open.
 */
import { Checkbox, Popover } from 'antd'

import './contactListHead.css'
import { startTransition, useOptimistic, useRef, useState } from 'react'

import { ChoiceMenu } from '#renderer/contacts/ChoiceMenu.tsx'
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { CONTACT_STATUSES, STATUS_LABEL } from '#shared/clients/contacts.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PlusIcon, TagIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SearchField } from '#ui/SearchField.tsx'

import type { ContactFilter } from './contactRules.ts'
import type { ContactListModel } from './useContactList.ts'

/**
 * 'all' is no contact status, so it is added here and gets its label apart from STATUS_LABEL.
 */
const TABS = ['all', ...CONTACT_STATUSES] as const
const tabLabel = (tab: ContactFilter['tab']) => (tab === 'all' ? COPY.everyone : STATUS_LABEL[tab])

export interface ContactListHeadProps {
  list: ContactListModel
  /**
   * With null, nothing is drawn in its place; 1204 is drawn as "1,204".
   */
  count: number | null
  /** Missing while contacts can't be added. */
  onNew: (() => void) | undefined
}

export function ContactListHead({ list, count, onNew }: ContactListHeadProps) {
  const { filter, changeFilter, counts, knownTags } = list
  // Only the new and the contacted show a count. The counts come from a deferred copy of the
  // contacts, so they can start at 0 and follow the list a moment later.
  const choices = TABS.map((value) => ({
    value,
    label: (
      <>
        {tabLabel(value)}
        {(value === 'new' || value === 'contacted') && (
          <span className="kivo-contact-list-head__count"> {counts[value]}</span>
        )}
      </>
    ),
  }))
  return (
    <div className="kivo-contact-list-head">
      <div className="kivo-contact-list-head__top">
        <h1>{COPY.title}</h1>
        <span className="kivo-contact-list-head__count">{count?.toLocaleString('en-US')}</span>
        {onNew && (
          <ActionButton
            look="square"
            className="kivo-contact-list-head__new"
            aria-label={COPY.newContact}
            title={COPY.newContact}
            onClick={onNew}
          >
            <PlusIcon size={16} />
          </ActionButton>
        )}
      </div>
      <ContactSearch query={filter.query} onChange={(query) => changeFilter({ query })} />
      <div className="kivo-contact-list-head__filters">
        <ChoiceMenu
          label={`Show: ${tabLabel(filter.tab)}`}
          value={filter.tab}
          choices={choices}
          onChoose={(tab) => changeFilter({ tab })}
        >
          {tabLabel(filter.tab)}
        </ChoiceMenu>
        <TagFilter known={knownTags} chosen={filter.tags} onChange={(tags) => changeFilter({ tags })} />
      </div>
    </div>
  )
}

/** Shows a key at once; the page follows in a transition. */
function ContactSearch({ query, onChange }: { query: string; onChange: (query: string) => void }) {
  // The optimistic text holds only while a transition is pending; then the field shows `query`
  // again. So when the filter is reset elsewhere, the field empties without an effect to sync it.
  const [text, showText] = useOptimistic(query)
  return (
    <SearchField
      label="Find a contact"
      placeholder={COPY.search}
      value={text}
      onChange={(value) =>
        startTransition(() => {
          // Both calls belong in the same transition. An optimistic value may only be set inside
          // one, and it lasts until the filter change has been drawn. That change has low
          // priority, so the next key can interrupt the filtering of a long list.
          showText(value)
          onChange(value)
        })
      }
    />
  )
}

interface TagFilterProps {
  known: readonly string[]
  /**
   * A contact has to carry every chosen tag, so each further tick can only narrow the list.
   */
  chosen: readonly string[]
  onChange: (tags: string[]) => void
}

function TagFilter({ known, chosen, onChange }: TagFilterProps) {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  // A chosen tag stays listed after its last contact loses it, so that it can be unticked.
  const tags = [...new Set([...known, ...chosen])]

  // Closing takes the chooser out of the page along with whatever had the focus in it, so the
  // focus goes back to the button.
  function close() {
    setOpen(false)
    button.current?.focus()
  }

  const chooser = (
    <div className="kivo-contact-list-head__tags" role="group" aria-label="Show contacts tagged">
      {tags.map((tag) => (
        <Checkbox
          key={tag}
          checked={chosen.includes(tag)}
          onChange={({ target }) => onChange(target.checked ? [...chosen, tag] : chosen.filter((one) => one !== tag))}
        >
          {tag}
        </Checkbox>
      ))}
      {chosen.length > 0 && (
        <LinkButton
          onClick={() => {
            // The link is drawn only while something is chosen, so it vanishes with this change.
            // Closing as well moves the focus to the button before it is lost.
            onChange([])
            close()
          }}
        >
          Clear
        </LinkButton>
      )}
    </div>
  )
  // Escape is caught on the wrapper, so it works from the button and from the checkboxes alike.
  // The wrapper is also the button's parent, which is where getPopupContainer puts the chooser.
  return (
    // The chooser is placed right after its button, so that Tab reaches it.
    <div className="kivo-contact-list-head__tag-filter" onKeyDown={({ key }) => key === 'Escape' && close()}>
      <Popover
        open={open}
        onOpenChange={setOpen}
        trigger="click"
        placement="bottomLeft"
        arrow={false}
        destroyOnHidden
        getPopupContainer={(trigger) => trigger.parentElement ?? document.body}
        content={tags.length > 0 ? chooser : COPY.noTags}
      >
        <button
          ref={button}
          type="button"
          className="kivo-choice-menu"
          aria-label={chosen.length > 0 ? `Tags: ${chosen.join(', ')}` : 'Filter by tag'}
          aria-expanded={open}
        >
          <TagIcon size={14} />
          {dots(COPY.tags, chosen.length > 0 && String(chosen.length))}
        </button>
      </Popover>
    </div>
  )
}
