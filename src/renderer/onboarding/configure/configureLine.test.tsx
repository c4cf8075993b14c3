/*
 * Runs the whole configuration step against a fake bridge and checks what reaches it. The first
 * test covers edits made by someone else between two saves, including a save whose answer got
 * lost. The second follows new opening hours into time zone, routing and auto-reply, and then the
 * missed-call text. Both drive the page through accessible names, so renaming a button or card
 * title breaks them.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ConfigureLineStep } from './ConfigureLineStep.tsx'

// Stubbed globals would otherwise carry over into the next test.
afterEach(() => vi.unstubAllGlobals())

/**
 * Waits for the button to appear, since cards and forms are drawn only after their records have
 * loaded. A name given as a string must match in full.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

test('what a card has stored isn’t stored again over what a colleague made of it since', async () => {
  // Plays the server's record: the fake update replaces it, and the test also assigns to it
  // directly to act as the colleague.
  let stored: AiAssistantConfig = { enabled: true, greeting: 'Hi.', practice_type: 'therapy', system_prompt: 'Rules.' }
  let losesAnswer = false
  const saves = vi.fn<() => void>()
  playKivo({
    lines: {
      getSettings: async () => ({}),
      getForwarding: async () => ({}),
      getAutoReply: async () => ({}),
      getMissedCallText: async () => ({}),
      getBusinessInfo: async () => ({}),
      getAiAssistant: async () => stored,
      updateAiAssistant: async (_line: string, config: AiAssistantConfig) => {
        stored = config
        saves()
        // Thrown after storing and counting, so the write has taken place although the page is
        // told it failed.
        if (losesAnswer) throw new Error('UNKNOWN')
      },
    } as never,
    lineControls: { all: async () => [{ id: 'main', timezone: 'America/New_York' }] as never },
    settings: { getSnapshot: async () => ({}) as never },
  })
  const saved = (times: number) => waitFor(() => expect(saves).toHaveBeenCalledTimes(times))
  render(<ConfigureLineStep lineId="main" lineNumber="+15035550100" practiceName="Willow" onFinish={() => {}} />, {
    wrapper: KivoThemeProvider,
  })

  // Nothing stored here counts as practice information, so its card starts at Set Up, whereas the
  // receptionist's card starts at Edit because its record is enabled.
  await press('Set Up: Practice Information')
  await userEvent.click(screen.getByRole('checkbox', { name: 'Sat' }))
  await press('Save Practice Info')
  await saved(1)
  const known = stored.knowledge_base as { hours: string }
  const hours = known.hours.replace('Sat', 'Sun')
  // Makes sure the replacement changed something; otherwise the colleague's edit would be no edit
  // and the last check would prove little.
  expect(hours).not.toBe(known.hours)
  stored = { ...stored, knowledge_base: { ...known, hours } }

  await press('Edit: AI Receptionist')
  const greeting = await screen.findByRole('textbox', { name: 'Greeting message' })
  await userEvent.click(screen.getByRole('button', { name: /^Medical/ }))
  await userEvent.type(greeting, ' Willow here.')
  losesAnswer = true
  await press('Save AI Settings')
  await screen.findByText('That may not have been saved. Try again.')
  // The lost save did reach the record, with the prompt changed by choosing Medical.
  expect(stored.system_prompt).not.toBe('Rules.')
  // The colleague now rewrites two fields that the form has already stored once. The next save may
  // carry only the switch.
  stored = { ...stored, greeting: 'Good day.', system_prompt: 'New rules.' }
  losesAnswer = false
  await userEvent.click(screen.getByRole('switch', { name: 'Enable AI Receptionist' }))
  await press('Save AI Settings')
  // One practice save, the one with the lost answer, and this one.
  await saved(3)
  expect(stored).toMatchObject({
    enabled: false,
    greeting: 'Good day.',
    system_prompt: 'New rules.',
    knowledge_base: { hours },
  })
})

test('new opening hours reach what a line does outside them, and its night callers read whom to call', async () => {
  const weekdays = { days: ['mon', 'tue', 'wed', 'thu', 'fri'], start_time: '09:00', end_time: '17:00' }
  const routed = vi.fn<(line: string, rule: object) => Promise<void>>(async () => {})
  const replied = vi.fn<(line: string, rules: object) => Promise<void>>(async () => {})
  const updated = vi.fn<(line: string, patch: object) => Promise<void>>(async () => {})
  const texted = vi.fn<(line: string, text: object) => Promise<void>>(async () => {})
  // The first two snapshot reads throw (2 and 1 are above 0) and the third answers, so the zone is
  // still unknown at the first save and found when it is pressed again.
  let outages = 2
  playKivo({
    lines: {
      getSettings: async () => ({}),
      getForwarding: async () => ({ default_mode: 'voicemail', schedule: [{ ...weekdays, mode: 'ring' }] }),
      getAutoReply: async () => ({
        enabled: true,
        after_hours: { enabled: true, message: 'Bye', schedule: [weekdays] },
      }),
      getMissedCallText: async () => ({}),
      getBusinessInfo: async () => ({}),
      getAiAssistant: async () => ({}),
      updateAiAssistant: async () => {},
      listDevices: async () => [],
      updateForwarding: routed,
      updateAutoReply: replied,
      updateMissedCallText: texted,
      update: updated,
    } as never,
    lineControls: { all: async () => [{ id: 'main', display_name: '', telnyx_number: '' }] },
    settings: {
      getSnapshot: async () => {
        if (outages-- > 0) throw new Error('UNKNOWN')
        return { practice: { timezone: 'America/New_York' } } as never
      },
    },
  })
  render(<ConfigureLineStep lineId="main" lineNumber="+15035550100" practiceName="Willow" onFinish={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  await press('Edit: Practice Information')
  // The offer appears only after the hours were edited.
  expect(screen.queryByRole('checkbox', { name: /^Use these hours/ })).toBeNull()
  await userEvent.click(await screen.findByRole('checkbox', { name: 'Sat' }))
  // Throws when nothing matches, so the lookup is itself the check that both places are named.
  screen.getByRole('checkbox', { name: /^Use these hours for call routing and the after-hours reply/ })
  await press('Save Practice Info')
  // Without a time zone of its own, the line would take these hours for Chicago's.
  await screen.findByText('Nothing was sent. Check your connection and try again.')
  expect(routed).not.toHaveBeenCalled()
  await press('Save Practice Info')
  const slot = { ...weekdays, days: [...weekdays.days, 'sat'] }
  await waitFor(() => expect(replied).toHaveBeenCalledOnce())
  // Save was pressed twice, yet the zone was sent once, as the first try failed before sending it.
  expect(updated.mock.calls).toEqual([['main', { timezone: 'America/New_York' }]])
  // Only the days grow: the ring mode, the default mode and the reply's message stay as stored.
  expect(routed.mock.lastCall?.[1]).toMatchObject({ default_mode: 'voicemail', schedule: [{ ...slot, mode: 'ring' }] })
  expect(replied.mock.lastCall?.[1]).toMatchObject({ after_hours: { enabled: true, message: 'Bye', schedule: [slot] } })

  await press('Set Up: Missed-Call Text')
  await press('Save Missed Call Text')
  // Nothing was typed in this card, so the after-hours message must come from the save itself.
  await waitFor(() =>
    expect(texted.mock.lastCall?.[1]).toMatchObject({ after_hours_message: expect.stringContaining('988') as string }),
  )
})
