/*
 * Lists the moved voice lines as buttons and hands the clicked item to the parent, which also says
 * by `selectedId` which one is current. It keeps no state of its own.
 */
import './movedAway.css'
import { formatLineNumber } from '#shared/clients/phone.ts'
import type { MovedAwayNumber } from '#shared/lines/portOut.ts'
import { dots } from '#shared/values/words.ts'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { shortDay } from './portOutWords.ts'

export interface MovedAwaySectionProps {
  items: readonly MovedAwayNumber[]
  selectedId?: string
  onOpen: (item: MovedAwayNumber) => void
}

/** The phone lines that moved to another provider, below the others. */
export function MovedAwaySection({ items, selectedId, onOpen }: MovedAwaySectionProps) {
  // Other kinds, such as fax numbers, are dropped before the count, so a practice that moved only
  // a fax number sees no heading over an empty list.
  const lines = items.filter(({ kind }) => kind === 'voice')
  if (lines.length === 0) return null
  return (
    <section aria-label="Moved away">
      <h2 className="kivo-text-caption kivo-moved-away__heading">Moved away</h2>
      {lines.map((item) => (
        <button
          key={item.id}
          type="button"
          className="kivo-text-quiet kivo-moved-away__row"
          aria-current={item.id === selectedId ? 'page' : undefined}
          onClick={() => onOpen(item)}
        >
          <b>{item.displayName || 'Line'}</b>
          <span>
            <PhoneDigits>{formatLineNumber(item.number)}</PhoneDigits>
          </span>
          <span>{dots(`Moved ${shortDay(item.movedAwayAt)}`, 'history kept')}</span>
        </button>
      ))}
    </section>
  )
}
