/*
 * Lists the changes made in the practice by day, with a filter by person and a button for older
 * pages. The first page comes from useLoad and older pages are appended to that same list, so the
 * filter's names, the day groups and the next cursor all derive from one value. groupActivity
 * turns the items into the rows shown.
 */
import { Select } from 'antd'

import './activityCard.css'
import { useState } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { timeLabel } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useNow } from '#ui/useNow.ts'

import { groupActivity } from './activityWords.ts'
import { SECURITY_KEY } from './securityKey.ts'

/**
 * Loading a page changes nothing, so a request with an unknown outcome can carry the same words as
 * one that failed.
 */
const OLDER_FAILED = 'Couldn’t load older changes. Try again.'

export function ActivityCard() {
  const [actorId, setActorId] = useState('')
  const today = useNow('day').getTime()
  const activity = useLoad({
    key: [...SECURITY_KEY, 'activity'],
    load: () => window.kivo.practiceSecurity.activity(null),
  })
  // The argument is the cursor the click was made with. If the list still ends at 'c2' when the
  // page for 'c2' arrives, its items go after the shown ones and its own next_before becomes the
  // new cursor; if the list now ends elsewhere, the page is dropped.
  const older = useAction((before: string) => window.kivo.practiceSecurity.activity(before), {
    check: null,
    inline: true,
    failure: OLDER_FAILED,
    codes: { UNKNOWN: OLDER_FAILED, NOT_SENT: OLDER_FAILED },
    // A page that no longer continues the list, which was reloaded meanwhile, would leave a gap.
    onDone: (page, before) =>
      activity.set((shown) =>
        shown.next_before === before ? { ...page, items: [...shown.items, ...page.items] } : shown,
      ),
  })

  const items = activity.data?.items ?? []
  // One entry per user id, however many changes that person made. Items without an id or name add
  // no option, and when the name differs between items, the last one in the list gives the label.
  const actors = new Map(
    items.flatMap(({ actor }) => (actor.user_id && actor.name ? [[actor.user_id, actor.name]] : [])),
  )
  // Filtering works on the pages already loaded and requests nothing; older pages are still
  // fetched for everyone.
  const days = groupActivity(items, actorId || null, today)
  const filter = (
    <Select
      aria-label="Whose changes"
      popupMatchSelectWidth={false}
      options={[{ value: '', label: 'Everyone' }, ...[...actors].map(([value, label]) => ({ value, label }))]}
      value={actorId}
      onChange={setActorId}
    />
  )

  // The key of a day is its first row's id, which exists because groupActivity adds a row whenever
  // it opens a day.
  return (
    <SettingsSection title="Activity" description="Changes to your practice, newest first." action={filter}>
      <Loaded from={activity} what="activity records" placeholder={<SkeletonList rows={3} label="Loading…" />}>
        {({ next_before: nextBefore }) => (
          <CardBody>
            {days.map(({ day, rows }) => (
              <div key={rows[0]?.item.id}>
                <h3 className="kivo-activity-card__day">{day}</h3>
                <ul className="kivo-activity-card__rows">
                  {rows.map(({ item, text, at }) => (
                    <li key={item.id} className="kivo-activity-card__row">
                      <Avatar name={item.actor.name ?? 'Kivo'} size={24} tone="soft" />
                      <span>{text}</span>
                      <span className="kivo-activity-card__time">{timeLabel(at)}</span>
                    </li>
                  ))}
                </ul>
              </div>
            ))}
            {days.length === 0 && <Hint>{actorId ? 'No changes by this person yet.' : 'No changes yet.'}</Hint>}
            <ErrorLine>{older.error}</ErrorLine>
            {nextBefore && (
              <ActionButton busy={older.busy} onClick={() => older.run(nextBefore)}>
                {older.busy ? 'Loading…' : 'Show older'}
              </ActionButton>
            )}
          </CardBody>
        )}
      </Loaded>
    </SettingsSection>
  )
}
