/*
 * Renders the controls that narrow down who gets a group text, one set for each kind of audience.
 * AudienceControls picks the set from a table and hands it the whole composer. The controls read
 * the draft and write back through change with just the fields they touch, so almost no state
 * lives here; the exception is whether the contact picker is open.
 */
import './groupComposer.css'
import { DatePicker, Select } from 'antd'
import dayjs, { type Dayjs } from 'dayjs'
import { useMemo, useState } from 'react'

import { useContactNames } from '#renderer/data/clients/useContactNames.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { GroupAlert, GroupHint } from '#renderer/messages/group/GroupPane.tsx'
import type { GroupTextPrefill } from '#renderer/messages/group/openGroupText.ts'
import { unclearNames } from '#renderer/messages/newText/recipients.ts'
import { RecipientPicker } from '#renderer/messages/texting/RecipientPicker.tsx'
import { useTextContacts } from '#renderer/messages/texting/useTextContacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { AudienceKind } from '#shared/messages/bulkTexts.ts'
import { dayOf } from '#shared/time/day.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { peopleCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CalendarClockIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { appointmentDays, DAY_CHOICES, daysLabel, withPeople, type Days } from './audienceChoice.ts'
import type { GroupComposer } from './useGroupComposer.ts'

/** A whole therapy group. */
const PEOPLE_SHOWN = 12
/** The first is shown; the other can be typed, since the calendar can't be worked by keyboard. */
const DAY_FORMATS = ['ddd, MMM D', 'M/D/YYYY']

/**
 * The l: prefix marks the value as a calendar. Other choices in the same selects use c: for a
 * clinician, f: for a booking page and the bare word all, so ids of different kinds cannot
 * collide.
 */
const calendarsOf = (lines: readonly LineRecord[]) =>
  lines.map((line) => ({ value: `l:${line.id}`, label: `${lineLabel(line)} calendar` }))
/**
 * The range picker works with Dayjs pairs, while the draft keeps from and to in the form dayOf
 * returns; DayRange converts back on change.
 */
const asRange = ({ from, to }: Days): [Dayjs, Dayjs] => [dayjs(from), dayjs(to)]

interface DayRangeProps {
  label: string
  days: Days
  presets?: { label: string; value: [Dayjs, Dayjs] }[]
  onChange: (days: Days) => void
}

/**
 * Passes a change on only when both ends are set, so the draft never receives half a range. The
 * unary plus turns a Dayjs into milliseconds for dayOf.
 */
function DayRange({ label, days, presets = [], onChange }: DayRangeProps) {
  return (
    <DatePicker.RangePicker
      aria-label={label}
      format={DAY_FORMATS}
      allowClear={false}
      presets={presets}
      value={asRange(days)}
      onChange={(range) => range?.[0] && range[1] && onChange({ from: dayOf(+range[0]), to: dayOf(+range[1]) })}
    />
  )
}

/**
 * Choosing a preset writes dayChoice and its days in one change, so the two cannot drift apart.
 * Choosing pick leaves days alone, and the date range starts from whatever the last preset
 * covered: after tomorrow, the picker opens on tomorrow.
 */
function AppointmentControls({ draft, change, today, clinicians, lines }: GroupComposer) {
  // Clinicians that have not loaded count as none, and their group is then left out of the select.
  // A clinician with id 7 becomes c:7. Calendars are offered when there are at least two, since
  // with one the choice would change nothing over all.
  const byClinician = (clinicians.data ?? []).map(({ id, name }) => ({ value: `c:${id}`, label: name }))
  return (
    <>
      <SegmentedControl
        aria-label="Days"
        options={DAY_CHOICES}
        value={draft.dayChoice}
        onChange={(dayChoice) =>
          change({ dayChoice, ...(dayChoice !== 'pick' && { days: appointmentDays(dayChoice, today) }) })
        }
      />
      {draft.dayChoice === 'pick' ? (
        <DayRange label="Dates" days={draft.days} onChange={(days) => change({ days })} />
      ) : (
        <GroupHint>{daysLabel(draft.days)}</GroupHint>
      )}
      <Select
        className="kivo-group-composer__select"
        aria-label="Clinician or calendar"
        showSearch={{ optionFilterProp: 'label' }}
        value={draft.appointmentsFilter}
        onChange={(appointmentsFilter) => change({ appointmentsFilter })}
        options={[
          { value: 'all', label: 'Every clinician and calendar' },
          ...(byClinician.length > 0 ? [{ label: 'Clinician', options: byClinician }] : []),
          ...(lines.length > 1 ? [{ label: 'Calendar', options: calendarsOf(lines) }] : []),
        ]}
      />
    </>
  )
}

