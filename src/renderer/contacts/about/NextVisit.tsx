/*
 * Shows a contact's next visit or, when there is none, how far that can be relied on. The calendar
 * prop picks the wording for a missing visit, and for a found one it adds a warning if only part
 * of the calendar is visible. It keeps no state: even the current time comes in as a prop.
 */
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import type { StoryVisit } from '#renderer/contacts/story/buildStory.ts'
import { nextVisitLabel } from '#renderer/contacts/story/storyWords.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { formatDate, timeInZone } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

import { AboutBlock, AboutSub } from './AboutBlock.tsx'

/**
 * The keys double as the type of the calendar prop, so a new calendar state needs its wording
 * here.
 */
const WITHOUT_VISIT = {
  known: COPY.nothingBooked,
  partly: 'None that you can see. A colleague’s line may have one.',
  unknown: COPY.visitsUnknown,
  loading: 'Checking…',
}

export interface NextVisitProps {
  contact: PersonRecord
  visit: StoryVisit | undefined
  calendar: keyof typeof WITHOUT_VISIT
  /** Perhaps the same client, who was added again with a new number. Then the visits are those of the other contact. */
  hasNamesake: boolean
  /**
   * On the same scale as the visit's start, in epoch milliseconds.
   */
  now: number
  /** The practice's. */
  zone: string | null
}

export function NextVisit({ contact, visit, calendar, hasNamesake, now, zone }: NextVisitProps) {
  if (!visit) {
    return (
      <AboutBlock label={COPY.nextVisit}>
        <p>{WITHOUT_VISIT[calendar]}</p>
        {hasNamesake && <AboutSub>Another {listName(contact)} in Contacts may have one.</AboutSub>}
      </AboutBlock>
    )
  }
  // Only the contact's first number is compared with the visit's phone, so a visit booked on their
  // second number also gets the line about where reminders go.
  const { start, clinician, bookedAt, phone, bookedFor } = visit
  return (
    <AboutBlock label={nextVisitLabel(start, now, zone)}>
      <p className="kivo-about-block__figure">{timeInZone(start, zone)}</p>
      {bookedFor && <p>For {bookedFor}</p>}
      <AboutSub>
        {dots(clinician && `With ${clinician}`, bookedAt !== null && `booked ${formatDate(bookedAt, 'monthDay')}`)}
      </AboutSub>
      {phone && !samePhone(phone, contact.phones[0]) && <AboutSub>{COPY.remindersTo(formatPhone(phone))}</AboutSub>}
      {calendar === 'partly' && <AboutSub>A colleague’s line may have others.</AboutSub>}
      {contact.status === 'closed' && <AboutSub>Closing a contact doesn’t cancel visits or their reminders.</AboutSub>}
    </AboutBlock>
  )
}
