/*
 * Draws the drawer in which a visit is booked, while useNewAppointment holds the state and does
 * the booking. Sections appear as they become useful: the days need a calendar, the times also
 * need a date, and the place needs the form's calendarLink. Times and Where receive the whole form
 * and write back through choose, passing just the fields that change.
 */
import './newAppointment.css'
import { Button, Input, Select, Switch } from 'antd'

import { whyNoTimes } from '#renderer/schedule/model/noTimes.ts'
import { slotTime } from '#renderer/schedule/model/openTimes.ts'
import { visitSpan } from '#renderer/schedule/model/scheduleWords.ts'
import { videoLinkInputProblem } from '#shared/schedule/videoLink.ts'
import { formatDate, formatDay, timeLabel } from '#shared/time/day.ts'
import { dots, firstName } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { MapPinIcon, VideoIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { showWhenMounted } from '#ui/showWhenMounted.ts'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { ChoiceChips } from './ChoiceChips.tsx'
import { ClientField } from './ClientField.tsx'
import { DayStrip } from './DayStrip.tsx'
import { useNewAppointment, type NewAppointmentProps } from './useNewAppointment.ts'

interface FormProps {
  /**
   * Taken from the hook's return type, so the parts below follow a change of the hook without a
   * second list of fields.
   */
  form: ReturnType<typeof useNewAppointment>
}

/**
 * The form keeps a boolean, and Where translates it: 'virtual' becomes true and the other value
 * false. A third place would need more than another entry here.
 */
const PLACES = [
  {
    value: 'in_person',
    label: (
      <span className="kivo-new-appointment__place">
        <MapPinIcon size={15} />
        In person
      </span>
    ),
  },
  {
    value: 'virtual',
    label: (
      <span className="kivo-new-appointment__place">
        <VideoIcon size={15} />
        Video
      </span>
    ),
  },
]

export function NewAppointmentSheet(props: NewAppointmentProps) {
  useFocusBack()
  const form = useNewAppointment(props)
  // While busy, the drawer can't be closed and neither footer button works. When unsure, Book
  // stays disabled and the error gets a Check link, so the way on is to find out what became of
  // the booking and not to send it again.
  const { client, calendar, line, date, slot, busy, unsure } = form
  // Undefined until a calendar with a config is chosen; the type then reads without its minutes.
  const length = calendar?.config?.slot_duration_minutes
  // The slot's times are text and the footer's formatters get milliseconds, so both ends are
  // parsed here. Without a slot there is no visit, and the footer note stays empty.
  const visit = slot && { start: Date.parse(slot.start), end: Date.parse(slot.end) }

  // The drawer is open for as long as it is mounted, and the parent closes it by taking it away.
  // Picking a day passes start as undefined along with it, so a time picked for the previous day
  // isn't kept for the new one. The offer of a text needs both a client and a line with texting
  // enabled.
  return (
    <DrawerPanel
      open
      title="New appointment"
      // Closing while the booking is under way would hide a refusal.
      onClose={() => busy || props.onClose()}
      footerNote={visit && dots(formatDate(visit.start, 'weekdayMonthDay'), visitSpan(visit, form.zone))}
      footerActions={
        <>
          <Button disabled={busy} onClick={props.onClose}>
            Cancel
          </Button>
          <Button type="primary" disabled={!client || !slot || busy || unsure} onClick={form.book}>
            {busy ? 'Booking…' : 'Book'}
          </Button>
        </>
      }
    >
      <div className="kivo-new-appointment">
        <ClientField client={client} onChange={form.setClient} />
        <div className="kivo-new-appointment__pair">
          <div className="kivo-schedule__field">
            <p className="kivo-schedule__label">Type</p>
            <p className="kivo-new-appointment__type">{dots('Appointment', length !== undefined && `${length} min`)}</p>
          </div>
          <div className="kivo-schedule__field">
            <p className="kivo-schedule__label">With</p>
            <Select
              aria-label="With"
              placeholder="Choose a calendar"
              value={calendar?.id ?? null}
              options={props.calendars.map(({ id, name }) => ({ value: id, label: name }))}
              onChange={form.chooseCalendar}
            />
          </div>
        </div>
        {calendar && (
          <DayStrip
            config={calendar.config}
            today={form.today}
            firstDay={form.firstDay}
            date={date}
            onChange={(day) => form.choose({ date: day, start: undefined })}
          />
        )}
        {calendar && date && <Times form={form} date={date} now={props.now} />}
        {form.calendarLink && <Where form={form} />}
        {client && !!line?.sms_enabled && (
          <label className="kivo-schedule__card">
            <span className="kivo-schedule__lines">
              <strong>Text {firstName(client.fullName) ?? 'the client'} a confirmation</strong>
              {form.textHint && <small>{form.textHint}</small>}
              {form.isOnOtherClock && (
                <small>This calendar is in another time zone, so the text may name another hour.</small>
              )}
              {form.phoneSharersNote && <small>{form.phoneSharersNote} Any text reminders go there as well.</small>}
              <small>
                From {line.display_name || 'this line'}
                {form.video ? '. It includes the video link.' : '. Replies come back to the line.'}
              </small>
            </span>
            <Switch checked={form.confirm} onChange={form.setConfirm} />
          </label>
        )}
        {form.error && (
          <ErrorLine ref={showWhenMounted}>
            {form.error} {unsure && <LinkButton onClick={form.check}>Check</LinkButton>}
          </ErrorLine>
        )}
      </div>
    </DrawerPanel>
  )
}

/**
 * The date comes as its own prop because the sheet has already ruled out null, which the form's
 * own date still allows.
 */
function Times({ form, date, now }: FormProps & { date: string; now: number }) {
  // times is the state of the request, with its loading, failure and reload; slots is the list
  // that is drawn.
  const { calendar, times, slots, slot, alsoThen, choose } = form
  const label = `Open times on ${formatDay(date, 'shortWeekday')} ${formatDay(date, 'longMonthDay')}`
  // Booked times stay in the list but can't be chosen. Their grey shows to the eye alone, so the
  // name adds the word: a slot read as "9:00 AM" becomes "9:00 AM, booked". The slot's start
  // serves as the value, which choose gets back and slot.start is compared with.
  const choices = slots.map((one) => {
    // The calendar's own time zone is passed along, as it may differ from this computer's.
    const time = slotTime(one, date, calendar?.config?.timezone)
    return { value: one.start, name: one.available ? time : `${time}, booked`, disabled: !one.available, content: time }
  })
  // The reason for having no times waits for data to be defined, since an empty list before that
  // means just that nothing has arrived. The hint about what else happens then cuts three
  // characters off the time label, which makes "9:30" of a label like "9:30 AM". Its status role
  // has it read out when it appears.
  return (
    <div className="kivo-schedule__field">
      <p className="kivo-schedule__label">{label}</p>
      {times.loading && <p>Loading times…</p>}
      {times.failed && (
        <ErrorLine>
          Couldn’t load the times. Check your connection.{' '}
          <LinkButton onClick={() => void times.reload()}>Try again</LinkButton>
        </ErrorLine>
      )}
      {times.data !== undefined && choices.length === 0 && <p>{whyNoTimes(calendar?.config, date, now)}</p>}
      {choices.length > 0 && (
        <ChoiceChips
          label={label}
          className="kivo-new-appointment__times"
          choices={choices}
          value={slot?.start ?? null}
          onChange={(start) => choose({ date, start })}
        />
      )}
      {slot && alsoThen && (
        <p className="kivo-schedule__hint" role="status">
          Also at {timeLabel(Date.parse(slot.start)).slice(0, -3)}: {alsoThen}
        </p>
      )}
      <p className="kivo-schedule__hint">
        Grey times are already booked. Based on {calendar?.name ?? 'this calendar'}’s booking hours.
      </p>
    </div>
  )
}

/**
 * Offers in person or video and, for video, a link that can be changed for this visit.
 */
function Where({ form: { calendar, client, video, linkText, linkError, isTexted, choose } }: FormProps) {
  // Typing clears the link's error and leaving the input checks it, so a half-typed link isn't
  // marked as wrong. The reminder to send the link by hand waits for a client and appears when no
  // text will carry it.
  return (
    <div className="kivo-schedule__field">
      <p className="kivo-schedule__label">Where</p>
      <SegmentedControl
        block
        aria-label="Where"
        options={PLACES}
        value={video ? 'virtual' : 'in_person'}
        onChange={(place) => choose({ virtual: place === 'virtual' })}
      />
      {video && (
        <>
          <Input
            type="url"
            aria-label="Video link for this visit"
            aria-invalid={!!linkError}
            status={linkError ? 'error' : ''}
            spellCheck={false}
            value={linkText}
            onChange={({ target }) => choose({ linkText: target.value, linkError: null })}
            onBlur={() => choose({ linkError: videoLinkInputProblem(linkText) })}
          />
          <ErrorLine>{linkError}</ErrorLine>
          <p className="kivo-schedule__hint">
            {calendar?.name ?? 'This calendar'}’s video link. Change it for this visit only.
          </p>
          {client && !isTexted && (
            <p>{firstName(client.fullName) ?? 'The client'} gets no text with this link, so send it yourself.</p>
          )}
        </>
      )}
    </div>
  )
}
