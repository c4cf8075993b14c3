/*
 * Draws the settings navigation from groups that the caller has already filtered. It keeps no
 * state: typing and presses go back through onSearch and onOpen, and the search text decides here
 * how the groups unfold and what Enter does. A press on a group opens the item that groupTarget
 * picks.
 */
import './sset.css'
import { cx } from '#ui/cx.ts'
import { ArrowRightIcon } from '#ui/icons/icons.ts'
import { SearchField } from '#ui/SearchField.tsx'

import { PHONE_LINES } from './settingsCatalogue.ts'
import { groupTarget, type SpineNavGroup } from './settingsSpine.ts'

interface SettingsSpineNavProps {
  groups: SpineNavGroup[]
  current: string | null
  search: string
  onSearch: (text: string) => void
  onOpen: (key: string) => void
}

export function SettingsSpineNav({ groups, current, search, onSearch, onOpen }: SettingsSpineNavProps) {
  const searching = search.trim() !== ''
  // Undefined when nothing matches; Enter then does nothing and the empty message shows.
  const [first] = groups
  return (
    <nav className="kivo-sset__nav" aria-label="Settings">
      <h1>Settings</h1>
      <SearchField
        className="kivo-sset__search"
        label="Search settings"
        value={search}
        onChange={onSearch}
        onPressEnter={() => searching && first && onOpen(groupTarget(first))}
      />
      <ul className="kivo-sset__groups">
        {groups.map((group) => (
          <Group key={group.key} group={group} current={current} searching={searching} onOpen={onOpen} />
        ))}
      </ul>
      {!first && (
        <p className="kivo-sset__none" role="status">
          Nothing matches.
        </p>
      )}
    </nav>
  )
}

type GroupProps = Pick<SettingsSpineNavProps, 'current' | 'onOpen'> & { group: SpineNavGroup; searching: boolean }

function Group({ group, current, searching, onOpen }: GroupProps) {
  const { label, items } = group
  const here = items.some(({ key }) => key === current)
  const several = items.length > 1
  // Without a search, the current group unfolds if it has several items. In a search a lone item
  // shows too, unless it repeats the group's name: "quiet hours" can leave General with just
  // Notifications and unfolds it, while Team with its one item Team stays folded.
  const expanded = searching ? several || items[0]?.label !== label : here && several
  // The mark for the current page sits on the group while it is folded and on the item once it is
  // unfolded, so that it isn't announced twice.
  return (
    <li>
      <button
        type="button"
        className={cx('kivo-sset__group', here && 'is-on', here && !expanded && 'is-current')}
        aria-current={here && !expanded ? 'page' : undefined}
        aria-expanded={several || expanded ? expanded : undefined}
        onClick={() => onOpen(groupTarget(group))}
      >
        {label}
      </button>
      {expanded && (
        <ul className="kivo-sset__items" aria-label={label}>
          {items.map((item) => (
            <li key={item.key}>
              <button
                type="button"
                className={cx('kivo-sset__item', item.key === current && 'is-on')}
                aria-current={item.key === current ? 'page' : undefined}
                onClick={() => onOpen(item.key)}
              >
                {item.label}
                {item.key === PHONE_LINES && <ArrowRightIcon size={14} />}
              </button>
            </li>
          ))}
        </ul>
      )}
    </li>
  )
}
