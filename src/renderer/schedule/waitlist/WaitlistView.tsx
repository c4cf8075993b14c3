/*
 * Shows the waitlist page: a calendar filter, the matching rows, and two ways to offer a time. A
 * row's button sets the entry in the shared actions, which opens the dialog for one person; the
 * button at the top opens the modal for a whole calendar. The filter, the calendars that can be
 * offered and the known openings together decide which calendar and time that modal starts with.
 * Its results are marked on the rows at once, and closing it reloads the list.
 */
import { Select } from 'antd'

import './waitlist.css'
import { useState } from 'react'

import { useSeen } from '#renderer/data/kept/useSeen.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import { calendarNamed, unlistedLine, type NamedCalendar } from '#renderer/schedule/calendars.ts'
import { LoadNote } from '#renderer/schedule/grid/controls.tsx'
import { SCHEDULE_COPY } from '#renderer/schedule/scheduleCopy.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CalendarClockIcon, HourglassIcon } from '#ui/icons/icons.ts'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useCovered } from '#ui/theme/covered.ts'
import { useNow } from '#ui/useNow.ts'

import { OfferOpeningModal } from './OfferOpeningModal.tsx'
import { OfferTimeDialog } from './OfferTimeDialog.tsx'
import { useWaitlistActions } from './useWaitlistActions.ts'
import { markWaitlistSeen, type WaitlistOpening } from './waitlistAttention.ts'
import { WaitlistRow } from './WaitlistRow.tsx'
import { waitlistCalendarId, waitlistCounts, waitlistFor } from './waitlistRules.ts'

interface WaitlistViewProps {
  waitlist: Load<WaitlistEntry[]>
  calendars: readonly NamedCalendar[]
  lines: readonly LineRecord[]
  canManage: boolean
  initialCalendar: string
  openings: readonly WaitlistOpening[]
  onBack: () => void
}

/** The list counts as seen only while a good read of it is in front of someone. */
function useMarkSeen({ data, stale }: Load<WaitlistEntry[]>, openedAt = 0) {
  // Undefined stands for "not on view": the page is covered, there is no data yet, or the data is
  // stale. Otherwise the value is the time of the first opening, or 0 when there is none.
  const shown = useCovered() || !data || stale ? undefined : openedAt
  useSeen('waitlist', shown, async () => markWaitlistSeen())
}

