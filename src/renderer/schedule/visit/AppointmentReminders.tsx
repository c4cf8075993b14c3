/*
 * Loads the reminders of one visit by its id and lists them, each with an icon, a title, a status
 * tag and any reason that holds it back. The wording of a row comes from reminderRow; the
 * component adds what stops the client from being reached by text or email. Loading, failure and
 * an empty list each get a line of their own, while a null answer hides the whole section.
 */
import { useId } from 'react'

import { useChannelPref } from '#renderer/data/clients/useChannelPref.ts'
import { useReach } from '#renderer/data/clients/useReach.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { bookedAt, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import { permitFor } from '#shared/clients/clientReach.ts'
import { MailIcon, MessageIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { reminderRow } from './reminderWords.ts'

interface AppointmentRemindersProps {
  item: ScheduleItem
  now: number
  /** Whether the visit's line can text. Undefined where nobody can tell. */
  canText: boolean | undefined
}

export function AppointmentReminders({ item, now, canText }: AppointmentRemindersProps) {
  const headingId = useId()
  const facts = useSendingFacts()
  const { data, loading, failed, stale } = useLoad({
    key: ['schedule', 'reminders', item.id],
    load: () => window.kivo.messaging.appointmentReminders(item.id),
  })
  const { text } = useReach(item.clientPhone, {
    lineId: item.actionLineId ?? undefined,
    given: { at: bookedAt(item), by: item.clientName },
  })
  // The hooks have to stay above the null return below, because React needs the same hooks in the
  // same order on every render.
  const email = permitFor('email', { pref: useChannelPref(item.clientEmail) })
  // Null: the service keeps no reminders for this kind of visit.
  if (data === null) return null
  return (
    <section className="kivo-schedule__field" aria-labelledby={headingId}>
      <h3 id={headingId} className="kivo-schedule__label">
        Reminders
      </h3>
      {(failed || stale) && <p className="kivo-schedule__hint">Couldn’t load the reminders.</p>}
      {loading && <p className="kivo-schedule__hint">Loading…</p>}
      {data?.length === 0 && (
        <p className="kivo-schedule__hint">
          No reminders for this appointment.{' '}
          {kivoConfig.practiceScope && (
            <LinkButton onClick={() => navigateTo('/settings?tab=messaging')}>Reminder settings</LinkButton>
          )}
        </p>
      )}
      {data?.map((reminder) => {
        // A canText of false from the visit's own line stands. Only undefined falls back to the
        // practice-wide fact, since ?? passes false through.
        const { isText, isAhead, title, tone, line, reason } = reminderRow(reminder, now, {
          ...facts,
          canText: canText ?? facts.canText,
          // Those are other visits' lines.
          silentCalendars: [],
        })
        // Only a reminder that is still ahead can have an obstacle. For one already sent or held
        // back this is false, which renders nothing, so a row never advises reminding someone who
        // was reminded.
        const obstacle = isAhead && (isText ? text : email).reason
        return (
          <div key={title} className="kivo-visit-detail__reminder">
            {isText ? <MessageIcon size={16} /> : <MailIcon size={16} />}
            <div className="kivo-schedule__lines">
              {title}
              <StatusTag tone={tone}>{line}</StatusTag>
              {reason && <small>{reason}</small>}
              {obstacle && <small>{obstacle} Remind them yourself.</small>}
            </div>
          </div>
        )
      })}
    </section>
  )
}
