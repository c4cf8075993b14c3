import { ActionButton } from '#ui/ActionButton.tsx'
import { PhoneIcon, SearchIcon } from '#ui/icons/icons.ts'

import { acceleratorWords } from './accelerators.ts'

export interface ShellHeaderProps {
  keys: { search: string; call: string }
  onSearch: () => void
  onCall: () => void
}

export const ShellHeader = ({ keys, onSearch, onCall }: ShellHeaderProps) => (
  <header className="kivo-shell__header">
    <button type="button" className="kivo-shell__search" onClick={onSearch}>
      <SearchIcon size={16} />
      <span className="kivo-shell__search-text">Search</span>
      <kbd className="kivo-shell__keys">{acceleratorWords(keys.search)}</kbd>
    </button>
    <ActionButton title={acceleratorWords(keys.call)} onClick={onCall}>
      <PhoneIcon size={16} />
      Call
    </ActionButton>
  </header>
)
