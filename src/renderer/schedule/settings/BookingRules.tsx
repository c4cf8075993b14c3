/*
 * Shows one calendar’s booking rules as selects and a waitlist switch. It keeps no state: values
 * come from config and calendar, and a choice goes up to the parent. Config fields leave through
 * onChange, one field at a time. The alert line isn’t part of config, so it has a callback of its
 * own.
 */
import { Select, Switch } from 'antd'

import type { Calendar, NamedCalendar } from '#renderer/schedule/calendars.ts'
import {
  ADVANCE_MAX,
  BUFFERS,
  CAPACITY_OPTIONS,
  capacityOf,
  groupHint,
  SLOT_LENGTHS,
  type SchedulingConfig,
} from '#shared/schedule/booking.ts'

import { SettingsCard } from './SettingsCard.tsx'

const minutes = (value: number) => ({ value, label: `${value} minutes` })
const daysAhead = (value: number) => ({ value, label: `${value} days ahead` })

const LENGTH = SLOT_LENGTHS.map(minutes)
const EARLIEST = [
  { value: 0, label: 'Same day' },
  { value: 1, label: 'Next day' },
]
const LATEST = ADVANCE_MAX.map(daysAhead)
/**
 * Zero gets words instead of “0 minutes”. Other gaps read like the lengths, so 15 would be “15
 * minutes”.
 */
const GAP = BUFFERS.map((value) => (value === 0 ? { value, label: 'No gap' } : minutes(value)))

/**
 * Each row holds a label, the config field, the usual options, and the function that words a
 * stored value outside those options. The const assertion keeps the field names literal, so
 * config[field] has the type of that field.
 */
const RULES = [
  ['Appointment length', 'slot_duration_minutes', LENGTH, minutes],
  ['Earliest booking', 'advance_days_min', EARLIEST, daysAhead],
  ['Latest booking', 'advance_days_max', LATEST, daysAhead],
  ['Gap between appointments', 'buffer_minutes', GAP, minutes],
] as const

interface BookingRulesProps {
  calendar: Calendar
  config: SchedulingConfig
  lines: readonly NamedCalendar[]
  disabled: boolean
  onChange: (fields: Partial<SchedulingConfig>) => void
  /**
   * Null stands for the calendar’s own line.
   */
  onAlertLine: (lineId: string | null) => void
}

export function BookingRules({ calendar, config, lines, disabled, onChange, onAlertLine }: BookingRulesProps) {
  const capacity = capacityOf(config)
  // Null becomes the calendar’s own id, because the select needs a real value to show. The change
  // handler below turns that id back into null, and the two must stay in step.
  const alertLine = calendar.notifyLineId ?? calendar.id
  const alertLines = lines.map(({ id, name }) => ({
    value: id,
    label: id === calendar.id ? `This line (${name})` : name,
  }))
  // The stored line may be gone from the list. Without an option of its own, the select would show
  // its bare id.
  if (!lines.some(({ id }) => id === alertLine)) alertLines.push({ value: alertLine, label: 'A line that was removed' })

  // A stored value that isn’t among the usual options is added at the end. If 25 minutes isn’t
  // offered but is stored, the select reads “25 minutes” and not a bare 25, and the value stays
  // until someone picks another. The group hint needs a capacity above 1. A waitlist setting that
  // is absent shows as off.
  return (
    <SettingsCard title="Booking rules">
      {RULES.map(([label, field, options, optionFor]) => (
        <Rule
          key={field}
          label={label}
          disabled={disabled}
          value={config[field]}
          options={
            options.some(({ value }) => value === config[field]) ? options : [...options, optionFor(config[field])]
          }
          onChange={(value) => onChange({ [field]: value })}
        />
      ))}
      <Rule
        label="Clients per time"
        hint={capacity > 1 && groupHint(capacity)}
        disabled={disabled}
        value={capacity}
        options={CAPACITY_OPTIONS}
        onChange={(max_per_slot) => onChange({ max_per_slot })}
      />
      <div className="kivo-schedule__field">
        <div className="kivo-schedule__between">
          <p className="kivo-schedule__label">Waitlist</p>
          <Switch
            aria-label="Waitlist"
            disabled={disabled}
            checked={config.waitlist_enabled === true}
            onChange={(waitlist_enabled) => onChange({ waitlist_enabled })}
          />
        </div>
        <p className="kivo-schedule__hint">
          When a day is full, clients can join the waitlist on your booking page, and callers through the AI
          receptionist.
        </p>
      </div>
      <Rule
        label="Booking alerts go to"
        disabled={disabled}
        value={alertLine}
        options={alertLines}
        onChange={(id) => onAlertLine(id === calendar.id ? null : id)}
      />
    </SettingsCard>
  )
}

/**
 * One type runs through value, options and onChange, so a row of numbers hands back a number and
 * the alert line a string.
 */
interface RuleProps<Value> {
  label: string
  hint?: string | false
  disabled: boolean
  value: Value
  options: { value: Value; label: string }[]
  onChange: (value: Value) => void
}

/**
 * The label and hint are taken out, and the rest goes to the select as it is. The visible label is
 * a plain paragraph, so the select needs the same words as its aria-label.
 */
function Rule<Value extends string | number>({ label, hint, ...select }: RuleProps<Value>) {
  return (
    <div className="kivo-schedule__field">
      <p className="kivo-schedule__label">{label}</p>
      <Select aria-label={label} {...select} />
      {hint && <p className="kivo-schedule__hint">{hint}</p>}
    </div>
  )
}
