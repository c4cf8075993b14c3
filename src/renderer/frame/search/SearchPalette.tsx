/*
 * Shows a dialog with one search field and turns what is typed into a ranked list to act on. The
 * query and the loaded lists go through searchAll, and its flat result array is what the keyboard,
 * the list and the spoken summary all work from. The selection is kept as a result id and turned
 * into an index at each render. Choosing a result, by Enter or by mouse, closes the dialog and
 * then navigates or opens the dialer or the fax form.
 */
import './search.css'
import { useEffect, useId, useMemo, useState, type KeyboardEvent } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useFeeds } from '#renderer/data/practice/useFeeds.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { openDialer, textsPath } from '#renderer/frame/shell/navigation.ts'
import { arrowIndex } from '#ui/arrowIndex.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { SearchIcon } from '#ui/icons/icons.ts'
import { loadErrorCopy } from '#ui/states/stateCopy.ts'

import { searchAll } from './searchAll.ts'
import { resultsAnnouncement, type SearchResult } from './searchResult.ts'
import { SearchResults } from './SearchResults.tsx'
import { useSearchData } from './useSearchData.ts'

const FIELD_LABEL = 'Search pages, contacts, forms and settings'
/**
 * These move the selection in the list, so Home and End are taken from the text field, while the
 * left and right arrows still move its caret.
 */
const LIST_KEYS = ['ArrowDown', 'ArrowUp', 'Home', 'End']
/** Keeps a screen reader from being flooded while someone types. */
const ANNOUNCE_AFTER_MS = 400

/**
 * A change of text restarts the wait, so a burst of typing is announced once, with its last
 * result. The paragraph is there from the first render, still empty, because screen readers report
 * changes inside a live region that already exists.
 */
function Announcement({ text }: { text: string }) {
  const [announced, setAnnounced] = useState('')
  useEffect(() => {
    const timer = window.setTimeout(() => setAnnounced(text), ANNOUNCE_AFTER_MS)
    return () => window.clearTimeout(timer)
  }, [text])
  return (
    <p className="kivo-spoken" role="status" aria-live="polite" aria-atomic>
      {announced}
    </p>
  )
}

/**
 * One id ties the pieces together: the title, the listbox and the options all derive theirs from
 * it.
 */
export function SearchPalette(props: PartProps['SearchPalette']) {
  const id = useId()
  const title = <span id={`${id}-title`}>Search and actions</span>
  return (
    <Dialog className="kivo-search" title={title} width={560} closeButton={false} instant onClose={props.onClose}>
      <Search id={id} {...props} />
    </Dialog>
  )
}

/** Holds the state below the dialog, so that a key press doesn't render the dialog again. */
function Search({ id, routes, sources, onClose, ...shell }: PartProps['SearchPalette'] & { id: string }) {
  const [query, setQuery] = useState('')
  // By id, so that a list that arrives late can't put someone else under the selection.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const { data, loading, incomplete } = useSearchData(sources, shell)
  const { readsHistory } = useFeeds()
  // Adding lines, moving numbers and sending newsletters need both an admin and the practice
  // scope.
  const manages = kivoConfig.practiceScope && shell.admin

  // Moving the selection doesn't search again, since the selected id isn't a dependency.
  const results = useMemo(() => {
    const hasNewsletters = routes.some((route) => route.id === 'forms-newsletters') && data.newNewsletterPath !== null
    const rights = { canAddLine: manages, canMoveNumber: manages, canSendNewsletter: manages && hasNewsletters }
    return searchAll(query, { ...data, ...rights, routes })
  }, [query, data, routes, manages])
  // With nothing selected, or a selected result that has left the list, findIndex gives -1 and the
  // first row becomes active. An empty list gives 0 as well, so results[active] may be undefined.
  const active = Math.max(
    0,
    results.findIndex((result) => result.id === selectedId),
  )

  const openContact = ({ path, phone }: { path?: string | undefined; phone: string }) =>
    path ? shell.onNavigate(path) : shell.onOpenContact(phone)

  function choose(result: SearchResult) {
    // Closed first: a conversation that opens at once takes the keyboard, and this dialog would take it back.
    onClose()
    // Contacts come before the path check because their path is optional: without one they open by
    // phone number. Any other result with a path simply navigates, which leaves sending a fax,
    // calling and texting.
    if (result.kind === 'contact') openContact(result)
    else if ('path' in result) shell.onNavigate(result.path)
    else if (result.kind === 'send-fax') data.fax?.openSendFax()
    else if (result.kind === 'call') openDialer(result.phone)
    else shell.onNavigate(textsPath(result.phone, null))
  }

  function onKeyDown(event: KeyboardEvent) {
    // Neither this dialog nor one below it may close on an Escape that only ends an input method's composition.
    if (event.key === 'Escape') event.stopPropagation()
    // During composition Enter and the arrows belong to the input method, so they must neither
    // choose nor move.
    if (event.nativeEvent.isComposing) return
    const selected = results[active]
    if (event.key === 'Escape') {
      event.preventDefault()
      onClose()
    } else if (selected && event.key === 'Enter') {
      event.preventDefault()
      choose(selected)
    } else if (selected && LIST_KEYS.includes(event.key)) {
      // When arrowIndex gives no index the current row stays. The row is stored by id even if it
      // was active only by default.
      setSelectedId(results[arrowIndex(event, active, results.length) ?? active]?.id ?? null)
    }
  }

  // The option ids that aria-activedescendant points to are built from the same id and index in
  // SearchResults, so both must change together. While lists are loading and nothing matches yet,
  // the announcement is blank, so "no matches" isn't spoken too early.
  return (
    <>
      <div className="kivo-search__field">
        <SearchIcon size={16} />
        <input
          className="kivo-search__input"
          role="combobox"
          aria-label={FIELD_LABEL}
          aria-describedby={`${id}-title`}
          aria-autocomplete="list"
          aria-expanded={results.length > 0}
          aria-controls={id}
          aria-activedescendant={results.length > 0 ? `${id}-${active}` : undefined}
          placeholder={FIELD_LABEL}
          autoComplete="off"
          spellCheck={false}
          autoFocus
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            // A new query starts again at its best result instead of following the old selection
            // down the list.
            setSelectedId(null)
          }}
          onKeyDown={onKeyDown}
        />
        <kbd className="kivo-text-caption kivo-search__key">esc</kbd>
      </div>
      <SearchResults
        id={id}
        results={results}
        active={active}
        onSelect={(result) => setSelectedId(result.id)}
        onChoose={choose}
      />
      {results.length === 0 && (
        <p className="kivo-search__empty">{loading ? 'Searching…' : 'No matches. Try a name, a number or a page.'}</p>
      )}
      {incomplete && query.trim() && (
        <p className="kivo-search__note">Some lists couldn’t load, so results may be missing.</p>
      )}
      {readsHistory && query.trim() && <p className="kivo-search__note">{loadErrorCopy('texts').filling}</p>}
      <Announcement text={loading && results.length === 0 ? '' : resultsAnnouncement(query, results)} />
    </>
  )
}
