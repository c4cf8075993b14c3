/*
 * Edits the hours a booking step keeps for itself, along with how many clients fit in one time.
 * The config is the single source: switches, time selects and hints are derived from it on each
 * render, and each change sends a whole new config to onChange. OwnHoursFields checks the hours
 * once and gives each DayHours row the problem of its own day. CapacityFields is separate, so the
 * caller can place other content between the two.
 */
import { Select, Switch } from 'antd'

import {
  BOOKING_DAY_NAMES,
  BOOKING_WEEK,
  CAPACITY_OPTIONS,
  capacityOf,
  clockLabel,
  groupHint,
  QUARTER_HOURS,
  rangesFor,
  SHORT_DAY,
  timezoneName,
  timezoneOptions,
  type HoursRange,
} from '#shared/schedule/booking.ts'
import { bookingHoursProblems, setBookingDay, setBookingRange } from '#shared/schedule/bookingStep.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { FieldPair, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ChoiceField, SelectField, SwitchField } from '#ui/panel/PanelFields.tsx'

import {
  addBookingRange,
  ADVANCE_OPTIONS,
  GAP_OPTIONS,
  LENGTH_OPTIONS,
  removeBookingRange,
  type BookingFieldsProps,
} from './bookingProperties.ts'
import { DaysOff } from './DaysOff.tsx'

/**
 * Built once when the module loads and shared by the time selects of all days.
 */
const TIME_OPTIONS = QUARTER_HOURS.map((value) => ({ value, label: clockLabel(value) }))

interface OwnHoursFieldsProps extends BookingFieldsProps {
  practiceZone: string | null
}

export function OwnHoursFields({ config, onChange, practiceZone }: OwnHoursFieldsProps) {
  // One check covers three places: a missing zone, problems keyed by day number, and no open day.
  const problems = bookingHoursProblems(config)
  // Merges a patch into the config of this render, so fields that change together belong in one
  // call.
  const set = (patch: Partial<typeof config>) => onChange({ ...config, ...patch })
  // The hint about the practice's zone needs both zones to be known and different. The earliest
  // booking choice works with strings, so its value is turned back into a number; any stored
  // minimum other than 0 shows as "Next day", and stays as stored until someone chooses.
  return (
    <>
      <SelectField
        label="Time zone"
        placeholder="Choose a time zone"
        error={problems.noZone && 'Choose the time zone of these hours.'}
        options={timezoneOptions(config.timezone)}
        value={config.timezone || undefined}
        onChange={(timezone) => set({ timezone })}
      />
      {practiceZone && config.timezone && config.timezone !== practiceZone && (
        <Hint>
          Your practice is on {timezoneName(practiceZone)}.{' '}
          <LinkButton onClick={() => set({ timezone: practiceZone })}>Use it here too</LinkButton>
        </Hint>
      )}
      <FieldPair>
        <SelectField
          label="Appointment length"
          options={LENGTH_OPTIONS}
          value={config.slot_duration_minutes}
          onChange={(slot_duration_minutes) => set({ slot_duration_minutes })}
        />
        <SelectField
          label="Gap after each"
          options={GAP_OPTIONS}
          value={config.buffer_minutes}
          onChange={(buffer_minutes) => set({ buffer_minutes })}
        />
      </FieldPair>
      <ChoiceField
        label="Earliest booking"
        options={[
          { value: '0', label: 'Same day' },
          { value: '1', label: 'Next day' },
        ]}
        value={config.advance_days_min === 0 ? '0' : '1'}
        onChange={(days) => set({ advance_days_min: Number(days) })}
      />
      <SelectField
        label="How far ahead"
        options={ADVANCE_OPTIONS}
        value={config.advance_days_max}
        onChange={(advance_days_max) => set({ advance_days_max })}
      />
      <Labelled
        label="Days and hours"
        hint="Clients can book in these hours, in this time zone. Times booked on this form aren’t offered, but times taken on your calendars are."
      >
        <ul className="kivo-inspector__days">
          {BOOKING_WEEK.map((day) => (
            <DayHours key={day} day={day} problem={problems.days[day]} config={config} onChange={onChange} />
          ))}
        </ul>
        {problems.none && <ErrorLine>Open at least one day.</ErrorLine>}
      </Labelled>
      <DaysOff config={config} onChange={onChange} />
    </>
  )
}

