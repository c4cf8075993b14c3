/*
 * Edits where a booking step gets its hours: from its own settings or from the calendar of a line.
 * The config decides which, through linkedCalendarId, and choosing a calendar sends a config made
 * by linkToCalendar to onChange, after which the linked view renders. The calendars come from the
 * booking prop, which may still be loading or incomplete, and both views take care not to present
 * that as an empty or missing calendar. The page options appear in either view.
 */
import { useState, type ComponentProps } from 'react'

import { AddedDaysOff } from '#renderer/data/needs/AddedDaysOff.tsx'
import type { BuilderBooking } from '#renderer/formBuilder/page/panelProps.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import {
  calendarHoursLine,
  calendarRulesLine,
  hasWaitlist,
  linkedCalendarId,
  linkToCalendar,
  type BookingCalendar,
} from '#shared/schedule/bookingStep.ts'
import { dots } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SelectField } from '#ui/panel/PanelFields.tsx'

import { BookingPageOptions } from './BookingPageOptions.tsx'
import { bookingSettingsPath, linkedCapacityLine, type BookingFieldsProps } from './bookingProperties.ts'
import { CapacityFields, OwnHoursFields } from './OwnHoursFields.tsx'

interface BookingStepFieldsProps extends BookingFieldsProps {
  booking: BuilderBooking
}

/**
 * Without a line id this asks for the general settings path, with one for the path of that line.
 */
const openSettings = (lineId?: string) => navigateTo(bookingSettingsPath(lineId))

/** The step either has hours of its own or offers those of a line's calendar. */
export function BookingStepFields({ config, onChange, booking }: BookingStepFieldsProps) {
  const { calendars, linkSupported, incomplete } = booking
  const linkedId = linkedCalendarId(config)
  // There is no setter, so this keeps the config from when the component mounted. AddedDaysOff
  // gets its blocked dates as the state before and the current ones as the state after. It stands
  // above the early return because hooks must run in the same order on each render.
  const [opened] = useState(config)
  if (linkedId) {
    return (
      <>
        <LinkedCalendar config={config} onChange={onChange} booking={booking} linkedId={linkedId} />
        <BookingPageOptions config={config} onChange={onChange} />
      </>
    )
  }
  // Until the calendars have arrived, or when linking isn't supported, the list is empty and the
  // offer to link stays hidden. The hint about setting up a line needs more: a list that has
  // loaded, is empty and is not incomplete. Otherwise a failed load would read as having no
  // calendars.
  const choices = linkSupported && calendars ? calendars : []
  return (
    <>
      {choices.length > 0 && (
        <div className="kivo-inspector__note">
          <strong>This form has its own hours</strong>
          <p>
            Use a calendar’s hours so this page, the AI receptionist and your Schedule offer the same times, and
            bookings land on that calendar.
          </p>
          <CalendarChoice
            label="Use a calendar’s hours"
            value={null}
            calendars={choices}
            onChoose={(calendar) => onChange(linkToCalendar(config, calendar))}
          />
        </div>
      )}
      {linkSupported && calendars?.length === 0 && !incomplete && (
        <Hint>
          To use a calendar’s hours instead, set up booking for a line in{' '}
          <LinkButton onClick={() => openSettings()}>Booking settings</LinkButton>.
        </Hint>
      )}
      <OwnHoursFields config={config} onChange={onChange} practiceZone={booking.timezone} />
      <AddedDaysOff
        of={{ kind: 'pageTimeOff', formName: booking.formName }}
        before={opened.blocked_dates}
        days={config.blocked_dates}
      />
      <CapacityFields config={config} onChange={onChange} />
      <BookingPageOptions config={config} onChange={onChange} />
    </>
  )
}

/**
 * The options and the change handler are left out of the select's props because CalendarChoice
 * builds both from the calendars.
 */
