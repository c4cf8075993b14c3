/*
 * Renders a signpost to the reminder settings, or nothing while reminders haven't moved or the
 * messaging settings are loading. Those settings are only requested once the moved flag is true.
 * Without data, the signpost gets null reminders and falls back to the caller's `canManage`.
 */
import { useId } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ReminderSignpost } from '#renderer/practice/reminders/ReminderSignpost.tsx'
import { useRemindersMoved } from '#renderer/practice/reminders/useRemindersMoved.ts'

/** Shown only where reminders are set among the automations. */
export function MovedReminders({ canManage }: { canManage: boolean }) {
  const titleId = useId()
  const moved = useRemindersMoved()
  const messaging = useLoad({
    key: ['bookingSettings', 'messaging'],
    enabled: moved,
    load: () => window.kivo.messaging.get(),
  })
  if (!moved || messaging.loading) return null
  return (
    <ReminderSignpost
      className="kivo-card"
      titleId={titleId}
      reminders={messaging.data?.reminders ?? null}
      canOpen={messaging.data?.can_edit ?? canManage}
    />
  )
}
