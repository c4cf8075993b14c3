/*
 * Lets the person choose how long a pause of their calls lasts. The value is read from the shared
 * calls record and saved through `myCallsStore`, so other screens that use the store see the new
 * length too.
 */
import { Select } from 'antd'

import { myCallsStore } from '#renderer/account/myCallsStore.ts'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useMyCalls } from '#renderer/account/useMyCalls.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { plural } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

const LABEL = 'Pause my calls lasts'
const HOURS = [1, 2, 4, 8, 12, 24]

export function PauseLengthCard() {
  const calls = useMyCalls()
  const save = useAction((hours: number) => myCallsStore.setPauseHours(hours), {
    check: myCallsStore.refresh,
    inline: true,
    onDone: useSaved(),
  })
  // Nothing is known yet, or the service knows no pauses, so there is no length to show.
  if (!calls) return null
  // A stored length outside the list stays selectable: 6 gives 1, 2, 4, 6, 8, 12, 24. The set
  // drops the double when it is listed, and without the comparison 12 would sort before 2.
  const choices = [...new Set([...HOURS, calls.pause_hours])].toSorted((one, other) => one - other)
  return (
    <>
      <SettingsSection>
        <SettingsRow
          label={LABEL}
          description="On all your lines and your phone"
          control={
            <Select
              aria-label={LABEL}
              options={choices.map((value) => ({ value, label: plural(value, 'hour') }))}
              popupMatchSelectWidth={false}
              disabled={save.busy}
              value={calls.pause_hours}
              onChange={(hours) => save.run(hours)}
            />
          }
        />
      </SettingsSection>
      <ErrorLine>{save.failure && 'Couldn’t save how long a pause lasts. Try again.'}</ErrorLine>
    </>
  )
}
