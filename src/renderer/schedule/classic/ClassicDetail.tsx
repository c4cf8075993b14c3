/*
 * Shows the pressed visit beside the classic grid, by filling the shared visit detail with a
 * heading and a short list of facts. A group time and a single appointment go through the same
 * frame and differ in the facts after the day.
 */
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import {
  bookedLabel,
  placesLeft,
  sourceLabel,
  visitDayLabel,
  visitSpan,
  visitTitle,
} from '#renderer/schedule/model/scheduleWords.ts'
import { useVisitTypeOf } from '#renderer/schedule/visit/useVisitTypeOf.ts'
import {
  Fact,
  Facts,
  VideoLink,
  VisitDetail,
  VisitHeading,
  type VisitProps,
} from '#renderer/schedule/visit/VisitDetail.tsx'
import { dots } from '#shared/values/words.ts'
import { CalendarIcon, GlobeIcon, GroupIcon, VideoIcon } from '#ui/icons/icons.ts'

export function ClassicDetail(props: VisitProps) {
  const { item, schedule } = props
  // With a group, the facts show how many are booked and the places left. Without one, they show
  // the visit type, with its video link if there is one, and where the booking came from.
  const { group } = item
  // The hook takes a list, so the single visit is wrapped in one.
  const visitTypeOf = useVisitTypeOf([item])
  return (
    <aside className="kivo-classic-grid__detail" aria-label={group ? 'Group time' : 'Appointment'}>
      <VisitDetail {...props} contactLabel="Contact">
        <VisitHeading
          {...props}
          title={visitTitle(item)}
          sub={dots(!isLive(item.status) && 'Cancelled', schedule.calendarOf(item).name)}
        />
        <Facts>
          <Fact term={<CalendarIcon size={16} />} small={visitSpan(item, schedule.zone)}>
            {visitDayLabel(item.start, schedule.now)}
          </Fact>
          {group ? (
            <Fact term={<GroupIcon size={16} />} small={placesLeft(group)}>
              {group.members.length} booked
            </Fact>
          ) : (
            <>
              <Fact term={<VideoIcon size={16} />} small={item.videoLink && <VideoLink {...props} />}>
                {visitTypeOf(item)}
              </Fact>
              <Fact term={<GlobeIcon size={16} />} small={bookedLabel(item, schedule.now)}>
                {sourceLabel(item)}
              </Fact>
            </>
          )}
        </Facts>
      </VisitDetail>
    </aside>
  )
}
