/*
 * Edits one calendar: its rules, where visits take place, its hours and its time off. Changes take
 * two paths. Fields of the config go through useRecord, which shows them at once and saves them
 * after a pause. The booking switch, the source of hours, the alert line and the video link go
 * straight to the store. Three versions are in play: config is what the screen shows, saved is
 * what the store last handed down, and opened is what was there when the editor was mounted.
 */
import { Select, Switch } from 'antd'
import { useEffect, useMemo, useState } from 'react'

import { AddedDaysOff } from '#renderer/data/needs/AddedDaysOff.tsx'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { outsideCalendarHours } from '#renderer/lines/hours/bookedOutside.ts'
import { BookedOutsideLine } from '#renderer/lines/hours/BookedOutsideLine.tsx'
import type { Calendar } from '#renderer/schedule/calendars.ts'
import {
  OTHER_CALENDAR_HINT,
  timezoneOptions,
  type HoursRange,
  type SchedulingConfig,
} from '#shared/schedule/booking.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { useMounted } from '#ui/useMounted.ts'
import { useToast } from '#ui/useToast.ts'

import { BookingRules } from './BookingRules.tsx'
import { badRanges, withChange } from './hoursRules.ts'
import { MovedReminders } from './MovedReminders.tsx'
import { OfficeAddress } from './OfficeAddress.tsx'
import { SettingsCard } from './SettingsCard.tsx'
import { TimeOff } from './TimeOff.tsx'
import { saveErrorText, type SettingsStore } from './useBookingSettings.ts'
import { VideoLinkField } from './VideoLinkField.tsx'
import { WeeklyHours } from './WeeklyHours.tsx'

const HOURS_SOURCES = [
  { value: 'practice', label: 'Practice hours' },
  { value: 'own', label: 'Its own hours' },
] as const

interface CalendarEditorProps {
  calendar: Calendar
  saved: SchedulingConfig
  store: SettingsStore
  canManage: boolean
}

/**
 * A record that came from the store has no applyTo. One made by an edit carries it, and saving
 * uses that function and not config.
 */
interface EditedRecord {
  config: SchedulingConfig
  /** Repeats the edits on the service's newest record. */
  applyTo?: (newest: SchedulingConfig) => SchedulingConfig
}

/** The record saves itself after a pause, and at once when the calendar or the screen is left. */
function useRecord({ calendar: { id, name }, saved, store }: CalendarEditorProps) {
  const toast = useToast()
  const isMounted = useMounted()
  // Hours with a bad range stay here; the record keeps the last sound ones.
  const [badHours, setBadHours] = useState<HoursRange[] | null>(null)

  // Without edits the default hands the newest record back unchanged. Passing a function instead
  // of the config on screen means that fields someone else changed meanwhile aren’t overwritten
  // with old values.
  async function save({ applyTo = (newest) => newest }: EditedRecord) {
    try {
      await store.saveRecord(id, applyTo)
      store.setStatus({ state: 'saved' })
      return { ok: true }
    } catch (error) {
      // The last save can end after the editor has gone, and then its status line is gone too. A
      // toast names the calendar instead, and stays for ten seconds. While the editor is open, the
      // message returned below does that work.
      if (!isMounted())
        toast.error(`Your last change to ${name}’s booking settings wasn’t saved. Open them to try again.`, {
          seconds: 10,
        })
      return { ok: false, message: saveErrorText(error, 'Couldn’t save. Check your connection and try again.') }
    }
  }

  // Keeps the same object until saved changes. Built in place, it would be a new one on each
  // render.
  const stored = useMemo(() => ({ config: saved }), [saved])
  // The key holds the calendar’s id, so the edits of two calendars don’t share an entry.
  const record = useSaver<EditedRecord>({ name: 'Booking settings', key: `bookingSettings:${id}`, saved: stored, save })
  const { status, failure, flush } = record
  const { config, applyTo } = record.value
  const { setRecordStatus } = store
  // A failure comes first, as it needs an answer, and its retry is flush. The pause before a save
  // already reads as saving, so an edit is acknowledged at once. Hours with a bad range count as
  // unsaved only when nothing else is going on.
  useEffect(() => {
    if (failure) setRecordStatus({ state: 'error', text: failure.text, retry: flush })
    else if (status === 'waiting' || status === 'saving') setRecordStatus({ state: 'saving' })
    else setRecordStatus({ state: badHours ? 'unsaved' : 'idle' })
    // Runs before the next status is set and when the editor goes, so the header doesn’t keep the
    // status of a calendar that has been left.
    return () => setRecordStatus({ state: 'idle' })
  }, [status, failure, flush, badHours, setRecordStatus])

  const change = (fields: Partial<SchedulingConfig>) =>
    record.change({
      config: { ...config, ...fields },
      // Edits made before a save are chained. Change the time zone and then the time off, and the
      // newest record gets the zone first and the days off on top of it. Leaving out the earlier
      // applyTo would lose the zone. The first edit has none before it and starts from the newest
      // record itself.
      applyTo: (newest) => withChange(config, fields, applyTo?.(newest) ?? newest),
    })
  // A week with a bad range is held back whole and isn’t saved. Once the ranges are sound, the
  // held copy is cleared and the full week goes into the record, with whatever else was changed in
  // it meanwhile.
  function changeHours(weekly_hours: HoursRange[]) {
    const isBad = badRanges(weekly_hours).length > 0
    setBadHours(isBad ? weekly_hours : null)
    if (!isBad) change({ weekly_hours })
  }
  // Held hours win over the stored ones, so a bad range stays on screen to be corrected and
  // doesn’t jump back.
  return { config, change, hours: badHours ?? config.weekly_hours, changeHours }
}

