/*
 * Draws a contact's story as a vertical timeline, from rows that arrive ready-made and newest
 * first. A day heading is put in wherever the day label changes, and each row turns its icon,
 * attention mark, link and fax state into what the timeline row shows. The column holds no state
 * of its own: loading, gaps in the data and older entries are all reported by the parent, which
 * also supplies the functions that reload or fetch more.
 */
import './storyColumn.css'
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { useDownloadConfirmation } from '#renderer/fax/model/useFaxAction.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { displayName, type PersonRecord } from '#shared/clients/contacts.ts'
import { Banner } from '#ui/Banner.tsx'
import {
  CalendarCheckIcon,
  CalendarIcon,
  CalendarXIcon,
  FaxIcon,
  MessageIcon,
  PersonPlusIcon,
  PhoneIncomingIcon,
  PhoneMissedIcon,
  PhoneOutgoingIcon,
  SirenIcon,
  VoicemailIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { spineTime } from '#ui/spine/spineText.ts'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'

import type { StoryRow } from './buildStory.ts'
import { storyDayLabel } from './storyWords.ts'

/** A row of the AI receptionist shows its glyph instead. */
const STORY_ICON: Record<StoryRow['icon'], KivoIcon | undefined> = {
  ai: undefined,
  siren: SirenIcon,
  'phone-in': PhoneIncomingIcon,
  'phone-out': PhoneOutgoingIcon,
  'phone-missed': PhoneMissedIcon,
  voicemail: VoicemailIcon,
  message: MessageIcon,
  calendar: CalendarIcon,
  'calendar-check': CalendarCheckIcon,
  'calendar-x': CalendarXIcon,
  'person-plus': PersonPlusIcon,
  fax: FaxIcon,
}

export interface StoryColumnProps {
  contact: PersonRecord
  rows: readonly StoryRow[]
  hasOlder: boolean
  showOlder: () => Promise<void>
  now: number
  loading: boolean
  incomplete: boolean
  filling: boolean
  reload: () => unknown
}

export function StoryColumn(props: StoryColumnProps) {
  const { contact, rows, hasOlder, showOlder, now, loading, incomplete, filling, reload } = props
  // One label per row, at the same index, so a heading appears where a label differs from the one
  // before: Today, Today, Yesterday gives headings above the first and third row. The first row
  // gets one because index -1 is undefined. Rows must stay sorted by day, since the label is also
  // the heading's React key and a day that came back later would repeat it.
  const days = rows.map(({ at }) => (at ? storyDayLabel(at, now) : COPY.storyNoDate))
  return (
    <div className="kivo-story-column" aria-busy={loading}>
      <div className="kivo-story-column__head">
        <h3 className="kivo-text-heading">{COPY.story}</h3>
        <span className="kivo-story-column__note">{COPY.newestFirst}</span>
      </div>
      {incomplete ? (
        <Banner tone="neutral" action="Try again" onAction={() => void reload()}>
          {COPY.storyIncomplete}
        </Banner>
      ) : (
        <StaleNote from={{ stale: false, filling, reload: async () => {} }} what="calls and texts" />
      )}
      {rows.length === 0 ? (
        <p className="kivo-story-column__note">
          {loading ? COPY.storyLoading : COPY.storyEmpty(contact.first_name.trim())}
        </p>
      ) : (
        <TimeSpine aria-label={`${displayName(contact)} story, newest first`}>
          {rows.flatMap((row, index) => [
            days[index] !== days[index - 1] && (
              <div key={days[index]} className="kivo-story-column__day" role="listitem">
                {days[index]}
              </div>
            ),
            <Row key={row.key} row={row} />,
          ])}
        </TimeSpine>
      )}
      {hasOlder && <ShowOlder what="calls and texts" load={showOlder} />}
    </div>
  )
}

function Row({ row: { key, at, title, sub, icon, attention, link, fax } }: { row: StoryRow }) {
  // False when a fax row's action is null, so that row has no Open at all. A row without a fax has
  // `undefined` here, which passes the check, and its link alone decides.
  const open = link && fax?.action !== null && (
    <SpineAction
      tone={fax?.action === 'open' ? 'primary' : 'quiet'}
      aria-label={`Open: ${title}`}
      onClick={() => navigateTo(link)}
    >
      Open
    </SpineAction>
  )
  // Open appears in one place only: as the standing action if the fax asks for it, otherwise on
  // hover. A fax with a confirmation therefore shows Confirmation all the time and Open on hover.
  return (
    <SpineRow
      id={key}
      {...(at ? spineTime(new Date(at)) : null)}
      kind={icon === 'ai' ? 'ai' : 'visit'}
      status={attention ? 'attention' : 'none'}
      title={title}
      subtitle={sub}
      icon={STORY_ICON[icon]}
      hoverActions={fax?.action !== 'open' && open}
      action={fax?.action === 'confirmation' ? <Confirmation faxId={fax.id} /> : fax && open}
    />
  )
}

/**
 * A component of its own, so that the download hook runs just for rows that offer a confirmation.
 * `Row` couldn't call it conditionally.
 */
function Confirmation({ faxId }: { faxId: string }) {
  const download = useDownloadConfirmation()
  return <SpineAction onClick={() => download.run(faxId)}>Confirmation</SpineAction>
}