function DayHours({
  day,
  problem,
  config,
  onChange,
}: BookingFieldsProps & { day: number; problem: string | undefined }) {
  const name = BOOKING_DAY_NAMES[day] ?? ''
  const ranges = rangesFor(config, day)
  // The result of adding a range is worked out before anyone clicks. If it is the very same object
  // as config, nothing was added and the button is disabled, so addBookingRange must not return a
  // fresh copy in that case. Otherwise the click just hands this config up.
  const longer = addBookingRange(config, day)

  // A plain function that returns the select, called once for each end of a range. The patch names
  // just the end that changed. The label is drawn from the stored time itself, so a time that
  // isn't on a quarter hour, such as 09:10, still gets a clock label though no option matches it.
  const time = (index: number, range: HoursRange, field: 'start_time' | 'end_time') => (
    <Select<string>
      size="small"
      aria-label={`${name} ${field === 'start_time' ? 'from' : 'to'}`}
      status={problem ? 'error' : ''}
      showSearch={{ optionFilterProp: 'label' }}
      options={TIME_OPTIONS}
      value={range[field]}
      labelRender={() => clockLabel(range[field])}
      onChange={(value) => onChange(setBookingRange(config, day, index, { [field]: value }))}
    />
  )

  // A day has no open flag of its own here: it is open when it has at least one range, and the
  // switch asks setBookingDay to change that. The remove button needs more than one range, so the
  // last one goes by the switch. The add button stands on the last range only. Ranges are keyed by
  // position, and their times come from the config, not from state in the row.
  return (
    <li className="kivo-inspector__day">
      <Switch
        size="small"
        aria-label={`${name} open for booking`}
        checked={ranges.length > 0}
        onChange={(on) => onChange(setBookingDay(config, day, on))}
      />
      <span>{SHORT_DAY[day]}</span>
      <div>
        {ranges.length === 0 && <Hint>Closed</Hint>}
        {ranges.map((range, index) => (
          <div key={index} className="kivo-inspector__range">
            {time(index, range, 'start_time')}–{time(index, range, 'end_time')}
            {ranges.length > 1 && (
              <ActionButton
                look="icon"
                aria-label={`Remove ${name} ${clockLabel(range.start_time)} to ${clockLabel(range.end_time)}`}
                onClick={() => onChange(removeBookingRange(config, day, index))}
              >
                <XIcon size={14} />
              </ActionButton>
            )}
            {index === ranges.length - 1 && (
              <ActionButton
                look="icon"
                aria-label={`Add more hours on ${name}`}
                title="Add more hours this day"
                disabled={longer === config}
                onClick={() => onChange(longer)}
              >
                <PlusIcon size={14} />
              </ActionButton>
            )}
          </div>
        ))}
        {problem && (
          <ErrorLine>
            {name}: {problem.toLowerCase()}
          </ErrorLine>
        )}
      </div>
    </li>
  )
}

export function CapacityFields({ config, onChange }: BookingFieldsProps) {
  const capacity = capacityOf(config)
  // One client per time is stored by leaving max_per_slot out. Choosing 3 adds max_per_slot: 3;
  // going back to 1 hands up the copy without the key.
  const { max_per_slot: _capacity, ...single } = config
  // A waitlist that is off is stored the same way, as a missing key and not as false. The switch
  // shows on for exactly true.
  const { waitlist_enabled: _waitlist, ...withoutWaitlist } = config
  return (
    <>
      <SelectField
        label="Clients per time"
        hint={capacity > 1 ? groupHint(capacity) : 'One client per time.'}
        options={CAPACITY_OPTIONS}
        value={capacity}
        onChange={(count) => onChange(count > 1 ? { ...single, max_per_slot: count } : single)}
      />
      <SwitchField
        label="Waitlist"
        hint="When a day is full, clients can join the waitlist. You see them in Schedule › Waitlist."
        checked={config.waitlist_enabled === true}
        onChange={(on) => onChange(on ? { ...config, waitlist_enabled: true } : withoutWaitlist)}
      />
    </>
  )
}
