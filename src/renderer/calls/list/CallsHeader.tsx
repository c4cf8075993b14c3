/*
 * Draws the head of the calls page: title, line picker, search field and tabs with their counts.
 * It keeps no state: the values come in as props and changes go back through callbacks, so the
 * page decides what a change means.
 */
import { Select } from 'antd'

import { CALLS_TABS, type CallsTab } from '#renderer/calls/model/callList.ts'
import { PracticeBadge } from '#renderer/frame/practice/PracticeBadge.tsx'
import type { KnownLine } from '#shared/lines/lines.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { SearchField } from '#ui/SearchField.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { CALLS_SPINE_COPY, CALLS_TAB_LABEL } from './callsCopy.ts'

interface CallsHeaderProps {
  lines: readonly KnownLine[]
  /**
   * Null stands for all lines.
   */
  lineId: string | null
  onLine: (lineId: string | null) => void
  search: string
  onSearch: (search: string) => void
  tab: CallsTab
  onTab: (tab: CallsTab) => void
  /**
   * A tab without an entry is passed on with an undefined count.
   */
  counts: Partial<Record<CallsTab, number>>
  contactBlocked: boolean
}

export function CallsHeader({
  lines,
  lineId,
  onLine,
  search,
  onSearch,
  tab,
  onTab,
  counts,
  contactBlocked,
}: CallsHeaderProps) {
  const lineOptions = lines.map((line) => ({
    value: line.id,
    label: (
      <span className="kivo-calls-page__label">
        <PracticeBadge />
        {lineLabel(line)}
      </span>
    ),
  }))
  // The dot depends on `contactBlocked` and not on the open tab, so it also shows while other
  // calls are being looked at.
  const tabs = CALLS_TABS.map((value) => ({
    value,
    count: counts[value],
    label: (
      <span className="kivo-calls-page__label">
        {CALLS_TAB_LABEL[value]}
        {value === 'blocked' && contactBlocked && <StatusDot tone="attention" label="A saved contact was blocked" />}
      </span>
    ),
  }))

  // The picker is there only for more than one line. It has a value of its own for all lines,
  // which `onChange` turns back into null. With one line its name stands there instead, and with
  // none the place is empty.
  return (
    <div className="kivo-calls-page__header">
      <div className="kivo-calls-page__head">
        <h1>{CALLS_SPINE_COPY.title}</h1>
        {lines.length > 1 ? (
          <Select
            aria-label="Line"
            size="small"
            variant="borderless"
            placement="bottomRight"
            popupMatchSelectWidth={false}
            virtual={false}
            value={lineId ?? ''}
            options={[{ value: '', label: CALLS_SPINE_COPY.allLines }, ...lineOptions]}
            onChange={(id) => onLine(id || null)}
          />
        ) : (
          <span className="kivo-text-muted">{lines[0]?.display_name}</span>
        )}
      </div>
      {/* Its room is kept on the Blocked tab, so that the tabs don't move under the pointer. */}
      <div className="kivo-calls-page__search">
        {tab !== 'blocked' && <SearchField label={CALLS_SPINE_COPY.search} value={search} onChange={onSearch} />}
      </div>
      <TabBar aria-label="Show" items={tabs} value={tab} onChange={onTab} />
    </div>
  )
}
