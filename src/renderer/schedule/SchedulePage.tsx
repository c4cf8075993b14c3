/*
 * Draws the screen that useSchedule says is current: settings, the waitlist, or the schedule
 * itself with a cancel dialog and a booking sheet laid over it. One useSchedule result holds the
 * shared state, and the children get either the whole of it or the parts they need. Settings and
 * waitlist return early, so the dialog and the sheet can appear over the schedule alone.
 */
import './schedule.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

import { NewAppointmentSheet } from './booking/NewAppointmentSheet.tsx'
import { useBookedToast } from './booking/useBookedToast.ts'
import { ClassicGrid } from './classic/ClassicGrid.tsx'
import { BookingSettings } from './settings/BookingSettings.tsx'
import { ScheduleSpineView } from './spine/ScheduleSpineView.tsx'
import { reloadSchedule, useSchedule, type ScheduleProps } from './useSchedule.ts'
import { CancelDialog } from './visit/CancelDialog.tsx'
import { WaitlistView } from './waitlist/WaitlistView.tsx'

/**
 * Read once when the module loads and used as the default, so a caller can still pick the view
 * with the spine prop.
 */
const SCHEDULE_SPINE_ENABLED = kivoConfig.scheduleSpine

export function SchedulePage({ spine = SCHEDULE_SPINE_ENABLED, ...props }: ScheduleProps) {
  const { lines } = props
  const schedule = useSchedule({ ...props, lines, spine })
  // Held by the page and not by the sheet, because the sheet is already closed when the booking is
  // announced.
  const tellBooked = useBookedToast()
  const { screen, lineCalendars, filter, booking, cancelling, openSchedule } = schedule

  if (screen === 'settings') {
    // Settings can change what the schedule shows, so going back also loads it again.
    const back = () => {
      openSchedule()
      reloadSchedule()
    }
    return (
      <BookingSettings
        lines={lines}
        canManage={props.canManage}
        initialCalendar={props.settingsCalendar ?? schedule.calendarToBook}
        onBack={back}
      />
    )
  }

  if (screen === 'waitlist') {
    return (
      <WaitlistView
        waitlist={schedule.waitlist}
        calendars={lineCalendars}
        lines={lines}
        canManage={props.canManage}
        initialCalendar={filter}
        openings={schedule.openings}
        onBack={openSchedule}
      />
    )
  }

  // Runs after a cancel as well as after a booking. The reload matters in both cases, as a visit
  // whose answer was lost may have been booked all the same.
  function closeSheet() {
    schedule.stopBooking()
    reloadSchedule()
  }

  // The sheet is mounted while booking is set, so each opening starts with a fresh form. It begins
  // at the first day on view, or at the anchor when no days are listed.
  return (
    <>
      {spine ? <ScheduleSpineView schedule={schedule} /> : <ClassicGrid schedule={schedule} />}
      {cancelling && <CancelDialog item={cancelling} schedule={schedule} />}
      {booking && (
        <NewAppointmentSheet
          calendars={lineCalendars}
          lines={lines}
          initialCalendar={schedule.calendarToBook ?? ''}
          shownDay={schedule.days[0] ?? schedule.anchor}
          openTime={booking.openTime}
          now={schedule.now}
          onClose={closeSheet}
          onBooked={(booked) => {
            closeSheet()
            tellBooked(booked)
          }}
        />
      )}
    </>
  )
}
