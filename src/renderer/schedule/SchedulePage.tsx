import './schedule.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'

import { NewAppointmentSheet } from './booking/NewAppointmentSheet.tsx'
import { useBookedToast } from './booking/useBookedToast.ts'
import { ClassicGrid } from './classic/ClassicGrid.tsx'
import { BookingSettings } from './settings/BookingSettings.tsx'
import { ScheduleSpineView } from './spine/ScheduleSpineView.tsx'
import { reloadSchedule, useSchedule, type ScheduleProps } from './useSchedule.ts'
import { CancelDialog } from './visit/CancelDialog.tsx'
import { useUnsavedNotice } from './waitlist/useUnsavedNotice.ts'
import { WaitlistView } from './waitlist/WaitlistView.tsx'

const SCHEDULE_SPINE_ENABLED = kivoConfig.scheduleSpine

export function SchedulePage({ spine = SCHEDULE_SPINE_ENABLED, ...props }: ScheduleProps) {
  const { lines } = props
  const schedule = useSchedule({ ...props, lines, spine })
  const tellBooked = useBookedToast()
  const noticeUnsaved = useUnsavedNotice()
  // Others who are booked stay: many of them wait for an earlier time.
  const leaveWaitlist = useAction((id: string) => window.kivo.schedule.removeWaitlist(id), {
    check: ['schedule', 'waitlist'],
    failure: 'Booked, but they’re still on the waitlist. Remove them there.',
    onDone: reloadSchedule,
  })
  const { screen, lineCalendars, filter, cancelling, openSchedule } = schedule

  if (screen === 'settings') {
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

  function closeSheet() {
    schedule.stopBooking()
    reloadSchedule()
  }

  const { booking } = schedule
  const sheet = booking && (
    <NewAppointmentSheet
      calendars={lineCalendars}
      lines={lines}
      initialCalendar={schedule.calendarToBook ?? ''}
      shownDay={schedule.days[0] ?? schedule.anchor}
      openTime={booking.openTime}
      client={booking.waiting?.client}
      now={schedule.now}
      onClose={closeSheet}
      onBooked={(booked) => {
        closeSheet()
        tellBooked(booked)
        if (!booking.waiting) return
        leaveWaitlist.run(booking.waiting.entryId)
        void noticeUnsaved(booked.client).catch(reportError)
      }}
    />
  )

  if (screen === 'waitlist') {
    return (
      <>
        <WaitlistView
          waitlist={schedule.waitlist}
          calendars={lineCalendars}
          lines={lines}
          canManage={props.canManage}
          initialCalendar={filter}
          openings={schedule.openings}
          onBook={schedule.canBook ? schedule.bookWaiting : undefined}
          onBack={openSchedule}
        />
        {sheet}
      </>
    )
  }

  return (
    <>
      {spine ? <ScheduleSpineView schedule={schedule} /> : <ClassicGrid schedule={schedule} />}
      {cancelling && <CancelDialog item={cancelling} schedule={schedule} />}
      {sheet}
    </>
  )
}
