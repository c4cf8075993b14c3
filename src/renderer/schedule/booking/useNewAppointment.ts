/*
 * Holds the state of the form for a new appointment and derives the rest from it on each render.
 * The chosen calendar and day decide which open times are loaded, the chosen start is matched
 * against that list, and the visits around it show who else comes then. `book` checks the video
 * link and hands an attempt to the shared action, while `check` runs the same action without one
 * to settle an unclear result.
 */
import { useState } from 'react'

import { useReach } from '#renderer/data/clients/useReach.ts'
import { useSharersNote } from '#renderer/data/clients/useSharersNote.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, whereBooked, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { cliniciansByLine } from '#renderer/lines/hours/calendarsOf.ts'
import type { Calendar } from '#renderer/schedule/calendars.ts'
import { clientLabel } from '#renderer/schedule/model/scheduleWords.ts'
import { useSendOnce, type Attempt } from '#renderer/schedule/useSendOnce.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { normalizeVideoLink, safeVideoLink, videoLinkInputProblem, videoLinkLabel } from '#shared/schedule/videoLink.ts'
import { addDay, startOfDay, timeLabel } from '#shared/time/day.ts'

import { bookingAttempt, type Booked, type BookingClient } from './bookingAttempt.ts'
import { dayChoices } from './dayChoices.ts'

const TIME_TAKEN = 'That time was just taken. Pick another.'

export interface NewAppointmentProps {
  calendars: readonly Calendar[]
  lines: readonly LineRecord[]
  /** When this names none, nothing can be booked before one is chosen. */
  initialCalendar: string
  /** The first day that the schedule shows. Whoever books from it means that day, not today. */
  shownDay: number
  /** The open time in the schedule that was pressed. */
  openTime?: OpenTime | undefined
  now: number
  onClose: () => void
  onBooked: (booked: Booked) => void
}

export interface OpenTime {
  calendarId: string
  date?: string
  start?: string
}

/** What is chosen for one calendar. Another calendar keeps only the day. */
interface Choice {
  calendarId: string
  date?: string
  start?: string | undefined
  virtual?: boolean
  linkText?: string
  linkError?: string | null
}

