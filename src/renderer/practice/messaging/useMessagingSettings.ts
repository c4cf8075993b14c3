/*
 * Loads the messaging settings and saves changes to them field by field. The nested reminders are
 * flattened beside quiet hours and link previews, so that each can be patched alone, and are
 * nested again for the cache and for the service. A change goes from change to patch and then to
 * send, which merges it into the newest settings before saving.
 */
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import { resetLinkPreviewSwitch } from '#renderer/messages/links/useLinkPreview.ts'
import { MAX_REMINDER_TIMES } from '#renderer/practice/reminders/reminderWording.ts'
import type { MessagingSettings, ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { mergeFields } from '#shared/values/mergeChange.ts'

/** Every setting that is changed on its own, so that a refused change takes no other with it. */
export type MessagingFields = Pick<MessagingSettings, 'quiet_hours' | 'link_previews'> & ReminderSettings

/**
 * Flattens the settings. The set function below and send undo this by taking out quiet_hours and
 * link_previews and treating the rest as reminders, so a new field that isn't part of reminders
 * must be named in all three places.
 */
const fieldsOf = ({ quiet_hours, link_previews, reminders }: MessagingSettings): MessagingFields => ({
  ...reminders,
  quiet_hours,
  link_previews,
})

/** Whether a colleague's change and one's own make settings that the service takes, and that say what both meant. */
const goTogether = ({ quiet_hours: quiet, hours_before: times, channels }: Partial<MessagingFields>) =>
  (!quiet || quiet.start < quiet.end) &&
  (!times || (times.length > 0 && times.length <= MAX_REMINDER_TIMES)) &&
  (!channels || channels.sms || channels.email)

/** Quiet hours, times and channels are stored whole, so a change is made in what the service has now. */
async function send(changes: Partial<MessagingFields>, before: Partial<MessagingFields>) {
  // If the merged result breaks a rule in goTogether, for example with four reminder times where
  // three are allowed, the person's own change is sent without the merge. Fields that aren't in
  // the change stay out of the patch.
  const { messaging } = window.kivo
  const patch = await changeNewest(messaging.get, (newest) => {
    const merged = newest ? mergeFields(before, changes, fieldsOf(newest)) : changes
    const { quiet_hours, link_previews, ...reminders } = goTogether(merged) ? merged : changes
    return {
      ...(quiet_hours && { quiet_hours }),
      ...(link_previews && { link_previews }),
      ...(Object.keys(reminders).length > 0 && { reminders }),
    }
  })
  // The switch is reset whether the save succeeds or fails, but only if the patch held
  // link_previews.
  const answer = await messaging.save(patch).finally(() => patch.link_previews && resetLinkPreviewSwitch())
  return answer.ok ? fieldsOf(answer.settings) : answer
}

export function useMessagingSettings() {
  const saved = useSaved()
  const from = useLoad({ key: ['practice', 'messaging'], load: () => window.kivo.messaging.get() })
  const settings = from.data
  const { value, patch, saving, error } = usePatched<MessagingFields>(
    {
      data: settings ? fieldsOf(settings) : undefined,
      reload: from.reload,
      // The cache may be empty, and then there is nothing to patch. Otherwise next is either the
      // new fields or a function of the current ones, and both end up nested again.
      set: (next) =>
        from.set((current) => {
          if (!current) return current
          const { quiet_hours, link_previews, ...reminders } = next instanceof Function ? next(fieldsOf(current)) : next
          return { ...current, quiet_hours, link_previews, reminders }
        }),
    },
    send,
    { failure: 'That couldn’t be saved. Try again.', inline: true },
  )
  // Resolves to false when the save fails, so a caller can keep its draft. The saved notice is
  // given only after success.
  const change = async (changes: Partial<MessagingFields>): Promise<boolean> => {
    const isSaved = await patch(changes)
    if (isSaved) saved()
    return isSaved
  }
  return { from, value, saving, error, change }
}