export function WaitlistView({ waitlist, calendars, initialCalendar, openings, ...props }: WaitlistViewProps) {
  const { lines, canManage, onBack } = props
  const now = useNow().getTime()
  // The prop only sets the starting filter. A later change to initialCalendar doesn't move a
  // mounted view.
  const [filter, setFilter] = useState(initialCalendar)
  // The 'olderServer' state closes the modal and replaces the top button with a hint to use the
  // button on each row.
  const [dialog, setDialog] = useState<'closed' | 'open' | 'olderServer'>('closed')
  const actions = useWaitlistActions(waitlist)
  useMarkSeen(waitlist, openings[0]?.at)

  const entries = waitlist.data ?? []
  const { total, byCalendar } = waitlistCounts(entries)
  // The modal below gets the unfiltered entries instead, because it can offer a calendar other
  // than the one filtered here.
  const rows = waitlistFor(entries, filter)
  // The booking pages share one calendar id that belongs to no line, so it has to be accepted
  // separately.
  const isListed = (id: string) => id === FORMS_CALENDAR || lines.some((line) => line.id === id)
  const nameOf = (id: string) => (isListed(id) ? calendarNamed(calendars, id) : unlistedLine(canManage)).name
  // Several people can wait on one calendar, so the Set keeps each id once, in the order of the
  // entries.
  const withPeople = [...new Set(entries.map(waitlistCalendarId))]
  // On a line that was removed, no time can be offered.
  const offering = withPeople.filter((id) => isListed(id) || !canManage)
  // Calendars without anyone waiting stay selectable, and people on a calendar missing from the
  // list can still be filtered. Adding the filter itself guarantees that the Select has an option
  // for its current value. With calendars A and B, people on B and C and the filter at 'all', the
  // choices are all, A, B, C.
  const choices = [...new Set(['all', ...calendars.map(({ id }) => id), ...withPeople, filter])]
  const labelOf = (id: string) =>
    id === 'all' ? `All calendars (${total})` : `${nameOf(id)} (${byCalendar.get(id) ?? 0})`

  // Under "All calendars" the modal needs one calendar to start with. The first opening on a
  // calendar that can be offered wins, then the first row on such a calendar. If neither exists
  // this is undefined, and the top button is disabled.
  const likeliest =
    openings.find(({ calendarId }) => offering.includes(calendarId))?.calendarId ??
    rows.map(waitlistCalendarId).find((id) => offering.includes(id))
  // A chosen calendar is kept even when it can't be offered, for instance because nobody waits
  // there. The button's own check against offering covers that case.
  const offerCalendar = filter === 'all' ? likeliest : filter
  const opening = openings.find(({ calendarId }) => calendarId === offerCalendar)
  // A missing or unreadable start parses to NaN, and NaN > now is false, so it counts as no slot,
  // just like a start that has passed. The modal then opens with slotStart null. Because now comes
  // from useNow, a slot can lapse while the page is open.
  const hasSlot = opening && Date.parse(opening.slotStart ?? '') > now

  return (
    <CrumbPage
      crumb="Schedule"
      title="Waitlist"
      subtitle="People waiting for a time. Offer one when it opens up, then book it for them."
      onBack={onBack}
    >
      <div className="kivo-schedule__stack kivo-waitlist">
        <div className="kivo-schedule__between">
          <Select
            aria-label="Calendar"
            className="kivo-waitlist__filter"
            value={filter}
            options={choices.map((id) => ({ value: id, label: labelOf(id) }))}
            onChange={setFilter}
          />
          {entries.length > 0 && dialog === 'olderServer' && (
            <p className="kivo-schedule__hint">
              Offering to several people at once needs a newer Kivo server. Use Offer a time on each person for now.
            </p>
          )}
          {entries.length > 0 && dialog !== 'olderServer' && (
            <ActionButton
              look="filled"
              disabled={!offerCalendar || !offering.includes(offerCalendar)}
              onClick={() => setDialog('open')}
            >
              <CalendarClockIcon size={16} />
              Offer this time
            </ActionButton>
          )}
        </div>
        <LoadNote
          text={waitlist.failed || waitlist.stale ? SCHEDULE_COPY.waitlistError : null}
          onRetry={() => void waitlist.reload()}
        />
        {waitlist.loading && <SkeletonList label="Loading the waitlist" />}
        {waitlist.data && rows.length === 0 && (
          <EmptyState
            icon={<HourglassIcon size={22} />}
            title="Nobody is waiting"
            text="Turn on the waitlist for a calendar in Booking settings. When a day is full, clients can join it from your booking page, and callers through the AI receptionist."
          />
        )}
        {rows.length > 0 && (
          <ul className="kivo-schedule__list kivo-waitlist__rows" aria-label="People on the waitlist">
            {rows.map((entry) => (
              <WaitlistRow
                key={entry.id}
                entry={entry}
                calendarName={filter === 'all' ? nameOf(waitlistCalendarId(entry)) : null}
                actions={actions}
                canOffer={offering.includes(waitlistCalendarId(entry))}
              />
            ))}
          </ul>
        )}
      </div>
      {actions.offering && (
        <OfferTimeDialog
          entry={actions.offering}
          isListed={isListed(waitlistCalendarId(actions.offering))}
          busy={actions.offer.isBusy(actions.offering.id)}
          onOffer={(text) => actions.offering && actions.offer.run(actions.offering, text)}
          onClose={() => actions.setOffering(null)}
        />
      )}
      {dialog === 'open' && offerCalendar && (
        <OfferOpeningModal
          calendarId={offerCalendar}
          calendarName={nameOf(offerCalendar)}
          calendarChoices={filter === 'all' ? offering.map((id) => calendarNamed(calendars, id)) : []}
          entries={entries}
          slotStart={hasSlot ? opening.slotStart : null}
          onClose={() => {
            // Every close reloads, whether or not an offer went out, so the marks set by onOffered
            // give way to what the service holds.
            setDialog('closed')
            void waitlist.reload()
          }}
          onOffered={(_ids, { results }) =>
            actions.markOffered(new Map(results.map(({ id, sms }) => [id, sms.status === 'sent'])))
          }
          onOlderServer={() => setDialog('olderServer')}
        />
      )}
    </CrumbPage>
  )
}
