/*
 * Puts together the page about one contact: a header, the story of calls, texts, visits and faxes,
 * and two columns of details. useStoryInput and useStoryFaxes load the events, which are narrowed
 * to this contact, taking into account people who share a number, and then passed to buildStory. A
 * crisis call is worked out before that, because the story is told which call the block above it
 * shows. `most` sets how much is loaded as well as how many rows appear, so showing older rows
 * raises both. Edits go out through `changes`, and `read.reload` and `fax.reload` fetch the events
 * again.
 */
import { useMemo, useState } from 'react'

import './contactStory.css'
import { AboutBlock, AboutSub } from '#renderer/contacts/about/AboutBlock.tsx'
import { ContactPaymentFields } from '#renderer/contacts/about/ContactPaymentFields.tsx'
import { Duplicates } from '#renderer/contacts/about/Duplicates.tsx'
import { NextVisit } from '#renderer/contacts/about/NextVisit.tsx'
import { ReferredBy } from '#renderer/contacts/about/ReferredBy.tsx'
import { Tags } from '#renderer/contacts/about/Tags.tsx'
import { TeamNote } from '#renderer/contacts/about/TeamNote.tsx'
import { TextingConsent } from '#renderer/contacts/about/TextingConsent.tsx'
import type { ContactPaymentsView } from '#renderer/contacts/about/useContactPaymentsView.ts'
import { WhoIsThis } from '#renderer/contacts/about/WhoIsThis.tsx'
import type { ContactChanges } from '#renderer/contacts/contactChanges.ts'
import { sourceKindOf } from '#renderer/contacts/contactsCopy.ts'
import { hasPhone } from '#renderer/contacts/list/contactRules.ts'
import { lineNameIn, type Activity } from '#renderer/contacts/useActivity.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { fullName, type ClinicianOption, type PersonRecord } from '#shared/clients/contacts.ts'
import { phonesEverOf, wasTheirsOf } from '#shared/clients/phoneOwners.ts'
import { currentLines, type KnownLine } from '#shared/lines/lines.ts'
import { useNow } from '#ui/useNow.ts'

import { buildStory, namesOn, nextVisitOf } from './buildStory.ts'
import { contactCrisis, crisisPlacement } from './contactCrisis.ts'
import { CrisisBlock } from './CrisisBlock.tsx'
import { isInNameOf } from './isInNameOf.ts'
import { StoryColumn } from './StoryColumn.tsx'
import { StoryHeader } from './StoryHeader.tsx'
import { useStoryFaxes } from './useStoryFaxes.ts'
import { mayHaveMore, useStoryInput, withoutSharers } from './useStoryInput.ts'

/**
 * The number of rows at first. Each request for older ones doubles it: 80, 160, 320.
 */
const ROWS = 80

export interface ContactStoryProps {
  admin: boolean
  contact: PersonRecord
  /** A colleague has deleted or merged the contact, which stays open for an unsaved note. */
  gone: boolean
  /** All of them, for finding duplicates. */
  contacts: readonly PersonRecord[]
  knownTags: readonly string[]
  lines: readonly KnownLine[]
  members: readonly ClinicianOption[]
  activity: Activity
  paymentsView: ContactPaymentsView
  changes: ContactChanges
  onEdit: () => void
  onWritingNote: (writing: boolean) => void
}

