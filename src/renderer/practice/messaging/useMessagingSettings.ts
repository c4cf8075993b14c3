import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { usePatched } from '#renderer/data/usePatched.ts'
import { resetLinkPreviewSwitch } from '#renderer/messages/links/useLinkPreview.ts'
import type { MessagingSettings, ReminderSettings } from '#shared/messagingSettings.ts'

/** Every setting that is changed on its own, so that a refused change takes no other with it. */
export type MessagingFields = Pick<MessagingSettings, 'quiet_hours' | 'link_previews'> & ReminderSettings

const fieldsOf = ({ quiet_hours, link_previews, reminders }: MessagingSettings): MessagingFields => ({
  ...reminders,
  quiet_hours,
  link_previews,
})

async function send({ quiet_hours, link_previews, ...reminders }: Partial<MessagingFields>) {
  const patch = {
    ...(quiet_hours && { quiet_hours }),
    ...(link_previews && { link_previews }),
    ...(Object.keys(reminders).length > 0 && { reminders }),
  }
  const answer = await window.kivo.messaging.save(patch).finally(() => link_previews && resetLinkPreviewSwitch())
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
  const change = async (changes: Partial<MessagingFields>): Promise<boolean> => {
    const isSaved = await patch(changes)
    if (isSaved) saved()
    return isSaved
  }
  return { from, value, saving, error, change }
}
