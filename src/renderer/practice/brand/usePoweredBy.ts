/*
 * Reads the choices from the settings snapshot and saves one place at a time. A flip sends only
 * its own place, such as website_chat: false, and the result is kept in the snapshot.
 */
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import type { PoweredBy, PoweredByPlace } from '#shared/practice/poweredBy.ts'

/** Where the practice shows the line that names Kivo; `value` lacks the places that nobody has decided on. */
export function usePoweredBy() {
  const saved = useSaved()
  const snapshot = useSettingsSnapshot()
  const { value, patch, error } = usePatched<Partial<PoweredBy>>(
    {
      data: snapshot.data?.practice.powered_by,
      reload: snapshot.reload,
      set: (next) =>
        snapshot.set((current) => {
          const { powered_by } = current.practice
          // `next` may be a value or an updater. An updater gets the choices now in the snapshot,
          // so it builds on earlier flips.
          const changed = next instanceof Function ? next(powered_by) : next
          return { ...current, practice: { ...current.practice, powered_by: changed } }
        }),
    },
    async (change) => {
      const answer = await window.kivo.settings.setPoweredBy(change)
      // Undefined stands for success, and a refused answer is handed on as the failure.
      return answer.ok ? undefined : answer
    },
    { failure: 'That couldn’t be saved. Try again.', inline: true },
  )
  const set = async (place: PoweredByPlace, on: boolean) => {
    if (await patch({ [place]: on })) saved()
  }
  return { value, set, error }
}
