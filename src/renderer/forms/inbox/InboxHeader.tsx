/*
 * Draws the head of the inbox: the title with the number of new submissions, the form and tag
 * filters, and the status tabs. It keeps no filter of its own. Each control hands `onFilter` a
 * full copy of the current filter with one field changed, and the parent passes the result back
 * in.
 */
import { Select } from 'antd'
import { useMemo } from 'react'

import { SUBMISSION_STATUSES, type FormsInboxRow } from '#shared/forms/formsInbox.ts'
import { TabBar } from '#ui/TabBar.tsx'

import { FORMS_INBOX_SPINE_COPY as COPY, INBOX_TAB_LABEL } from './inboxCopy.ts'
import { formNames, tabCounts, tagNames, type InboxFilter, type InboxItem } from './inboxItems.ts'

interface InboxHeaderProps {
  rows: FormsInboxRow[] | undefined
  items: InboxItem[]
  hasTabs: boolean
  filter: InboxFilter
  onFilter: (filter: InboxFilter) => void
}

export function InboxHeader({ rows, items, hasTabs, filter, onFilter }: InboxHeaderProps) {
  const counts = useMemo(() => tabCounts(items), [items])
  // Rows that haven’t loaded count as none, which hides both filters. Forms need at least two
  // names to be worth a choice, while a single tag is enough, because it still separates tagged
  // submissions from all of them.
  const [forms, tags] = useMemo(() => [formNames(rows ?? []), tagNames(rows ?? [])] as const, [rows])
  // The spam tab is left out while there is no spam, unless it is the tab being shown. Without
  // that exception, clearing the last spam submission would remove the selected tab from under the
  // user. Only the new tab carries a count; with 3 new and 5 done, just the 3 appears.
  const tabs = SUBMISSION_STATUSES.filter((tab) => tab !== 'spam' || counts.spam > 0 || filter.tab === 'spam').map(
    (value) => ({
      value,
      label: INBOX_TAB_LABEL[value],
      count: value === 'new' ? counts.new : undefined,
    }),
  )

  return (
    <div className="kivo-inbox-page__header" data-tabs={hasTabs}>
      <div className="kivo-inbox-page__head">
        <h1>{COPY.title}</h1>
        {counts.new > 0 && <span>{counts.new} new</span>}
      </div>
      {(forms.length > 1 || tags.length > 0) && (
        <div className="kivo-inbox-page__filters">
          {forms.length > 1 && (
            <Filter
              label="Show forms"
              all={COPY.allForms}
              names={forms}
              value={filter.form}
              onChange={(form) => onFilter({ ...filter, form })}
            />
          )}
          {tags.length > 0 && (
            <Filter
              label="Show tags"
              all={COPY.allTags}
              names={tags}
              value={filter.tag}
              onChange={(tag) => onFilter({ ...filter, tag })}
            />
          )}
        </div>
      )}
      {hasTabs && (
        <TabBar aria-label="Show" items={tabs} value={filter.tab} onChange={(tab) => onFilter({ ...filter, tab })} />
      )}
    </div>
  )
}

interface FilterProps {
  label: string
  all: string
  names: string[]
  value: string | null
  onChange: (value: string | null) => void
}

/**
 * `null` means no filter. The Select can’t offer that as a name, so the first option stands for
 * it: `null` becomes that option’s value on the way in, and a falsy choice becomes `null` again on
 * the way out.
 */
function Filter({ label, all, names, value, onChange }: FilterProps) {
  return (
    <span className="kivo-inbox-page__filter" data-on={value !== null}>
      <Select
        aria-label={label}
        size="small"
        variant="borderless"
        placement="bottomRight"
        popupMatchSelectWidth={false}
        virtual={false}
        value={value ?? ''}
        options={[{ value: '', label: all }, ...names.map((name) => ({ value: name, label: name }))]}
        onChange={(name) => onChange(name || null)}
      />
    </span>
  )
}
