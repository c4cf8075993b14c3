/*
 * Draws the bar above the page: the search button, the practice's clock and the call button. It
 * holds no state; both buttons only call back to the shell, which passes the same actions to its
 * keyboard shortcuts.
 */
import { memo } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { otherClock } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PhoneIcon, SearchIcon } from '#ui/icons/icons.ts'
import { useNow } from '#ui/useNow.ts'

import { acceleratorWords } from './accelerators.ts'

export interface ShellHeaderProps {
  /**
   * Written as accelerators and turned into words only for display: "CmdOrCtrl+K" reads "Ctrl+K",
   * or "⌘K" on a Mac.
   */
  keys: { search: string; call: string }
  onSearch: () => void
  onCall: () => void
}

/** For whoever works from another time zone: clients who get a call or a text now go by this clock. */
const PracticeClock = memo(function PracticeClock() {
  // The time is read in here, so a tick draws this span again and not the whole header. An empty
  // result draws nothing.
  const time = otherClock(useNow().getTime(), usePracticeZone())
  return time && <span className="kivo-text-quiet kivo-shell__practice-clock">{time} at your practice</span>
})

export const ShellHeader = ({ keys, onSearch, onCall }: ShellHeaderProps) => (
  <header className="kivo-shell__header">
    <button type="button" className="kivo-shell__search" onClick={onSearch}>
      <SearchIcon size={16} />
      <span className="kivo-shell__search-text">Search</span>
      <kbd className="kivo-shell__keys">{acceleratorWords(keys.search)}</kbd>
    </button>
    <PracticeClock />
    <ActionButton title={acceleratorWords(keys.call)} onClick={onCall}>
      <PhoneIcon size={16} />
      Call
    </ActionButton>
  </header>
)