/** Everything about one contact. Key it by the contact, so that nothing typed carries over to the next. */
export function ContactStory(props: ContactStoryProps) {
  const { admin, contact, contacts, knownTags, lines, members, activity, paymentsView, changes, onEdit } = props
  const now = useNow().getTime()
  const zone = usePracticeZone()
  const firstName = contact.first_name.trim()
  // Null for nobody assigned as well as for an id that isn't among the members.
  const memberName = (id: string | null | undefined) => members.find((member) => member.id === id)?.name ?? null
  // Kept between renders because the story below depends on it: a new function each time would
  // rebuild the story on each render.
  const lineName = useMemo(() => lineNameIn(lines), [lines])
  const owners = usePastOwners()
  const wasTheirs = useMemo(() => wasTheirsOf(contact, owners), [contact, owners])
  const [most, setMost] = useState(ROWS)
  const input = useStoryInput(contact, wasTheirs, activity, lines, members, most)
  const { calls, voicemails, texts, visits: booked, calendar, knowsAllVisits, reach, ...read } = input
  const fax = useStoryFaxes(contact, members)
  const [faxes, referrer] = [fax.rows, fax.office?.name]

  const { openCrises } = activity
  // Looks through both lists, so an open crisis counts even if its call isn't among those loaded
  // for the story.
  const crisis = useMemo(() => contactCrisis([...openCrises, ...calls], wasTheirs), [openCrises, calls, wasTheirs])
  const placement = crisis && crisisPlacement(crisis, now)
  // A crisis placed in the story stays an ordinary row there. Any other placement puts it in the
  // block under the header.
  const inHeader = placement === 'story' ? null : crisis
  const crisisInBlock = inHeader?.id
  // Other contacts who have or had a number in common with this one, such as a mother and daughter
  // on one phone. Their events can't be told apart by number alone, so each comes with its own
  // `wasTheirs`.
  const sharers = useMemo(() => {
    const phones = phonesEverOf(contact)
    return contacts
      .filter((other) => other.person_id !== contact.person_id)
      .filter((other) => phonesEverOf(other).some((phone) => hasPhone({ phones }, phone)))
      .map((other) => ({ ...other, wasTheirs: wasTheirsOf(other, owners) }))
  }, [contact, contacts, owners])
  // Someone else is listed under exactly the same name, so a visit in that name may not be this
  // contact's.
  const hasNamesake = useMemo(
    () => contacts.some((other) => other.person_id !== contact.person_id && listName(other) === listName(contact)),
    [contact, contacts],
  )
  const visits = useMemo(() => withoutSharers(booked, contact, sharers), [booked, contact, sharers])
  // Those of a family show for each of them, but first comes the client's own, and forms are for that one.
  const own = visits.filter(({ bookedFor }) => isInNameOf(contact, sharers, bookedFor))
  // Only the contact's own visits count here, so this stays undefined when just a relative has one
  // booked.
  const nextVisitAt = nextVisitOf(own, now)?.start
  // The contact's own visit wins even if a relative's is sooner: with theirs on Friday and a
  // brother's on Tuesday, Friday shows. Without one of their own, the brother's Tuesday does.
  const nextVisit = nextVisitOf(nextVisitAt ? own : visits, now)
  // Whatever buildStory receives must be in the list of dependencies too, or the story would go on
  // showing old values. `now` is among them, so the story is built again as time moves on.
  const story = useMemo(
    () =>
      buildStory({
        contact,
        wasTheirs,
        sharers,
        calls,
        voicemails,
        texts,
        visits,
        zone,
        faxes,
        referrer,
        lineName,
        crisisInBlock,
        now,
      }),
    [
      contact,
      wasTheirs,
      sharers,
      calls,
      voicemails,
      texts,
      visits,
      zone,
      faxes,
      referrer,
      lineName,
      crisisInBlock,
      now,
    ],
  )

  // Relies on the newest rows coming first. Rows from before `reach` are held back, even if they
  // are within `most`. With 100 rows, `most` at 80 and `reach` at -Infinity, 80 show and older
  // ones are offered; after one request `most` is 160, all 100 show and the offer ends.
  const rows = story.slice(0, most).filter(({ at }) => at >= reach)

  // The header may say that there are no visits only for an admin, with all visits known and none
  // unreadable, since an empty list alone could mean that some weren't read. For a crisis, the
  // number to call is the callback's, then the caller's if the contact still has it, then the
  // contact's first, and empty if there is none. That keeps a number which is no longer theirs
  // from being offered just because the call came from it. The story counts as loading or
  // incomplete as soon as either the events or the faxes are.
  return (
    <section className="kivo-contact-story" aria-label={listName(contact)}>
      <StoryHeader
        contact={contact}
        clinician={memberName(contact.assigned_to)}
        noVisits={admin && knowsAllVisits && read.unreadable.length === 0 && visits.length === 0}
        nextVisitAt={nextVisitAt}
        fax={fax}
        crisisOpen={placement === 'open'}
        now={now}
        changes={changes}
        onEdit={onEdit}
      />
      {inHeader && (
        <CrisisBlock
          call={inHeader}
          phone={
            inHeader.callback?.phone ??
            (hasPhone(contact, inHeader.from_number) ? inHeader.from_number : (contact.phones[0] ?? ''))
          }
          firstName={namesOn({ contact, sharers }, inHeader.from_number, inHeader.created_at)}
          lineName={lineName(inHeader.line_id)}
          now={now}
          onChanged={read.reload}
        />
      )}
      <div className="kivo-contact-story__columns">
        <StoryColumn
          contact={contact}
          rows={rows}
          hasOlder={rows.length < story.length || reach > -Infinity}
          showOlder={async () => setMost(2 * most)}
          now={now}
          loading={read.loading || fax.loading}
          incomplete={read.incomplete || fax.incomplete}
          filling={activity.filling}
          reload={() => Promise.all([read.reload(), fax.reload()])}
        />
        <aside className="kivo-contact-story__about kivo-contact-story__first" aria-label="About">
          <NextVisit
            contact={contact}
            visit={nextVisit}
            calendar={calendar === 'known' && mayHaveMore(admin, read.unreadable, now) ? 'partly' : calendar}
            hasNamesake={hasNamesake}
            now={now}
            zone={zone}
          />
          <ContactPaymentFields contact={contact} view={paymentsView} onSaved={changes.put} />
          {fax.office && (
            <ReferredBy contact={contact} contacts={contacts} office={fax.office} canSend={fax.canSend} now={now} />
          )}
          {!fullName(contact) && <WhoIsThis contact={contact} nextVisitAt={nextVisitAt} now={now} />}
          <TeamNote
            personId={contact.person_id}
            note={contact.notes}
            gone={props.gone}
            onWriting={props.onWritingNote}
            onSave={(notes) => changes.update(contact.person_id, { notes })}
          />
        </aside>
        <aside className="kivo-contact-story__about" aria-label="More about them">
          {paymentsView.on && (
            <TextingConsent
              contact={contact}
              texts={texts}
              conversations={activity.convs}
              lines={currentLines(lines)}
              memberName={memberName}
              onRecorded={changes.put}
            />
          )}
          <Tags
            contact={contact}
            knownTags={knownTags}
            onChange={(edit) => changes.changeTags(contact.person_id, edit)}
          />
          <Duplicates
            contact={contact}
            contacts={contacts}
            onMerge={(other) => changes.merge(contact.person_id, other.person_id)}
          />
          {contact.status === 'new' && sourceKindOf(contact) !== 'manual' && (
            <AboutBlock>
              <AboutSub>
                Added automatically. A text to {firstName || 'them'}, or a call of two minutes, marks them Contacted.
              </AboutSub>
            </AboutBlock>
          )}
        </aside>
      </div>
    </section>
  )
}
