/*
 * Draws the contacts as a windowed A to Z list, below notes for contacts that are stale and for
 * activity that is incomplete. For a row, ContactList works out whatever depends on its neighbors,
 * the activity or the date, and passes the finished words and flags to ContactRow. ContactRow is
 * memoized and draws only what it is given. The entries have to arrive sorted by name, because
 * letters and namesakes are found by comparing a row with the ones next to it.
 */
import './contactList.css'
import { memo, useMemo } from 'react'

import { contactCrisis } from '#renderer/contacts/story/contactCrisis.ts'
import { lineNameIn, type Activity } from '#renderer/contacts/useActivity.ts'
import type { Entry } from '#renderer/data/clients/directory.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { placeOf } from '#renderer/data/kept/keptPlaces.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { STATUS_LABEL, type PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { wasTheirsOf } from '#shared/clients/phoneOwners.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { dots } from '#shared/values/words.ts'
import { WindowedList } from '#ui/list/WindowedList.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'
import { useNow } from '#ui/useNow.ts'

import type { ContactFilter } from './contactRules.ts'
import { latestByPhone, listSubtitle, listWhen } from './listWords.ts'

const ROW_HEIGHT = 58

/**
 * What tells namesakes apart: the first phone, or the first email address if there is no phone to
 * show.
 */
const wayTo = ({ phones, emails }: PersonRecord) => formatPhone(phones[0]) || emails[0]

export interface ContactListProps {
  entries: readonly Entry[]
  filter: ContactFilter
  directory: Pick<Load<unknown>, 'stale' | 'reload'>
  activity: Activity
  lines: readonly KnownLine[]
  /**
   * Compared with an entry's key, the same value that onSelect hands back.
   */
  selectedId: string | null
  onSelect: (personId: string) => void
}

export function ContactList({ entries, filter, directory, activity, lines, selectedId, onSelect }: ContactListProps) {
  const { tab, query, tags } = filter
  // Only the whole list is given a kept place. A search or filter leaves a different set of rows,
  // where a place in the full list would mean nothing.
  const isWhole = tab === 'all' && !query && tags.length === 0
  const { latestCalls, openCrises, convs } = activity
  // listWhen only needs to know which day it is, so no finer clock is asked for.
  const today = useNow('day').getTime()
  const lineName = lineNameIn(lines)
  const owners = usePastOwners()
  // This goes through all latest calls and conversations, so it is kept until one of them or the
  // past owners change. A change in openCrises alone doesn't rebuild it.
  const latest = useMemo(() => latestByPhone({ latestCalls, convs }, owners), [latestCalls, convs, owners])

  return (
    <div className="kivo-contact-list">
      <StaleNote from={directory} what="contacts" />
      <StaleNote from={{ stale: activity.incomplete, reload: activity.reload }} what="calls and texts" />
      {/* A new search or filter starts at its first match. */}
      <WindowedList
        key={[tab, query, ...tags].join('\n')}
        label="Contacts, A to Z"
        items={entries}
        rowHeight={ROW_HEIGHT}
        revealKey={query ? null : selectedId}
        keptPlace={isWhole ? () => placeOf('contacts') : undefined}
      >
        {(entry, index) => {
          // Sorted by name, those with the same one follow each other.
          const [before, after] = [entries[index - 1], entries[index + 1]]
          // The first and last rows lack a neighbor, hence the `?.`. Two contacts named Maya Chen
          // stand next to each other, so both rows get their number or address in front of the
          // subtitle.
          const hasNamesake = entry.name === before?.name || entry.name === after?.name
          // Stays undefined without an open crisis. The one value decides both the row's crisis
          // mark and whether the subtitle starts with the crisis.
          const crisisAt = contactCrisis(openCrises, wasTheirsOf(entry.contact, owners))?.created_at
          const { text, at } = listSubtitle(entry.contact, latest, lineName, crisisAt)
          return (
            <ContactRow
              entry={entry}
              startsLetter={entry.letter !== before?.letter}
              crisis={crisisAt !== undefined}
              subtitle={hasNamesake ? dots(wayTo(entry.contact), text) : text}
              when={at === null ? '' : listWhen(at, today)}
              selected={entry.key === selectedId}
              onSelect={onSelect}
            />
          )
        }}
      </WindowedList>
    </div>
  )
}

interface ContactRowProps {
  entry: Entry
  startsLetter: boolean
  crisis: boolean
  subtitle: string
  when: string
  selected: boolean
  onSelect: (personId: string) => void
}

/**
 * memo compares props one by one. The subtitle and the time are plain strings for that reason, and
 * `entry` and `onSelect` have to keep their identity between renders, or every visible row is
 * drawn again.
 */
const ContactRow = memo(function ContactRow(props: ContactRowProps) {
  const { entry, startsLetter, crisis, subtitle, when, selected, onSelect } = props
  const { key, name, letter, contact } = entry
  // A crisis outranks a new contact. For anybody else this is false, and no dot is drawn.
  const dot = crisis ? 'urgent' : contact.status === 'new' && 'attention'
  return (
    <button
      type="button"
      className="kivo-contact-list__row"
      data-starts-letter={startsLetter || undefined}
      data-crisis={crisis || undefined}
      aria-label={`${name}, ${crisis ? 'possible crisis' : STATUS_LABEL[contact.status]}. ${subtitle}`}
      aria-current={selected}
      onClick={() => onSelect(key)}
    >
      <span className="kivo-contact-list__letter" aria-hidden>
        {startsLetter && letter}
      </span>
      <span className="kivo-text-cut kivo-contact-list__name">
        {name.startsWith('(') ? <PhoneDigits>{name}</PhoneDigits> : name}
      </span>
      <span className="kivo-contact-list__when">{when}</span>
      <span className="kivo-text-cut kivo-contact-list__subtitle">{subtitle}</span>
      {dot && <StatusDot tone={dot} className="kivo-contact-list__dot" />}
    </button>
  )
})