export function useNewAppointment({ calendars, lines, now, onBooked, ...opened }: NewAppointmentProps) {
  const [client, setClient] = useState<BookingClient | null>(null)
  const [choice, setChoice] = useState<Choice>(opened.openTime ?? { calendarId: opened.initialCalendar })
  // Null means that nobody has ticked or cleared the box, so the default applies.
  const [confirmChoice, setConfirm] = useState<boolean | null>(null)
  const phoneSharersNote = useSharersNote({ id: client?.id, name: client?.name, phone: client?.phone })

  const zone = usePracticeZone()

  const today = startOfDay(now)
  // An empty calendar id falls back to the initial one. If that names none either, `calendar`
  // stays undefined and no times are loaded.
  const calendar = calendars.find(({ id }) => id === (choice.calendarId || opened.initialCalendar))
  const calendarId = calendar?.id ?? ''
  const line = lines.find(({ id }) => id === calendarId)
  const { text } = useReach(client?.phone ?? null, { lineId: line?.id })
  // Nobody is texted by default before it is known that they want texts.
  const confirm = confirmChoice ?? text.may === 'yes'
  // The wish to text isn't enough: the line must have texting on as well.
  const isTexted = confirm && !!line?.sms_enabled
  // A schedule that shows a past week still offers no day before today.
  const firstDay = Math.max(today, opened.shownDay)
  // Without a chosen day, the first of the next 21 working days that isn't blocked is taken. It is
  // null when the calendar has no such day, and that keeps both loads below switched off.
  const date = choice.date ?? dayChoices(firstDay, 21, calendar?.config).find(({ closed }) => !closed)?.date ?? null
  const times = useLoad({
    key: ['schedule', 'openTimes', calendarId, date],
    load: () => window.kivo.schedule.openTimes(calendarId, date ?? ''),
    enabled: date !== null && calendar !== undefined,
  })
  const slots = times.data?.closed ? [] : (times.data?.slots ?? [])
  // The slot is looked up in the loaded list instead of being stored, so a reload that shows it as
  // booked also clears it here.
  const slot = slots.find(({ start, available }) => available && start === choice.start)
  // Needs loaded data, or each chosen time would look taken while its day is still loading.
  const taken = choice.start !== undefined && times.data !== undefined && !slot
  const visits = useLoad({
    key: ['schedule', 'visitsAround', date],
    // Its last times may be on the next day here or for the service.
    load: () => readVisits(lines, { from: addDay(date ?? '', -1), to: addDay(date ?? '') }),
    enabled: date !== null,
  })
  const clinicians = useLoad({ key: ['schedule', 'cliniciansByLine'], load: cliniciansByLine })
  // An unknown clinician on either side gives false, so the visit is still mentioned as a possible
  // clash.
  function isWithSomebodyElse(visit: ScheduleItem): boolean {
    const [theirs, own] = [
      visit.clinicianSub ?? clinicians.data?.get(visit.calendarId),
      clinicians.data?.get(calendarId),
    ]
    return theirs !== undefined && own !== undefined && theirs !== own
  }

  // Waits for the clinicians, since before that other people's visits would pass as possible
  // clashes. Two times overlap when each starts before the other ends: for a slot from 10:00 to
  // 10:50, a visit at 10:30 counts and one that starts at 10:50 doesn't.
  const beside = (slot && !clinicians.loading && visits.data ? visits.data.rows : []).filter(
    (visit) =>
      isLive(visit.status) &&
      visit.calendarId !== calendarId &&
      visit.start < Date.parse(slot?.end ?? '') &&
      visit.end > Date.parse(slot?.start ?? '') &&
      !isWithSomebodyElse(visit),
  )
  // Two visits are named and the others counted, so four of them read as two names and "2 more".
  const [first, second, ...more] = beside.map((visit) => `${clientLabel(visit)} (${whereBooked(visit, lines)})`)
  /** Who else comes at the chosen time, as far as it may be to the same clinician. */
  const alsoThen = [first, second, more.length > 0 && `${more.length} more`].filter(Boolean).join(', ')

  const hourOn = (clock: string | null) => slot && timeLabel(Date.parse(slot.start), clock ?? undefined)
  const calendarLink = safeVideoLink(calendar?.config?.video_link)
  // Without a usable link on the calendar there is no choice between video and in person, even if
  // `virtual` was set.
  const video = calendarLink !== null && choice.virtual === true
  // Undefined means that the field is untouched and shows the calendar's link. An emptied field is
  // '' and stays empty.
  const linkText = choice.linkText ?? videoLinkLabel(calendarLink)
  const choose = (fields: Partial<Choice>) => setChoice((current) => ({ ...current, ...fields }))

  const sendOnce = useSendOnce<Booked>()
  const booking = useAction(
    async (attempt?: Attempt<Booked>) => {
      try {
        // `check` passes no attempt, and then undefined goes on in place of a function, so no new
        // booking is handed over.
        return await sendOnce('booking', attempt && (() => attempt))
      } catch (error) {
        // The time may have just been taken; the fresh list then shows it as booked.
        void times.reload()
        throw error
      }
    },
    {
      check: ['schedule'],
      inline: true,
      failure: 'Couldn’t book it. Try again.',
      codes: {
        SLOT_TAKEN: TIME_TAKEN,
        UNKNOWN: 'Kivo can’t tell whether it was booked. Check before you book again.',
      },
      onDone: onBooked,
    },
  )
  // Remembering the failure last seen lets the render react to each new one once. Without the
  // comparison, setting state here would loop.
  const [failureSeen, setFailureSeen] = useState(booking.failure)
  if (booking.failure !== failureSeen) {
    setFailureSeen(booking.failure)
    // The taken start is dropped so that it can't be sent again, while the day and the other
    // choices stay.
    if (booking.failure?.code === 'SLOT_TAKEN') choose({ start: undefined })
  }

  function book() {
    if (!client || !slot) return
    const link = video ? normalizeVideoLink(linkText) : null
    // A link that can't be normalized asks for one, and a normalized one may still have a problem
    // of its own. In-person visits skip both checks.
    const linkError = video && (link ? videoLinkInputProblem(linkText) : 'Paste a video link, or pick In person.')
    if (linkError) return choose({ linkError })
    // Optional fields are left out instead of sent empty. The video link goes along only if it
    // differs from the calendar's own.
    booking.run(
      bookingAttempt(calendarId, client, {
        slot_start: slot.start,
        client_number: client.phone,
        text_confirmation: isTexted,
        ...(client.email && { client_email: client.email }),
        ...(calendarLink && { modality: video ? 'virtual' : 'in_person' }),
        ...(link && link !== calendarLink && { video_link: link }),
      }),
    )
  }

  return {
    today,
    firstDay,
    zone,
    client,
    setClient: (next: BookingClient | null) => {
      // A choice about texting was made for the earlier client, so the next one starts from their
      // own default.
      setClient(next)
      setConfirm(null)
    },
    phoneSharersNote,
    /** Then the service writes the calendar's hour into its texts. */
    isOnOtherClock: hourOn(calendar?.config?.timezone ?? zone) !== hourOn(zone),
    /** Why the client gets no text by default. */
    textHint: text.reason,
    calendar,
    line,
    // Start, video choice and link belong to the old calendar and are dropped; the day is kept if
    // one was chosen.
    chooseCalendar: (calendarId: string) => setChoice(({ date }) => ({ calendarId, ...(date && { date }) })),
    choose,
    date,
    times,
    slots,
    slot,
    alsoThen,
    calendarLink,
    video,
    linkText,
    linkError: choice.linkError,
    confirm,
    isTexted,
    setConfirm,
    busy: booking.busy,
    error: booking.error ?? (taken ? TIME_TAKEN : null),
    /** The last booking may have gone through. Nothing is sent until `check` has found out. */
    unsure: booking.failure?.kind === 'unknown',
    check: () => booking.run(),
    book,
  }
}
