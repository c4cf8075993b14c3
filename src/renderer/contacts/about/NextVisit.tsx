import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import type { StoryVisit } from '#renderer/contacts/story/buildStory.ts'
import { nextVisitLabel } from '#renderer/contacts/story/storyWords.ts'
import { formatDate, timeLabel } from '#shared/day.ts'
import { dots } from '#shared/words.ts'

import { AboutBlock, AboutSub } from './AboutBlock.tsx'

const WITHOUT_VISIT = { known: COPY.nothingBooked, unknown: COPY.visitsUnknown, loading: 'Checking…' }

export interface NextVisitProps {
  visit: StoryVisit | undefined
  calendar: keyof typeof WITHOUT_VISIT
  now: number
}

export function NextVisit({ visit, calendar, now }: NextVisitProps) {
  if (!visit) {
    return (
      <AboutBlock label={COPY.nextVisit}>
        <p>{WITHOUT_VISIT[calendar]}</p>
      </AboutBlock>
    )
  }
  const { start, clinician, bookedAt } = visit
  return (
    <AboutBlock label={nextVisitLabel(start, now)}>
      <p className="kivo-about-block__figure">{timeLabel(start)}</p>
      <AboutSub>
        {dots(clinician && `With ${clinician}`, bookedAt !== null && `booked ${formatDate(bookedAt, 'monthDay')}`)}
      </AboutSub>
    </AboutBlock>
  )
}
