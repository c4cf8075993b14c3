/*
 * Shows the details of one schedule item: a heading, a banner if a reply asked to cancel, and a
 * list of facts. Whether the item has a `group` decides most of the wording and which facts
 * appear: places taken for a group, and visit type, contact and booking details for a single
 * visit. The same props are passed on whole to the shared visit components, and day labels count
 * from `schedule.now` rather than from a clock read here.
 */
import { useSharersNote } from '#renderer/data/clients/useSharersNote.ts'
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import {
  bookedLabel,
  clientFirstName,
  placesLeft,
  sourceLabel,
  visitDayLabel,
  visitSpan,
  visitTitle,
} from '#renderer/schedule/model/scheduleWords.ts'
import { SCHEDULE_SPINE_COPY as COPY } from '#renderer/schedule/scheduleCopy.ts'
import { useVisitTypeOf } from '#renderer/schedule/visit/useVisitTypeOf.ts'
import {
  Fact,
  Facts,
  VideoLink,
  VisitDetail,
  VisitHeading,
  type VisitProps,
} from '#renderer/schedule/visit/VisitDetail.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

import { repliedCancel } from './spineWords.ts'

export function ScheduleSpineDetail(props: VisitProps) {
  const { item, schedule } = props
  const { group, clientName, clientPhone, clientEmail } = item
  // The service takes a family's reply for the visit of one of them.
  const sharersNote = useSharersNote({ name: eitherName(clientName), phone: clientPhone })
  const visitTypeOf = useVisitTypeOf([item])
  // The banner names the client only when the reply can be put down to one person. In a group it
  // could be anyone there, and with a shared phone it could be another of its owners, so both get
  // a vaguer word.
  const who = group ? 'Someone here' : sharersNote ? 'Someone' : clientFirstName(item)
  // Phone and email are filled in only when the client has a name, and email only when there is no
  // phone, so a client with both shows just the phone. A video visit without a link falls back to
  // its visit type. The note on who shares the phone is left out for groups.
  return (
    <VisitDetail {...props} contactLabel="Open contact">
      <VisitHeading
        {...props}
        eyebrow={<SectionMarker variant="eyebrow">{group ? 'Group time' : 'Visit'}</SectionMarker>}
        title={visitTitle(item)}
        sub={dots(!isLive(item.status) && 'Cancelled', schedule.calendarOf(item).name, !group && sourceLabel(item))}
      />
      {repliedCancel(item, schedule.cancelReplies) && (
        <Banner title={`${who} replied “Cancel”`}>
          {COPY.cancelFlag} {!group && sharersNote}
        </Banner>
      )}
      <Facts>
        <Fact term="When" small={visitSpan(item, schedule.zone)}>
          {visitDayLabel(item.start, schedule.now)}
        </Fact>
        {group ? (
          <Fact term="Booked" small={placesLeft(group)}>
            {group.members.length} of {group.capacity}
          </Fact>
        ) : (
          <>
            <Fact term={item.isVideo ? 'Video' : 'Visit type'}>
              {item.videoLink ? <VideoLink {...props} /> : visitTypeOf(item)}
            </Fact>
            <Fact term="Phone">{clientName && formatPhone(clientPhone)}</Fact>
            <Fact term="Email">{clientName && !clientPhone && clientEmail}</Fact>
            <Fact term="Booked">{bookedLabel(item, schedule.now)}</Fact>
          </>
        )}
      </Facts>
    </VisitDetail>
  )
}
