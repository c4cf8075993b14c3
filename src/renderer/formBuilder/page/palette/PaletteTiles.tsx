/*
 * Shows the palette's items as tiles in groups, narrowed by a search field. A click adds the item
 * through onAdd, and a pointer press goes to onItemDown, where a drag can begin. The search text
 * lives here, while the groups are memoized so that a render of the page around them needn't draw
 * the tiles again.
 */
import { memo, useId, useMemo, useRef, useState } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { GripVerticalIcon, XIcon } from '#ui/icons/icons.ts'
import { useRowStops } from '#ui/list/useRowStops.ts'
import { SearchField } from '#ui/SearchField.tsx'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { filterPalette, PALETTE_ICONS, type PaletteGroup } from './palette.ts'
import type { PaletteProps } from './paletteProps.ts'
import { paletteTip } from './sidePanels.ts'

type TileProps = Pick<PaletteProps, 'onAdd' | 'onItemDown' | 'draggingKey'>

/**
 * Memo compares the props by identity, so the group and both handlers must stay the same objects
 * between renders. A changed draggingKey does render the groups again, which marks the lifted
 * tile.
 */
const Group = memo(function Group({ group, draggingKey, onAdd, onItemDown }: TileProps & { group: PaletteGroup }) {
  const titleId = useId()
  return (
    <section aria-labelledby={titleId}>
      <h3 id={titleId} className="kivo-text-caption kivo-builder__group-title">
        {group.title}
      </h3>
      <ul className="kivo-builder__types">
        {group.items.map((item) => {
          // The capital is needed: JSX reads a lower-case name as an HTML tag.
          const Icon = PALETTE_ICONS[item.icon]
          return (
            <li key={item.key}>
              <button
                type="button"
                className={cx('kivo-builder__type', item.key === draggingKey && 'kivo-builder__type--lifted')}
                title={item.label}
                aria-label={`${item.label}. Click or press Enter to add, or drag onto the form.`}
                aria-roledescription="draggable item"
                onPointerDown={(event) => onItemDown(item, event)}
                onClick={() => onAdd(item)}
              >
                <Icon size={16} />
                <span className="kivo-flow-grow">{item.label}</span>
                <GripVerticalIcon size={14} />
              </button>
            </li>
          )
        })}
      </ul>
    </section>
  )
})

export function PaletteTiles({ draggingKey, hasTip, ...handlers }: TileProps & { hasTip: boolean }) {
  const [query, setQuery] = useState('')
  // Empty until the tip is dismissed; the button below stores "done", and the tip goes.
  const tip = useStore(paletteTip)
  // The filter builds new group objects at each call. Without useMemo, a render with the same
  // query would defeat the memo on Group.
  const groups = useMemo(() => filterPalette(query), [query])
  // A handler with a new identity at each render would make the memoized groups draw again.
  const onAdd = useStableCallback(handlers.onAdd)
  const onItemDown = useStableCallback(handlers.onItemDown)
  const list = useRef<HTMLDivElement>(null)
  const stops = useRowStops(list, '.kivo-builder__types > li')
  return (
    <>
      <SearchField label="Find a question type" value={query} onChange={setQuery} />
      {hasTip && !tip && (
        <p className="kivo-builder__tip">
          Click to add, or drag onto the form.
          <ActionButton look="icon" aria-label="Hide this tip" onClick={() => paletteTip.set('done')}>
            <XIcon size={14} />
          </ActionButton>
        </p>
      )}
      <div ref={list} className="kivo-builder__groups" {...stops}>
        {groups.map((group) => (
          <Group key={group.title} {...{ group, draggingKey, onAdd, onItemDown }} />
        ))}
      </div>
      {groups.length === 0 && (
        <p className="kivo-text-quiet" role="status">
          No question type matches.
        </p>
      )}
    </>
  )
}
