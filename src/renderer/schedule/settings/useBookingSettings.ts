import { useId, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { setWaitlistOnPages } from '#renderer/lines/hours/bookingForms.ts'
import {
  calendarInTurn,
  readCalendarSettings,
  readPracticeHours,
  type CalendarSettings,
} from '#renderer/lines/hours/calendarSettings.ts'
import { namedCalendars } from '#renderer/schedule/calendars.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { schedulingConfigFrom, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { hasWaitlist } from '#shared/schedule/bookingStep.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { recordOf } from '#shared/values/read.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'

type SchedulingChange = Parameters<typeof window.kivo.lines.updateScheduling>[1]

type SaveStatus =
  | { state: 'idle' | 'saving' | 'saved' | 'unsaved' }
  | { state: 'error'; text: string; retry?: () => unknown }
export type SettingsStore = ReturnType<typeof useBookingSettings>

/** Null for a line whose settings couldn't be read. */
type ByLine = Record<string, CalendarSettings | null>

const SWITCH_FIELDS = { enabled: 'enabled', notifyLineId: 'notify_line_id', hoursSource: 'hours_source' } as const

export const saveErrorText = (error: unknown, otherwise: string): string => parseApiError(error)?.message ?? otherwise

export function useBookingSettings(lines: readonly LineRecord[]) {
  const lineIds = lines.map(({ id }) => id)
  const key = ['bookingSettings', useId(), lineIds] as const
  const read = async (id: string) =>
    [id, await calendarInTurn(id, () => readCalendarSettings(id)).catch(() => null)] as const
  const settings = useLoad<ByLine>({
    key,
    load: async () => Object.fromEntries(await Promise.all(lineIds.map(read))),
    // Reads are refused during a lock.
    live: { subscribe: (changed) => window.kivo.session.onUnlocked(changed), focus: false, pollMs: false },
  })
  const [status, setStatus] = useState<SaveStatus>({ state: 'idle' })
  const [recordStatus, setRecordStatus] = useState<SaveStatus>({ state: 'idle' })

  const current = (id: string) => queryClient.getQueryData<ByLine>(key)?.[id]
  const show = (id: string, fields: Partial<CalendarSettings>) =>
    settings.set((all) => (all[id] ? { ...all, [id]: { ...all[id], ...fields } } : all))

  /** `body` is asked when the request's turn has come. The schedule may be on screen again by the time it is answered. */
  function update<Body extends SchedulingChange>(
    id: string,
    body: () => Body | Promise<Body>,
    onSaved?: (data: Record<string, unknown>, sent: Body) => void,
  ): Promise<void> {
    const isCurrent = sameSession()
    const saved = calendarInTurn(id, async () => {
      if (!isCurrent()) throw new Error('The session ended before the change was sent.')
      const sent = await body()
      const { data } = await window.kivo.lines.updateScheduling(id, sent)
      onSaved?.(recordOf(data), sent)
      void reloadQueries(['schedule'])
    })
    finishBeforeLeaving(saved.catch(() => {}))
    return saved
  }

  /** The whole record is sent, so the edits are made in the newest one: a colleague's time off must not be undone. */
  const saveRecord = (id: string, applyTo: (newest: SchedulingConfig) => SchedulingConfig) =>
    update(
      id,
      async () => {
        let had = false
        const changed = await changeNewest(
          () => readCalendarSettings(id),
          ({ config }) => {
            if (!config) throw new Error('Booking is no longer set up for this line.')
            had = hasWaitlist(config)
            return applyTo(config)
          },
        )
        // Before the calendar, so that another try after a failure finds the same change.
        if (hasWaitlist(changed) !== had) await setWaitlistOnPages(id, !had)
        return changed
      },
      (_data, config) => show(id, { config }),
    )

  /** The new calendar follows the practice's hours, if there are any. */
  async function setUp(id: string) {
    await window.kivo.lines.enableScheduling(id)
    void reloadQueries(['schedule'])
    const [{ hoursSource }, hours] = await Promise.all([readCalendarSettings(id), readPracticeHours()])
    if (hoursSource === 'own' && hours) await update(id, () => ({ hours_source: 'practice' }))
  }

  const saveVideoLink = (id: string, link: string | null) =>
    update(
      id,
      () => ({ video_link: link }),
      (data) => {
        const { video_link = link, modality_options = [] } = schedulingConfigFrom(data)
        const config = current(id)?.config
        if (config) show(id, { config: { ...config, video_link, modality_options } })
      },
    )

  /** Shows the change at once, and takes it back if it fails. */
  async function saveSwitch<Field extends keyof typeof SWITCH_FIELDS>(
    id: string,
    field: Field,
    value: CalendarSettings[Field],
  ) {
    const before = current(id)?.[field]
    show(id, { [field]: value })
    setStatus({ state: 'saving' })
    try {
      await update(id, () => ({ [SWITCH_FIELDS[field]]: value }))
      setStatus({ state: 'saved' })
    } catch (error) {
      // A lost answer may have been saved all the same.
      const [, stored] = await read(id)
      const isSaved = stored?.[field] === value
      show(id, { [field]: stored ? stored[field] : before })
      setStatus(isSaved ? { state: 'saved' } : { state: 'error', text: saveErrorText(error, 'Couldn’t save.') })
    }
  }

  return {
    loading: settings.data === undefined,
    calendars: namedCalendars(lines).map((named) => ({ ...named, settings: settings.data?.[named.id] ?? null })),
    reload: settings.reload,
    /** A switch that saved never hides a record that didn't. */
    status: recordStatus.state === 'idle' ? status : recordStatus,
    setStatus,
    setRecordStatus,
    setUp,
    saveRecord,
    saveVideoLink,
    saveSwitch,
  }
}
