import { Checkbox } from 'antd'
import { useMemo } from 'react'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { hasPhone } from '#renderer/contacts/list/contactRules.ts'
import { visitWhen } from '#renderer/contacts/story/storyWords.ts'
import { mayHaveMore, useVisitsOf, withoutSharers } from '#renderer/contacts/story/useStoryInput.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import { isInNameOf } from '#renderer/data/clients/isInNameOf.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { StillUsed } from '#renderer/data/needs/NeededBy.tsx'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { ScheduledTexts } from '#renderer/messages/texting/ScheduledTexts.tsx'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { phonesEverOf, wasTheirsOf } from '#shared/clients/phoneOwners.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { andList } from '#shared/values/words.ts'
import { useNow } from '#ui/useNow.ts'

interface OldNumberProps {
  admin: boolean
  contact: PersonRecord
  others: readonly PersonRecord[]
  phone: string
  /** It stands beside the number in the field, so nothing changes while it is kept. */
  isFurther?: boolean
  kept: boolean
  onChange: (kept: boolean) => void
  lines: readonly KnownLine[]
}

/** Asks whether a number is still the contact's, and says which reminders still go there. */
export function OldNumber({ admin, contact, others, phone, isFurther, kept, onChange, lines }: OldNumberProps) {
  const owners = usePastOwners()
  const wasTheirs = useMemo(() => wasTheirsOf(contact, owners), [contact, owners])
  const { visits, unreadable } = useVisitsOf(wasTheirs, lines, NO_MEMBERS, contact)
  const now = useNow().getTime()
  const zone = usePracticeZone()
  // The visits of those who keep a family's phone are to stay as they are.
  const sharers = others.filter((other) => hasPhone({ phones: phonesEverOf(other) }, phone))
  const ahead = withoutSharers(visits, contact, sharers)
    .filter((visit) => visit.live && visit.start > now && samePhone(visit.phone, phone))
    .filter(({ bookedFor }) => isInNameOf(contact, sharers, bookedFor))
    .toSorted((one, other) => one.start - other.start)
    .map(({ start }) => visitWhen(start, zone))
  const number = formatPhone(phone)
  const staying = others.filter((other) => hasPhone(other, phone)).map(listName)
  const choice = (
    <Checkbox checked={kept} onChange={({ target }) => onChange(target.checked)}>
      {COPY.keepNumber(number)}
    </Checkbox>
  )
  if (isFurther && kept) return <div>{choice}</div>
  return (
    <div>
      {choice}
      {/* A parent with a new phone has it for all of their children. */}
      {staying.length > 0 && (
        <p className="kivo-text-quiet">
          {andList(staying)} still {staying.length > 1 ? 'have' : 'has'} {number}.
        </p>
      )}
      {ahead.length > 0 && (
        <p className="kivo-text-quiet" role="status">
          {COPY.remindersStay(andList(ahead), number)}
        </p>
      )}
      {mayHaveMore(admin, unreadable, now) && (
        <p className="kivo-text-quiet">Reminders for visits on colleagues’ lines may still go there.</p>
      )}
      {!kept && (
        <>
          <ScheduledTexts phones={[phone]} />
          <StillUsed unsaved thing={{ kind: 'formerAddress', id: phone, person: contact }} />
        </>
      )}
    </div>
  )
}

const NO_MEMBERS: never[] = []