export function CalendarEditor(props: CalendarEditorProps) {
  const { calendar, saved, store, canManage } = props
  const { id, enabled, hoursSource, practiceSummary } = calendar
  const { config, change, hours, changeHours } = useRecord(props)
  const disabled = !canManage
  // There is no setter, so this keeps the values from the moment the editor was mounted. They are
  // the base for what has changed since, and the key on the editor renews them for another
  // calendar.
  const [opened] = useState({ hoursSource, config: saved })
  // Remembers a switch made here, so that the hint about other open calendars follows the act of
  // turning booking on and doesn’t greet someone who just opens the page.
  const [isSwitchedOn, setSwitchedOn] = useState(false)
  // The line-only build has no page on which to set them.
  const offersPracticeHours = kivoConfig.practiceScope || !!practiceSummary || hoursSource === 'practice'

  const bookingSwitch = (
    <span className="kivo-booking-settings__switch">
      {enabled ? 'Booking on' : 'Booking off'}
      <Switch
        aria-label="Callers and the AI receptionist can book"
        disabled={disabled}
        checked={enabled}
        onChange={(on) => {
          // The switch draws its position from the calendar’s enabled and not from this flag,
          // which only steers the hint.
          setSwitchedOn(on)
          void store.saveSwitch(id, 'enabled', on)
        }}
      />
    </span>
  )

  // The video link reads from saved and not from config, because it isn’t saved with the record.
  // On practice hours the time zone and the weekly hours are hidden, but time off stays, as it
  // belongs to the calendar either way. A viewer who can’t manage still sees the current source as
  // active, with just the other one greyed out. The line about visits outside the hours waits
  // until the stored record or the source differs from what was opened, so edits that aren’t saved
  // yet don’t bring it up.
  return (
    <>
      <div className="kivo-schedule__stack kivo-booking-settings__rules">
        <BookingRules
          calendar={calendar}
          config={config}
          lines={store.calendars}
          disabled={disabled}
          onChange={change}
          onAlertLine={(lineId) => void store.saveSwitch(id, 'notifyLineId', lineId)}
        />
        <SettingsCard title="Where">
          <OfficeAddress canManage={canManage} />
          <VideoLinkField
            label="Video link"
            value={saved.video_link}
            hint="Optional. Any video tool. Clients get it in the confirmation text once texting is on."
            disabled={disabled}
            onSave={(link) => store.saveVideoLink(id, link)}
          />
        </SettingsCard>
        <MovedReminders canManage={canManage} />
      </div>
      <div className="kivo-booking-settings__hours">
        <SettingsCard
          title={`${calendar.name}’s weekly hours`}
          sub="Your booking page and the AI receptionist offer times inside these hours."
          beside={bookingSwitch}
        >
          {offersPracticeHours && hoursSource && (
            <SegmentedControl
              block
              aria-label="Booking hours"
              value={hoursSource}
              options={HOURS_SOURCES.map((source) => ({
                ...source,
                disabled: disabled && source.value !== hoursSource,
              }))}
              onChange={(source) => source !== hoursSource && void store.saveSwitch(id, 'hoursSource', source)}
            />
          )}
          {hoursSource === 'practice' ? (
            <div className="kivo-schedule__field">
              <p className="kivo-schedule__label">Practice hours</p>
              <p>{practiceSummary ?? 'Practice hours aren’t set yet.'}</p>
              {canManage && kivoConfig.practiceScope && (
                <LinkButton onClick={() => navigateTo('/settings?tab=practice-details&focus=hours')}>
                  {practiceSummary ? 'Change practice hours' : 'Add practice hours'}
                </LinkButton>
              )}
            </div>
          ) : (
            <>
              <div className="kivo-schedule__between">
                <p className="kivo-schedule__label">Time zone</p>
                <Select
                  aria-label="Time zone"
                  className="kivo-booking-settings__zone"
                  disabled={disabled}
                  value={config.timezone}
                  options={timezoneOptions(config.timezone)}
                  onChange={(timezone) => change({ timezone })}
                />
              </div>
              <WeeklyHours hours={hours} disabled={disabled} onChange={changeHours} />
            </>
          )}
          {isSwitchedOn && store.calendars.some((other) => other.id !== id && other.settings?.enabled) && (
            <p className="kivo-schedule__hint">{OTHER_CALENDAR_HINT}</p>
          )}
          <TimeOff
            dates={config.blocked_dates ?? []}
            canManage={canManage}
            onChange={(blocked_dates) => change({ blocked_dates })}
          />
          <AddedDaysOff
            of={{ kind: 'timeOff', lineId: id }}
            before={opened.config.blocked_dates}
            days={saved.blocked_dates}
          />
          {(saved !== opened.config || hoursSource !== opened.hoursSource) && (
            <BookedOutsideLine
              id={[id, opened, saved, hoursSource]}
              read={() => outsideCalendarHours(id, opened, { hoursSource, config: saved })}
            />
          )}
        </SettingsCard>
      </div>
    </>
  )
}
