// What the two layouts' details share. Each layout supplies its own heading and facts.
import { useEffect, useRef, type ReactNode } from 'react'

import './visitDetail.css'
import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { findWhoWrote } from '#renderer/data/clients/whoWrote.ts'
import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { bookedAt, isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { contactPath, navigateTo, textsPath } from '#renderer/frame/shell/navigation.ts'
import { openContactOf } from '#renderer/frame/shell/openContactOf.ts'
import { clientLabel, sourceLabel } from '#renderer/schedule/model/scheduleWords.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import { clinicianOptions } from '#shared/clients/contacts.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { eitherName, leaverOf } from '#shared/clients/phoneOwners.ts'
import { videoLinkLabel } from '#shared/schedule/videoLink.ts'
import { dots, possessive } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import {
  ChevronRightIcon,
  HourglassIcon,
  MessageGroupIcon,
  MessageIcon,
  PersonIcon,
  PhoneIcon,
  XIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AppointmentReminders } from './AppointmentReminders.tsx'

/**
 * The schedule comes along with the item because it holds the selection, the action error and the
 * cancelling state that these components read or change.
 */
export interface VisitProps {
  item: ScheduleItem
  schedule: Schedule
}

/**
 * Frames the children between the focus handling and the actions. A group gets its list of
 * members, a single visit its own actions. The action error shows below either one, so the
 * components inside report failures through the schedule instead of drawing them.
 */
export function VisitDetail({ children, ...props }: VisitProps & { contactLabel: string; children: ReactNode }) {
  const { item, schedule } = props
  const detail = useRef<HTMLDivElement>(null)
  // A keyboard reaches the detail without passing every other block, and gets back to where it was.
  useEffect(() => {
    // The opener has to be read before the panel takes focus, or it would be the panel itself.
    const [opener, panel] = [document.activeElement, detail.current]
    panel?.focus({ preventScroll: true })
    return () => {
      // Focus falls to the body when the focused element is removed. Only then is it given back;
      // if the user has already moved to another control, it stays there.
      if (opener instanceof HTMLElement && document.activeElement === document.body) opener.focus()
    }
  }, [])
  return (
    <div
      ref={detail}
      className="kivo-schedule__stack kivo-visit-detail"
      tabIndex={-1}
      onKeyDown={({ key }) => key === 'Escape' && schedule.select(null)}
    >
      {children}
      {item.group ? <GroupMembers {...props} /> : <VisitActions {...props} />}
      <ErrorLine>{schedule.actionError}</ErrorLine>
    </div>
  )
}

/**
 * Draws the title row for a layout's own title and sub line. Closing only clears the selection in
 * the schedule.
 */
export function VisitHeading({
  item,
  schedule,
  eyebrow,
  title,
  sub,
}: VisitProps & { eyebrow?: ReactNode; title: string; sub: string }) {
  const { clinicianSub, group } = item
  // Clinicians may share a calendar, and the client was told whom they see.
  const { data: users = [] } = usePracticeUsers(!!clinicianSub)
  // A group, a visit without a clinician and an id that matches nobody all fall back to the
  // schedule's leaver note. So does the time while the users are loading, since the list is empty
  // until then.
  const clinician = !group && clinicianOptions(users).find(({ id }) => id === clinicianSub)
  return (
    <header className="kivo-visit-detail__heading">
      <ActionButton look="icon" aria-label="Close" onClick={() => schedule.select(null)}>
        <XIcon size={16} />
      </ActionButton>
      {eyebrow}
      <h2 className="kivo-visit-detail__title">{title}</h2>
      <p className="kivo-schedule__hint">
        {dots(sub, clinician ? `With ${clinician.name}` : schedule.leaverNote(item))}
      </p>
    </header>
  )
}

export function Facts({ children }: { children: ReactNode }) {
  return <dl className="kivo-visit-detail__facts">{children}</dl>
}

/** Left out when it has no value. */
export function Fact({ term, small, children }: { term: ReactNode; small?: ReactNode; children: ReactNode }) {
  // Falsy covers 0 and empty text as well as null. An element counts as a value even if it renders
  // nothing itself, so callers should pass null rather than an empty component.
  if (!children) return null
  return (
    <div>
      <dt>{term}</dt>
      <dd className="kivo-schedule__lines">
        <span>{children}</span>
        {small && <small>{small}</small>}
      </dd>
    </div>
  )
}

/**
 * Shows a label for the link, while the button copies the link itself. A failed copy appears as
 * the action error at the foot of the detail.
 */
export function VideoLink({ item, schedule }: VisitProps) {
  return (
    <>
      {videoLinkLabel(item.videoLink)}
      <br />
      <CopyButton
        text={item.videoLink ?? ''}
        label="Copy link"
        copiedName="Link copied"
        onFailed={() => schedule.setActionError(item, 'Couldn’t copy the link.')}
      />
    </>
  )
}

/**
 * Lists the people who share one time. Choosing somebody selects that member's key, which is how
 * the user gets to call, text or cancel for one person: none of these is offered for the group as
 * a whole.
 */
function GroupMembers({ item, schedule }: VisitProps) {
  const waiting = schedule.waitingFor(item)
  // Without messageGroup the button is left out, not disabled.
  const { messageGroup } = schedule.groupTools
  return (
    <>
      {waiting > 0 && (
        <p className="kivo-schedule__row">
          <HourglassIcon size={16} />
          {waiting} waiting for this day <LinkButton onClick={schedule.openWaitlist}>Open waitlist</LinkButton>
        </p>
      )}
      <ul className="kivo-schedule__list" aria-label="Clients at this time">
        {item.group?.members.map((member) => (
          <li key={member.key}>
            <button type="button" className="kivo-schedule__entry" onClick={() => schedule.select(member.key)}>
              <span className="kivo-schedule__lines">
                <strong>{clientLabel(member)}</strong>
                <small>{dots(schedule.cancelReplies.has(member.id) && 'Replied Cancel', sourceLabel(member))}</small>
              </span>
              <ChevronRightIcon size={14} />
            </button>
          </li>
        ))}
      </ul>
      {messageGroup && (
        <ActionButton onClick={() => messageGroup(item)}>
          <MessageGroupIcon size={16} />
          Message the group
        </ActionButton>
      )}
      <p className="kivo-schedule__hint">Open someone to call, text or cancel their place.</p>
    </>
  )
}

/**
 * Offers what can be done for a single visit. Cancelling here only hands the item to the schedule;
 * the question and the request belong to CancelDialog.
 */
function VisitActions({ item, schedule, contactLabel }: VisitProps & { contactLabel: string }) {
  const { id, start, end, clientPhone: phone, videoLink } = item
  const givenAt = bookedAt(item)
  // The hook has to run even for a visit without a phone, hence the fallback. The Call button is
  // drawn only when there is a phone.
  const calling = useCallBack(item.actionLineId, phone ?? '')
  // Whoever answers there now may be another client.
  const movedOn = leaverOf(usePastOwners(), phone, givenAt, item.clientName)
  // True when nothing says the number changed hands, or when the number is shared and the phone
  // now on record is still this one. In that second case both the hint and the reach buttons show.
  // When it is false, Call and Text disappear, so nobody reaches a stranger about this visit.
  const mayBeTheirs = !movedOn || (movedOn.shared && samePhone(movedOn.phoneNow, phone))

  // A failed or skipped search leaves the contact undefined. The contact still opens then, because
  // openContactOf also gets the name, phone and email given with the visit.
  async function openContact() {
    const client = { name: eitherName(item.clientName) || null, phone, email: item.clientEmail, at: givenAt }
    // Of those who share a phone, nobody can tell which it is. Contacts then shows all of them.
    const contact = Array.isArray(item.clientName) ? undefined : await findWhoWrote(client).catch(() => undefined)
    openContactOf(client, contact?.person_id, phone)
  }

  function addToCalendar() {
    // Clears an earlier message first, so a second try doesn't run under the old error.
    schedule.setActionError(item, null)
    // The visit's id serves as the event's uid, the field by which iCalendar identifies an event.
    // Times go out as UTC strings, and spreading an absent video link adds neither a location nor
    // a description.
    window.kivo.schedule
      .openIcs({
        uid: id,
        start: new Date(start).toISOString(),
        end: new Date(end).toISOString(),
        summary: dots(clientLabel(item), schedule.calendarOf(item).name),
        ...(videoLink && { location: videoLink, description: `Video visit: ${videoLink}` }),
      })
      .catch(() => schedule.setActionError(item, 'Couldn’t open your calendar app.'))
  }

  // A known former owner gets a button to their own contact page, by person id. Without a name
  // there is only the hint, as there is nobody to point to. Reminders are listed only while the
  // visit is live.
  return (
    <>
      {movedOn && (
        <>
          <p className="kivo-schedule__hint">
            {movedOn.name
              ? `${formatPhone(phone)} isn’t ${possessive(movedOn.name)} number any more.`
              : `${formatPhone(phone)} is someone else’s number now.`}
          </p>
          {movedOn.name && (
            <div className="kivo-visit-detail__reach">
              <ActionButton onClick={() => navigateTo(contactPath(movedOn.personId))}>
                <PersonIcon size={15} />
                {contactLabel}
              </ActionButton>
            </div>
          )}
        </>
      )}
      {phone && mayBeTheirs && (
        <div className="kivo-visit-detail__reach">
          <ActionButton busy={calling.busy} onClick={calling.run}>
            <PhoneIcon size={15} />
            Call
          </ActionButton>
          <ActionButton onClick={() => navigateTo(textsPath(phone, item.actionLineId))}>
            <MessageIcon size={15} />
            Text
          </ActionButton>
          <ActionButton onClick={() => void openContact()}>
            <PersonIcon size={15} />
            {contactLabel}
          </ActionButton>
        </div>
      )}
      {isLive(item.status) && (
        <AppointmentReminders item={item} now={schedule.now} canText={schedule.canRemindByText(item)} />
      )}
      <div className="kivo-visit-detail__links">
        <LinkButton onClick={addToCalendar}>Add to my calendar (.ics)</LinkButton>
        <LinkButton tone="urgent" onClick={() => schedule.setCancelling(item)}>
          Cancel appointment
        </LinkButton>
      </div>
    </>
  )
}
