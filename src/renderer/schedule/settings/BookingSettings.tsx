/*
 * Shows the settings page for booking: the calendars to choose from, the chosen one in the middle,
 * and the booking pages beside it. useBookingSettings supplies one store, which CalendarEditor and
 * NoCalendar both receive. They save through it and report to it, and the header shows the status
 * it holds. A calendar without a config gets NoCalendar, and once it has been set up and reloaded,
 * the editor takes that place.
 */
import { useState } from 'react'

import './bookingSettings.css'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { CalendarSettings } from '#renderer/lines/hours/calendarSettings.ts'
import { LoadNote } from '#renderer/schedule/grid/controls.tsx'
import { SCHEDULE_COPY } from '#renderer/schedule/scheduleCopy.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import { BookingPages } from './BookingPages.tsx'
import { CalendarEditor } from './CalendarEditor.tsx'
import { calendarHoursSummary } from './hoursRules.ts'
import { SettingsCard } from './SettingsCard.tsx'
import { saveErrorText, useBookingSettings, type SettingsStore } from './useBookingSettings.ts'

/**
 * Three states have no word here. An error has a line of its own in the header, and idle and
 * unsaved show nothing. The element stays in place while empty, so a screen reader can announce
 * the change to “Saving…”.
 */
const STATUS_WORDS = { idle: '', unsaved: '', error: '', saving: 'Saving…', saved: 'Saved' }

interface BookingSettingsProps {
  lines: readonly LineRecord[]
  canManage: boolean
  initialCalendar: string | undefined
  onBack: () => void
}

/**
 * The order matters: null means the settings didn’t load, which isn’t the same as a calendar that
 * loaded without a config. Only after both checks is there a source of hours to describe.
 */
function summaryOf(settings: CalendarSettings | null): string {
  if (!settings) return 'Couldn’t load'
  if (!settings.config) return 'Booking not set up'
  return settings.hoursSource === 'practice'
    ? dots('Practice hours', settings.practiceSummary)
    : calendarHoursSummary(settings.config)
}

export function BookingSettings({ lines, canManage, initialCalendar, onBack }: BookingSettingsProps) {
  const store = useBookingSettings(lines)
  // useState takes its starting value on the first render alone. A calendar that becomes known
  // later is taken over just below, during render, and only while nothing is selected, so it
  // doesn’t override a choice.
  const [selectedId, setSelectedId] = useState(initialCalendar)
  // Whose lines these are may be known only after the page has opened.
  if (selectedId === undefined && initialCalendar !== undefined) setSelectedId(initialCalendar)
  const { calendars, status } = store
  // A lone calendar is selected whatever the id says, so nobody has to click it. Among several, an
  // id that matches none leaves this undefined, and the page asks for a choice.
  const selected = calendars.length === 1 ? calendars[0] : calendars.find(({ id }) => id === selectedId)

  // The retry link needs a status that carries a retry. The error that NoCalendar sets has none,
  // as its button is still there to press again.
  const statusLine = (
    <>
      <strong aria-live="polite">{STATUS_WORDS[status.state]}</strong>
      {status.state === 'error' && (
        <ErrorLine>
          {status.text} {status.retry && <LinkButton onClick={status.retry}>{SCHEDULE_COPY.again}</LinkButton>}
        </ErrorLine>
      )}
      {!canManage && <strong>Only admins can change booking settings.</strong>}
    </>
  )

  // The editor is keyed by calendar, so choosing another one mounts it afresh. Without the key,
  // hours with a bad range and the values remembered at opening would carry over to the next
  // calendar. It also needs a config, which is why the check comes before it.
  return (
    <CrumbPage
      crumb="Schedule"
      title={SCHEDULE_COPY.settings}
      subtitle="Set when clients and callers can book each line’s calendar."
      actions={statusLine}
      onBack={onBack}
    >
      {store.loading ? (
        <SkeletonList label="Loading calendars" />
      ) : (
        <div className="kivo-booking-settings">
          <div className="kivo-booking-settings__columns">
            {calendars.length > 0 && (
              <div className="kivo-booking-settings__calendars" role="listbox" aria-label="Calendars">
                {calendars.map(({ id, name, colour, settings }) => (
                  <button
                    key={id}
                    type="button"
                    role="option"
                    className="kivo-schedule__entry"
                    aria-selected={id === selected?.id}
                    onClick={() => setSelectedId(id)}
                  >
                    <span className="kivo-schedule__swatch" style={{ background: colour }} />
                    <span className="kivo-schedule__lines">
                      <strong>{name}</strong>
                      <small>{summaryOf(settings)}</small>
                    </span>
                  </button>
                ))}
              </div>
            )}
            {selected?.settings?.config ? (
              <CalendarEditor
                key={selected.id}
                calendar={{ ...selected, ...selected.settings }}
                saved={selected.settings.config}
                store={store}
                canManage={canManage}
              />
            ) : (
              <div className="kivo-booking-settings__hours">
                {selected ? (
                  <NoCalendar line={selected} store={store} canManage={canManage} />
                ) : (
                  <p className="kivo-card">{calendars.length > 0 ? 'Choose a calendar' : 'No lines yet.'}</p>
                )}
              </div>
            )}
            <div className="kivo-booking-settings__pages">
              <BookingPages canManage={canManage} />
            </div>
          </div>
        </div>
      )}
    </CrumbPage>
  )
}

interface NoCalendarProps {
  line: SettingsStore['calendars'][number]
  store: SettingsStore
  canManage: boolean
}

/**
 * Covers two cases. Settings that are null couldn’t be loaded and get a retry. Settings without a
 * config mean that booking isn’t set up, and whoever may manage it gets the button.
 */
function NoCalendar({ line, store, canManage }: NoCalendarProps) {
  const setUp = useAction(
    async (id: string) => {
      // Clears the error of an earlier try, which would otherwise stay in the header while this
      // one runs.
      store.setStatus({ state: 'idle' })
      // The failure is caught here and turned into a status, so that the code goes on to the
      // reload. If it were thrown on, the reload would be skipped.
      await store
        .setUp(id)
        .catch((error: unknown) =>
          store.setStatus({ state: 'error', text: saveErrorText(error, 'Couldn’t set up booking. Try again.') }),
        )
      // Also after a failure: only the answer may have been lost.
      await store.reload()
    },
    { keyOf: (id) => id },
  )

  // This return has to stay below useAction, as hooks must run in the same order on each render.
  if (!line.settings) {
    return (
      <SettingsCard title={line.name}>
        <LoadNote text="This line’s booking calendar couldn’t load." onRetry={() => void store.reload()} />
      </SettingsCard>
    )
  }
  // NoCalendar has no key, so it stays mounted when the choice moves from one line without booking
  // to another. Asking by line id keeps the second from showing the first one’s “Setting up…”.
  const busy = setUp.isBusy(line.id)
  return (
    <SettingsCard
      title={line.name}
      sub="Booking isn’t set up for this line yet. Set it up to give it weekly hours that callers and the AI receptionist can book."
    >
      {canManage && (
        <div>
          <ActionButton look="filled" busy={busy} onClick={() => setUp.run(line.id)}>
            {busy ? 'Setting up…' : 'Set up booking'}
          </ActionButton>
        </div>
      )}
    </SettingsCard>
  )
}
