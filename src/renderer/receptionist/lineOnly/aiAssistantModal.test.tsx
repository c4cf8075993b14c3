/*
 * Plays a save through the whole dialog against a faked bridge, first with a bad crisis contact
 * and then with a good one. Both fake saves push into the one `sent` array, so its order shows
 * which came first, and its being empty shows that neither was called.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { CrisisConfig } from '#shared/calls/crisis.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { AiAssistantModal } from './AiAssistantModal.tsx'

afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

const LINE = { id: 'front', display_name: 'Front desk', telnyx_number: '+15035550110' }
/**
 * `findByRole` waits for the element, so a press may be written before the dialog or a tab has
 * loaded.
 */
const press = async (role: string, name: string) => fireEvent.click(await screen.findByRole(role, { name }))
const fill = async (name: string, value: string) =>
  fireEvent.change(await screen.findByRole('textbox', { name }), { target: { value } })

const OWN_WORDS = { practice_type: 'therapy', system_prompt: 'Our own rules.' }

test('crisis settings are saved first and whole; while they can’t be, nothing is', async () => {
  const sent: unknown[] = []
  // Ana has a user id and an empty number, Ben a number from abroad. Both must be sent back just
  // as they were.
  const crisis: CrisisConfig = {
    mode: 'oncall_then_988',
    oncall: [
      { name: 'Ana', number: '', user_id: 'ana' },
      { name: 'Ben', number: '+4512345678' },
    ],
    ring_secs: 25,
  }
  const record: AiAssistantConfig = { greeting: 'Hi.', telnyx_assistant_id: 'a1', later: 1, ...OWN_WORDS }
  const onClose = vi.fn<() => void>()
  playKivo({
    aiPanel: { config: async () => record, save: async (_line, config) => (sent.push(config), config) },
    lines: {
      getCrisis: async () => ({ config: crisis, lifeline_stand_in: false }),
      updateCrisis: async (_line, config) => (sent.push(config), config),
      listSendableLinks: async () => [],
    },
  })
  render(
    <KivoThemeProvider>
      <AiAssistantModal line={LINE} onClose={onClose} onChanged={() => {}} />
    </KivoThemeProvider>,
  )
  await fill('Greeting', 'Good day.')
  // This type is the stored one already, so the press must neither ask nor replace "Our own
  // rules."
  await press('button', 'Therapy & Counseling')
  await press('tab', 'Crisis calls')
  await screen.findByDisplayValue('+45 1234 5678')
  // Showing Ben's number with spaces mustn't count as an edit.
  expect(screen.queryByText('Unsaved changes')).toBeNull()

  await press('button', 'Add contact')
  await fill('Contact 3 name', 'Cy')
  // Nine digits, one short of a full number. The save is pressed from another tab, and the field's
  // error has to come into view.
  await fill('Contact 3 phone number', '503 555 014')
  await press('tab', 'General')
  await press('button', 'Save')
  await screen.findByText('Crisis settings weren’t saved. See the Crisis calls tab.')
  await screen.findByText('Enter a full phone number, like (555) 123-4567')
  expect(sent).toEqual([])

  await fill('Contact 3 phone number', '503 555 0142')
  await press('button', 'Save')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // `later` plays a field that the form doesn't know and must survive the round trip. `enabled`
  // isn't in the stored record; reading adds it.
  expect(sent).toEqual([
    { ...crisis, oncall: [...crisis.oncall, { name: 'Cy', number: '+15035550142' }] },
    expect.objectContaining({
      enabled: true,
      greeting: 'Good day.',
      telnyx_assistant_id: 'a1',
      later: 1,
      callbacks_enabled: true,
      ...OWN_WORDS,
    }),
  ])
})