function WaitlistControls({ draft: { waitlistFilter, moment }, change, lines }: GroupComposer) {
  // A booking page can be the current filter without being a regular choice. Reusing the value as
  // an option gives it a readable label; without it, the select would show the raw f: string. Once
  // another choice is made the option is gone, because it is built from the current value.
  const ofForm = waitlistFilter.startsWith('f:') ? [{ value: waitlistFilter, label: 'This booking page' }] : []
  return (
    <>
      <Select
        className="kivo-group-composer__select"
        aria-label="Which waitlist"
        value={waitlistFilter}
        onChange={(filter) => change({ waitlistFilter: filter })}
        options={[{ value: 'all', label: 'Everyone waiting' }, ...calendarsOf(lines), ...ofForm]}
      />
      {moment !== 'openings' && (
        <GroupHint>To offer one time that opened up, use Offer this time in Schedule › Waitlist.</GroupHint>
      )}
    </>
  )
}

/**
 * A clinicianId that is not set is passed as null, since the select shows its placeholder for null
 * but treats an empty string as a chosen value. Unlike the appointment controls, this set cannot
 * work without clinicians, so a failed load gets a message and a retry.
 */
function ClinicianControls({ draft, change, today, clinicians }: GroupComposer) {
  return (
    <>
      <Select
        className="kivo-group-composer__select"
        aria-label="Clinician"
        showSearch={{ optionFilterProp: 'label' }}
        placeholder="Clinician"
        notFoundContent="No clinicians yet"
        value={draft.clinicianId || null}
        onChange={(clinicianId) => change({ clinicianId })}
        options={(clinicians.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
      />
      <DayRange
        label="Days"
        days={draft.clinicianDays}
        presets={[
          { label: 'Today', value: asRange(appointmentDays('today', today)) },
          { label: 'Tomorrow', value: asRange(appointmentDays('tomorrow', today)) },
        ]}
        onChange={(clinicianDays) => change({ clinicianDays })}
      />
      {clinicians.failed && (
        <GroupAlert>
          Couldn’t load the clinicians. <LinkButton onClick={() => void clinicians.reload()}>Try again</LinkButton>
        </GroupAlert>
      )}
    </>
  )
}

/**
 * Shows the first PEOPLE_SHOWN entries and sums up the rest: 15 people give 12 rows and "and 3
 * more", while exactly 12 give no extra row.
 */
function People({ people }: { people: NonNullable<GroupTextPrefill['people']> }) {
  if (people.length === 0) return null
  return (
    <ul className="kivo-group-composer__people" aria-label="People">
      {people.slice(0, PEOPLE_SHOWN).map(({ name, detail }, index) => (
        <li key={index}>
          {name} {detail && <small>{detail}</small>}
        </li>
      ))}
      {people.length > PEOPLE_SHOWN && <li>and {people.length - PEOPLE_SHOWN} more</li>}
    </ul>
  )
}

function PickedInSchedule({ draft: { row }, fixedRow, prefill }: GroupComposer) {
  // These audiences can't be put together here. When the row is the one the composer was opened
  // with, the people come from prefill; otherwise the reader is sent to Schedule with steps that
  // fit the row.
  if (row !== fixedRow)
    return (
      <>
        <GroupHint>
          {row === 'group_visit'
            ? 'Open the group visit in Schedule and choose Message the group.'
            : 'Select appointments in Schedule › Day, then choose Text people.'}
        </GroupHint>
        <ActionButton onClick={() => navigateTo('/schedule')}>
          <CalendarClockIcon size={15} />
          Open Schedule
        </ActionButton>
      </>
    )
  return <People people={prefill?.people ?? []} />
}

function ListControls({ draft, change, mailingLists: { available, lists, error, reload } }: GroupComposer) {
  // The order of these checks matters. An error counts only while there are no lists, so lists
  // already loaded stay usable. Missing lists without an error mean loading, and available is
  // looked at after that, so the account message does not flash up early.
  if (!lists && error)
    return (
      <GroupAlert>
        Lists couldn’t be loaded. <LinkButton onClick={() => void reload()}>Try again</LinkButton>
      </GroupAlert>
    )
  if (!lists) return <GroupHint>Loading your lists…</GroupHint>
  if (!available) return <GroupHint>Lists aren’t available on this account.</GroupHint>
  if (lists.length === 0)
    return <GroupHint>No lists yet. Make one in Newsletters › Lists and add a phone signup to a form.</GroupHint>
  return (
    <Select
      className="kivo-group-composer__select"
      aria-label="List"
      value={draft.listId}
      onChange={(listId) => change({ listId })}
      options={lists.map(({ list_id, name }) => ({ value: list_id, label: name }))}
    />
  )
}

/**
 * The picked people live in the draft, and their phones tell the picker who is already chosen.
 * Added people are merged through withPeople, while Clear replaces the list with an empty one.
 */
function PeopleControls({ draft: { people }, change }: GroupComposer) {
  const contacts = useTextContacts()
  const phones = people.map(({ phone }) => phone)
  const names = useContactNames(phones)
  // Recomputed when contacts change, not each time the picker opens or a person is added.
  const unclear = useMemo(() => unclearNames(contacts), [contacts])
  const [picking, setPicking] = useState(false)
  return (
    <>
      <div className="kivo-group-composer__line">
        {people.length === 0 ? 'Nobody picked yet' : `${peopleCount(people.length)} picked`}
        <LinkButton onClick={() => setPicking(true)}>Choose from Contacts</LinkButton>
        {people.length > 0 && <LinkButton onClick={() => change({ people: [] })}>Clear</LinkButton>}
        <RecipientPicker
          open={picking}
          contacts={contacts}
          chosen={phones}
          onClose={() => setPicking(false)}
          onAdd={(added) => change({ people: withPeople(people, added) })}
        />
      </div>
      <People
        people={people.map(({ phone, name: picked }) => {
          // Prefers the name found for the phone now over the one stored when the person was
          // picked. With neither, the formatted phone stands in as the name and no detail is
          // added, so the number is not shown twice. A name in unclear gets the phone as detail to
          // tell people apart.
          const name = names[phone] || picked
          return { name: name || formatPhone(phone), ...(name && unclear.has(name) && { detail: formatPhone(phone) }) }
        })}
      />
    </>
  )
}

/**
 * Null marks an audience that needs no further choice. Both kinds picked in Schedule share a
 * component, which tells them apart by draft.row.
 */
const CONTROLS = {
  appointments: AppointmentControls,
  waitlist: WaitlistControls,
  clinician_day: ClinicianControls,
  group_visit: PickedInSchedule,
  appointment_ids: PickedInSchedule,
  active_clients: null,
  list: ListControls,
  numbers: PeopleControls,
}

/**
 * The row passed in selects the component, but PickedInSchedule reads draft.row, so the two have
 * to agree for its hint to fit. Moving to a row with a different component unmounts the old one
 * and closes an open contact picker; the choices themselves are in the draft.
 */
export function AudienceControls({ row, composer }: { row: AudienceKind; composer: GroupComposer }) {
  const Controls = CONTROLS[row]
  return Controls && <Controls {...composer} />
}
