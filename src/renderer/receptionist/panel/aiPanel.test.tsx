/*
 * Renders the AI panel over a played `window.kivo` bridge and checks what gets stored, what the
 * screen says and when `onClose` is called. Several tests keep the stored record in a local
 * variable that the played read returns and the played save replaces, so a later read sees an
 * earlier save. Changes are sent after a delay or on "Done", so the order of typing, clicking and
 * awaiting decides which of the two is tested.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { CrisisConfig } from '#shared/calls/crisis.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { AiPanel, type AiFocus } from './AiPanel.tsx'

const LINE: ServerLine = { id: 'front', display_name: 'Front desk', telnyx_number: '+15035550110' }

// The tests share the line id `front`, and the panel keeps unsent changes beyond its closing, so
// what one test leaves behind could otherwise turn up in the next.
afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

type Panel = typeof window.kivo.aiPanel
type Lines = typeof window.kivo.lines

/**
 * `show` renders the same mounted panel again with another `open`, so closing and reopening goes
 * through a prop and not through a new mount.
 */
function openPanel(focus: AiFocus, played: { aiPanel?: Partial<Panel>; lines?: Partial<Lines> }) {
  playKivo(played)
  const onClose = vi.fn<() => void>()
  const panel = (open: boolean) => (
    <KivoThemeProvider>
      <AiPanel open={open} line={LINE} admin focus={focus} onClose={onClose} />
    </KivoThemeProvider>
  )
  const { rerender } = render(panel(true))
  return { onClose, show: (open: boolean) => rerender(panel(open)) }
}

const greeting = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'First thing it says' })
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))

/** In one go, before the change would be sent by itself. */
async function greetAndLeave(text: string) {
  // Both lookups are awaited before the change is fired. Nothing is awaited between the change and
  // the click, so the delayed save can't run first and "Done" itself has to send the change.
  const done = await screen.findByRole('button', { name: 'Done' })
  fireEvent.change(await greeting(), { target: { value: text } })
  fireEvent.click(done)
}

test('a greeting changed just before "Done" is stored with the whole record before the panel closes', async () => {
  let stored: AiAssistantConfig = { greeting: 'Hi.', crisis_keywords: ['want to die'], telnyx_assistant_id: 'a1' }
  // Each save hangs until the test calls its resolver from this list, which gives time to see that
  // the panel stays open while the answer is pending.
  const answers: (() => void)[] = []
  const save = vi.fn<Panel['save']>(async (_line, config) => {
    await new Promise<void>((resolve) => answers.push(resolve))
    return (stored = config)
  })
  const { onClose } = openPanel('sounds', { aiPanel: { config: async () => stored, save } })
  await greetAndLeave('Good day.')
  await waitFor(() => expect(save).toHaveBeenCalledOnce())
  expect(onClose).not.toHaveBeenCalled()
  answers[0]?.()
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // `enabled: true` wasn't in the stored record: reading fills it in. The assistant id stays
  // because a greeting isn't one of the fields that clear it.
  expect(stored).toEqual({
    enabled: true,
    greeting: 'Good day.',
    crisis_keywords: ['want to die'],
    telnyx_assistant_id: 'a1',
  })
})

test('a change that couldn’t be stored is told, kept, and laid over what a colleague stored meanwhile', async () => {
  let stored: AiAssistantConfig = { greeting: 'Hi.', voice: 'eve' }
  const save = vi
    .fn<Panel['save']>(async (_line, config) => (stored = config))
    .mockRejectedValueOnce(new Error('INVALID_FIELDS: [{"path":["greeting"],"message":"Too rude"}]'))
    .mockRejectedValueOnce(new Error('NOT_SENT: '))
  // The two rejections are used up in order, and any later save falls back to the implementation
  // that stores.
  const { onClose, show } = openPanel('sounds', { aiPanel: { config: async () => stored, save } })
  await greetAndLeave('Good day.')
  await screen.findByText('Too rude')
  expect(onClose).not.toHaveBeenCalled()
  // A second "Done", pressed while the refusal is shown, closes the panel although nothing was
  // stored. The change isn't dropped: the notice found after closing tells of it.
  await press('Done')
  expect(onClose).toHaveBeenCalled()
  show(false)
  await screen.findByText(/^AI receptionist: Nothing was sent/)

  // The colleague changed only the voice. Reopening reads the record and sends the kept greeting
  // without another click, and merging by field keeps `adam` where sending the old copy would
  // bring back `eve`.
  stored = { greeting: 'Hi.', voice: 'adam' }
  show(true)
  await waitFor(() => expect(stored).toEqual({ enabled: true, greeting: 'Good day.', voice: 'adam' }))
})

