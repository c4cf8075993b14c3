/*
 * Checks when the notes about what a change of hours leaves untouched are read and shown. A small
 * harness joins the real hook and card, over a played bridge whose record lives in a local
 * variable. The steps go from a change of the time zone, to adding a closed day, to removing one,
 * and their order matters because each check leans on what was saved before it.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { NeedSourcesContext, type NeedsByKind } from '#renderer/data/needs/removable.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { practiceHoursOf, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { OpenHoursCard } from './OpenHoursCard.tsx'
import { useOpenHours } from './useOpenHours.ts'

afterEach(() => vi.unstubAllGlobals())

/**
 * The extra button changes the zone without touching the week or the closed days, which is the
 * change that must not start a read.
 */
function OpenHours() {
  const hours = useOpenHours('UTC')
  return (
    <>
      <button onClick={() => hours.setZone('America/Denver')}>Denver</button>
      <OpenHoursCard hours={hours} focus={false} />
    </>
  )
}

test('what a change of the hours leaves as it was is read only once they have changed', async () => {
  // Stands in for the stored record and is replaced by each save. The far date keeps the closed
  // day from ever being past, so its chip shows.
  let hours: PracticeHours = { timezone: 'UTC', weekly: {}, closed_days: [{ date: '2999-01-01' }] }
  const setHours: typeof window.kivo.lineControls.setHours = async (saved) => {
    hours = practiceHoursOf(saved) ?? hours
    return { hours }
  }
  const all = vi.fn<typeof window.kivo.lineControls.all>(
    async () => [{ id: 'desk', display_name: 'Desk', forwarding_rule: { hours: 'always' } }] as never,
  )
  // Repeats the days it was asked about, so the text proves that just the added day was looked up,
  // and not 2999-01-01.
  const closedDays = vi.fn<NonNullable<NeedsByKind['closedDays']>>(async ({ days }) => [
    { text: `A visit on ${days.join()} stays.` },
  ])
  playKivo({
    lineControls: { hours: async () => ({ hours }), setHours, all },
    lines: { list: async () => [] },
  })
  render(
    <NeedSourcesContext value={[async () => ({ closedDays })]}>
      <OpenHours />
    </NeedSourcesContext>,
    { wrapper: KivoThemeProvider },
  )
  await screen.findByRole('button', { name: /^Add a day/ })
  fireEvent.click(screen.getByRole('button', { name: 'Denver' }))
  // Waits until the zone is saved. The checks below would prove little if they ran before it.
  await waitFor(() => expect(hours.timezone).toBe('America/Denver'))
  fireEvent.click(screen.getByRole('button', { name: /^Add a day/ }))
  fireEvent.change(await screen.findByLabelText('Date'), { target: { value: '2999-01-02' } })
  // The new day is typed in by now but not added, so neither source may have been asked.
  expect(all).not.toHaveBeenCalled()
  expect(closedDays).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
  // Waits longer than the library's default of one second, as the note appears only after the save
  // and the lookup.
  await screen.findByText('A visit on 2999-01-02 stays.', undefined, { timeout: 3000 })
  await screen.findByText(/^Desk doesn’t follow these hours/)
  // Belongs to a removal, so adding a day must not bring it up.
  expect(screen.queryByText('Time off on calendars stays.')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: /^Remove Tue, Jan 1/ }))
  await screen.findByText('Time off on calendars stays.')
})
