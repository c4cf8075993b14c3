/*
 * Draws the results as a listbox with a heading for each group, while the selection and the
 * keyboard stay with the palette. Options are numbered by their place in the flat results array,
 * not within their group, and that number links the active row, its element id and scrolling. The
 * mouse reports back through two callbacks: moving selects, pressing chooses.
 */
import './search.css'
import { useEffect } from 'react'

import { groupBy } from '#shared/values/groupBy.ts'
import {
  ContactCardIcon,
  FaxIcon,
  FormIcon,
  MailStackIcon,
  MessageIcon,
  PersonIcon,
  PhoneIcon,
  PhoneLineIcon,
  PlusIcon,
  SendIcon,
  SettingsIcon,
  WindowIcon,
} from '#ui/icons/icons.ts'

import { GROUP_LABEL, groupOf, type SearchResult } from './searchResult.ts'

const ICONS = {
  page: WindowIcon,
  setting: SettingsIcon,
  form: FormIcon,
  call: PhoneIcon,
  text: MessageIcon,
  'add-line': PlusIcon,
  contact: PersonIcon,
  conversation: MessageIcon,
  link: ContactCardIcon,
  'send-fax': SendIcon,
  'send-newsletter': MailStackIcon,
  'fax-contact': FaxIcon,
}

/**
 * Two results are told apart by id, before their kind is considered, so renaming those ids
 * elsewhere silently brings back the general icon.
 */
function iconFor({ id, kind }: SearchResult) {
  const Icon = id === 'page:faxes' ? FaxIcon : id === 'link:fax-number' ? PhoneLineIcon : ICONS[kind]
  return <Icon size={16} className="kivo-search__icon" />
}

export interface SearchResultsProps {
  id: string
  results: readonly SearchResult[]
  active: number
  onSelect: (result: SearchResult) => void
  onChoose: (result: SearchResult) => void
}

/** The focus stays in the palette's field, which points at the selected option. */
export function SearchResults({ id, results, active, onSelect, onChoose }: SearchResultsProps) {
  // The results are a dependency because the active index can stay at 0 while the rows around it
  // change. With "nearest", a row already in view doesn't move the list.
  useEffect(() => {
    document.getElementById(`${id}-${active}`)?.scrollIntoView({ block: 'nearest' })
  }, [id, active, results])

  const option = (result: SearchResult, index: number) => (
    <div
      key={index}
      id={`${id}-${index}`}
      className="kivo-search__option"
      role="option"
      tabIndex={-1}
      aria-selected={index === active}
      onMouseMove={() => onSelect(result)}
      onMouseDown={(event) => {
        // Stops the press from taking the focus out of the search field. This holds for every
        // button, though just the main one chooses.
        event.preventDefault()
        if (event.button === 0) onChoose(result)
      }}
    >
      {iconFor(result)}
      <span className="kivo-text-cut">{result.label}</span>
      {result.detail && result.detail !== result.label && (
        <span className="kivo-text-cut kivo-search__detail">{result.detail}</span>
      )}
    </div>
  )

  // The flat index is found by object identity: after a group of two, the next group's first row
  // is 2. Results must arrive with their groups together, as searchAll returns them, or the arrow
  // keys would jump about. The empty list is hidden but stays in the document for aria-controls.
  return (
    <div id={id} className="kivo-search__list" role="listbox" aria-label="Results" hidden={results.length === 0}>
      {[...groupBy(results, groupOf)].map(([group, members]) => (
        <div key={group} role="group" aria-labelledby={`${id}-${group}`}>
          <div id={`${id}-${group}`} className="kivo-search__heading" role="presentation">
            {GROUP_LABEL[group]}
          </div>
          {members.map((result) => option(result, results.indexOf(result)))}
        </div>
      ))}
    </div>
  )
}
