// Days, times and spans of time in the line dialogs.
import { Input, Select, Tooltip } from 'antd'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { DAY_KEYS } from '#shared/lines/practiceHours.ts'
import { momentOfText, momentText, labelInZone } from '#shared/time/wallClock.ts'
import { capitalize } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Labelled } from '#ui/Field.tsx'
import { InfoIcon } from '#ui/icons/icons.ts'

import { Row } from './FormParts.tsx'

export function DayButtons({ days, onChange }: { days: string[]; onChange: (days: string[]) => void }) {
  return (
    <Row>
      {DAY_KEYS.map((day) => (
        <button
          key={day}
          type="button"
          className="kivo-text-quiet kivo-line-form__day"
          aria-label={capitalize(day)}
          aria-pressed={days.includes(day)}
          onClick={() => onChange(days.includes(day) ? days.filter((one) => one !== day) : [...days, day])}
        >
          {day.charAt(0).toUpperCase()}
        </button>
      ))}
    </Row>
  )
}

interface TimeFieldProps {
  label: string
  /** "HH:MM" */
  value: string
  whenEmpty: string
  onChange: (time: string) => void
}

/** Uncontrolled, because a time that is half typed reads as empty. */
export const TimeField = ({ label, value, whenEmpty, onChange }: TimeFieldProps) => (
  <Input
    type="time"
    step={15 * 60}
    className="kivo-line-form__time"
    aria-label={label}
    defaultValue={value}
    onChange={({ target }) => onChange(target.value || whenEmpty)}
  />
)

/** A date and time on the practice's clock, stored as ISO 8601 or empty. */
export function Moment({ label, value, onChange }: { label: string; value: string; onChange: (iso: string) => void }) {
  const zone = usePracticeZone()
  const at = Date.parse(value)
  const name = labelInZone(label, zone, at)
  return (
    <Labelled label={name}>
      <Input
        // The zone may arrive after the field, which keeps what is half typed to itself.
        key={zone}
        type="datetime-local"
        aria-label={name}
        defaultValue={momentText(at, zone)}
        onChange={({ target }) => onChange(new Date(momentOfText(target.value, zone)).toJSON() ?? '')}
      />
    </Labelled>
  )
}

const COOLDOWNS = [
  { value: 15, label: '15 min' },
  { value: 30, label: '30 min' },
  { value: 60, label: '1 hour' },
  { value: 120, label: '2 hours' },
  { value: 240, label: '4 hours' },
  { value: 1440, label: '24 hours' },
]

interface CooldownRowProps {
  label: string
  tip: string
  minutes: number
  onChange: (minutes: number) => void
}

/** How long the same person gets no second automatic text. */
export const CooldownRow = ({ label, tip, minutes, onChange }: CooldownRowProps) => (
  <Row>
    {label}
    <Select
      aria-label={label}
      popupMatchSelectWidth={false}
      options={COOLDOWNS}
      value={minutes}
      onChange={(chosen: number) => onChange(chosen)}
    />
    <Tooltip title={tip} trigger={['hover', 'focus']}>
      <ActionButton look="icon" aria-label={tip}>
        <InfoIcon size={16} />
      </ActionButton>
    </Tooltip>
  </Row>
)