type CalendarChoiceProps = Omit<ComponentProps<typeof SelectField<string>>, 'options' | 'onChange'> & {
  calendars: readonly BookingCalendar[]
  onChoose: (calendar: BookingCalendar) => void
}

/**
 * The caller's props are spread after the placeholder and before the options, so a caller can
 * replace the wording but not the list or the handler. Calendars with booking off stay selectable
 * and are marked in their label.
 */
const CalendarChoice = ({ calendars, onChoose, ...field }: CalendarChoiceProps) => (
  <SelectField
    placeholder="Choose a calendar"
    {...field}
    options={calendars.map(({ lineId, name, enabled }) => ({
      value: lineId,
      label: enabled ? name : `${name} (booking off)`,
    }))}
    onChange={(id) => {
      // The select reports a line id, while linkToCalendar takes the whole calendar, so it is
      // looked up again. An id that isn't in the list is ignored.
      const chosen = calendars.find(({ lineId }) => lineId === id)
      if (chosen) onChoose(chosen)
    }}
  />
)

interface LinkedCalendarProps extends BookingStepFieldsProps {
  linkedId: string
}

function LinkedCalendar({ config, onChange, booking, linkedId }: LinkedCalendarProps) {
  const { calendars, incomplete, reload } = booking
  // Stays undefined while loading, after an incomplete load that lacks this calendar, or when the
  // line is no longer in the list. The flags below tell these cases apart.
  const calendar = calendars?.find(({ lineId }) => lineId === linkedId)
  // An incomplete result ends the loading state even without a list, so the retry line can show.
  const isLoading = !calendars && !incomplete
  // A calendar that isn't found is called no longer set up only once loading is over and the
  // result is complete; an incomplete one offers a retry instead. The facts need a found calendar.
  // The form keeps a waitlist setting of its own, so a difference from the calendar's is pointed
  // out, and "Change it" runs the same calendar through linkToCalendar again.
  return (
    <>
      <CalendarChoice
        label="Calendar"
        placeholder={isLoading ? 'Loading calendars…' : 'Choose a calendar'}
        loading={isLoading}
        error={
          !calendar && !isLoading && !incomplete && 'This calendar isn’t set up for booking any more. Choose another.'
        }
        calendars={calendars ?? []}
        value={calendar?.lineId}
        onChoose={(chosen) => onChange(linkToCalendar(config, chosen))}
      />
      {!calendar && incomplete && (
        <ErrorLine>
          This step’s calendar couldn’t be loaded. <LinkButton onClick={reload}>Try again</LinkButton>
        </ErrorLine>
      )}
      {calendar && (
        <dl className="kivo-inspector__facts">
          <dt>Hours</dt>
          <dd>
            {calendarHoursLine(calendar)}
            <Hint>
              {dots(
                calendar.hoursSource === 'practice' ? 'Practice hours' : 'This calendar’s own hours',
                calendarRulesLine(calendar),
                'from Booking settings',
              )}
            </Hint>
            {!calendar.enabled && (
              <ErrorLine>Booking is off for this calendar, so the page offers no times until it’s turned on.</ErrorLine>
            )}
            <LinkButton onClick={() => openSettings(calendar.lineId)}>Change in Booking settings</LinkButton>
          </dd>
          <dt>Clients per time and waitlist</dt>
          <dd>
            {linkedCapacityLine(calendar.config)}
            <Hint>From this calendar’s Booking settings</Hint>
            {hasWaitlist(config) !== hasWaitlist(calendar.config) && (
              <Hint>
                On this form, the waitlist is still {hasWaitlist(config) ? 'on' : 'off'}.{' '}
                <LinkButton onClick={() => onChange(linkToCalendar(config, calendar))}>Change it</LinkButton>
              </Hint>
            )}
          </dd>
        </dl>
      )}
      <Hint>
        Clients see this calendar’s open times. Their bookings go on it, so the AI receptionist and your Schedule never
        offer the same time twice.
      </Hint>
    </>
  )
}