// With `{}` no `config` is played, so the record itself can't be read. The second case answers for
// the record but plays no `getCrisis`, so only the crisis settings are lacking.
test.each<[string, Partial<Panel>]>([
  ['the AI receptionist’s settings', {}],
  ['crisis settings', { config: async () => null }],
])('%s that weren’t read show no control', async (_what, aiPanel) => {
  openPanel('crisis', { aiPanel })
  await screen.findByText('Try again')
  const controls = ['radio', 'switch', 'textbox'].flatMap((role) => screen.queryAllByRole(role))
  expect(controls).toEqual([])
})

test('removing the last person on call stores 988 only, and the panel says so', async () => {
  let stored: CrisisConfig = {
    mode: 'oncall_then_988',
    oncall: [{ name: 'Ana', number: '+4512345678' }],
    ring_secs: 25,
  }
  const updateCrisis = vi.fn<Lines['updateCrisis']>(async (_line, config) => (stored = config))
  // A null record stands for a line that has none, and its crisis settings can still be edited.
  // `lifeline_stand_in: true` is what brings up the sentence about the test number.
  openPanel('crisis', {
    aiPanel: { config: async () => null },
    lines: { getCrisis: async () => ({ config: stored, lifeline_stand_in: true }), updateCrisis },
  })
  await press('On call: Ana')
  await screen.findByText('This environment uses a test number instead of 988.')
  await press('Remove Ana')
  await screen.findByText('Nobody is on call now. A caller in crisis gets 988, and you get an alert.')
  expect(stored).toEqual({ mode: '988_only', oncall: [], ring_secs: 25 })
  await press('AI receptionist')
  expect((await screen.findByRole<HTMLInputElement>('radio', { name: /^Give 988/ })).checked).toBe(true)
  // The empty list and the new mode go out in one save. With two, `oncall_then_988` would be
  // stored for a moment with nobody to ring.
  expect(updateCrisis).toHaveBeenCalledOnce()
})

test('an earlier crisis error doesn’t let the panel close before a newer change is stored', async () => {
  // Ana is listed although the mode is `988_only`, so choosing to call her needs no further step
  // and goes straight to `updateCrisis`, which fails.
  const config: CrisisConfig = { mode: '988_only', oncall: [{ name: 'Ana', number: '+4512345678' }], ring_secs: 25 }
  const save = vi.fn<Panel['save']>(async () => {
    throw new Error('NO: Not like this.')
  })
  const { onClose } = openPanel('crisis', {
    aiPanel: { config: async () => null, save },
    lines: {
      getCrisis: async () => ({ config, lifeline_stand_in: false }),
      updateCrisis: () => Promise.reject(new Error('NO: Not now.')),
    },
  })
  fireEvent.click(await screen.findByRole('radio', { name: /^Call your on-call/ }))
  await screen.findByText('Not now.')
  fireEvent.click(screen.getByRole('button', { name: /^How it sounds/ }))
  await greetAndLeave('Good day.')
  await screen.findByText('Not like this.')
  // The crisis failure was there before "Done" was pressed. It must not count as the answer to the
  // greeting, whose own save still had to be tried.
  expect(onClose).not.toHaveBeenCalled()
})

test('with a booking calendar of its own, a line’s AI can be kept from booking', async () => {
  let stored: AiAssistantConfig = {}
  openPanel('cando', {
    aiPanel: { config: async () => stored, save: async (_line, config) => (stored = config) },
    lines: {
      // A calendar of its own that is enabled is taken before a connected one, here null. The
      // empty record leaves `booking_enabled` unset, which counts as on, so the switch starts
      // checked.
      getScheduling: async () => ({ data: {}, form_id: 'page', enabled: true, notify_line_id: null }),
      getCalendarConfig: async () => null,
    },
  })
  fireEvent.click(await screen.findByRole('switch', { name: 'Book appointments', checked: true }))
  await waitFor(() => expect(stored.booking_enabled).toBe(false))
})
