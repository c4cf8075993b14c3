// The controls that both layouts place above their grid.
import './controls.css'
import { Dropdown, Select } from 'antd'

import type { PickMoment } from '#renderer/schedule/model/prefills.ts'
import { SCHEDULE_COPY } from '#renderer/schedule/scheduleCopy.ts'
import { reloadSchedule, type Schedule } from '#renderer/schedule/useSchedule.ts'
import { peopleCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { consume } from '#ui/consume.ts'
import { CalendarIcon, ChevronDownIcon, ChevronLeftIcon, ChevronRightIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

/**
 * The values are the view names that the schedule works with, and `as const` keeps them as exact
 * names instead of plain strings.
 */
const VIEWS = [
  { value: 'day', label: 'Day' },
  { value: 'week', label: 'Week' },
] as const

/**
 * Each entry holds the moment passed to `textPicked`, the label and the hint below it.
 */
const MOMENTS: [PickMoment, string, string][] = [
  ['running_late', 'Running late', 'Let them know you’re behind'],
  ['session_update', 'Session update', 'A new video link or room'],
]

interface Props {
  schedule: Schedule
}

export function ViewSwitch({ schedule }: Props) {
  return <SegmentedControl aria-label="View" options={VIEWS} value={schedule.view} onChange={schedule.setView} />
}

/**
 * The spoken labels follow the view, so the same buttons read "Next day" or "Next week".
 */
export function StepButtons({ schedule: { view, step } }: Props) {
  return (
    <span className="kivo-controls__steps">
      <ActionButton look="icon" aria-label={`Previous ${view}`} onClick={() => step(-1)}>
        <ChevronLeftIcon size={16} />
      </ActionButton>
      <ActionButton look="icon" aria-label={`Next ${view}`} onClick={() => step(1)}>
        <ChevronRightIcon size={16} />
      </ActionButton>
    </span>
  )
}

export function CalendarFilter({
  schedule: { calendars, filter, setFilter },
  borderless,
}: Props & { borderless?: true }) {
  // With one calendar there is nothing to filter. But if a filter is still set, the control stays,
  // or there would be no way back to all.
  if (calendars.length < 2 && filter === 'all') return null
  return (
    <Select
      aria-label="Calendars"
      className="kivo-controls__filter"
      {...(borderless && { variant: 'borderless' })}
      popupMatchSelectWidth={false}
      value={filter}
      options={[
        { value: 'all', label: 'All clinicians' },
        ...calendars.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      onChange={setFilter}
    />
  )
}

/**
 * Without its own `onRetry`, a retry reloads the whole schedule. The alert is rendered only while
 * there is a text.
 */
export function LoadNote({ text, onRetry = reloadSchedule }: { text: string | null; onRetry?: () => void }) {
  if (!text) return null
  return (
    <p className="kivo-controls__note" role="alert">
      {text} <LinkButton onClick={onRetry}>{SCHEDULE_COPY.again}</LinkButton>
    </p>
  )
}

export function NoCalendars({ schedule: { emptyCopy, canManage, openSettings } }: Props) {
  // For someone who can't manage the schedule this is false, and the empty state gets no button.
  const action = canManage && <ActionButton onClick={openSettings}>{SCHEDULE_COPY.settings}</ActionButton>
  return <EmptyState icon={<CalendarIcon size={22} />} {...emptyCopy} action={action} />
}

/** The button that starts the selection may be gone with it. The visits follow the bar. */
function takeLostFocus(bar: HTMLElement | null) {
  // The browser moves focus to the body when the focused element goes away. Focus that stands
  // anywhere else is left alone. React calls this with null when the bar unmounts, hence the
  // optional call.
  if (document.activeElement === document.body) bar?.focus({ preventScroll: true })
}

export function SelectBar({ schedule }: Props) {
  const { selecting, pickedCount, stopSelecting, textPicked } = schedule.groupTools
  // Leaving the selection removes the bar, so the next selection mounts it anew and checks the
  // focus again.
  if (!selecting) return null
  const items = MOMENTS.map(([moment, label, hint]) => ({
    key: moment,
    // The menu closes over the moment of its entry; whom to text is known to the schedule, not to
    // this bar.
    onClick: () => textPicked(moment),
    label: (
      <span className="kivo-schedule__lines">
        {label}
        <small>{hint}</small>
      </span>
    ),
  }))
  // The ref is a function outside the component and so stays the same between renders. An inline
  // one would run again on each render and could pull the focus back. The `tabIndex` of -1 lets
  // the section take focus from code without becoming a tab stop. With nobody picked, both the
  // menu and its button are disabled.
  return (
    <section ref={takeLostFocus} tabIndex={-1} className="kivo-controls__select-bar" aria-label="Selected appointments">
      <p role="status">{pickedCount > 0 ? `${pickedCount} selected` : 'Click appointments to select them'}</p>
      <LinkButton onClick={stopSelecting}>Cancel</LinkButton>
      <Dropdown
        menu={{ items, onClick: ({ domEvent }) => consume(domEvent) }}
        trigger={['click']}
        placement="bottomRight"
        disabled={pickedCount === 0}
        autoFocus
      >
        <ActionButton look="filled" aria-haspopup="menu" disabled={pickedCount === 0}>
          Text {pickedCount > 0 ? peopleCount(pickedCount) : 'people'}
          <ChevronDownIcon size={14} />
        </ActionButton>
      </Dropdown>
    </section>
  )
}
