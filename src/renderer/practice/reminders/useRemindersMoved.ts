import { fetchSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** Whether appointment reminders are set among the automations. Until that is certain, the settings keep them. */
export function useRemindersMoved(enabled = true): boolean {
  const moved = useLoad({
    key: ['practice', 'remindersMoved'],
    enabled,
    load: async () => {
      if (!(await fetchSettingsSnapshot()).flags.email_enabled) return false
      const { state } = await window.kivo.emailAutomations.list()
      return state === 'ok' || state === 'forbidden' || state === 'offline'
    },
  })
  return moved.data ?? false
}
