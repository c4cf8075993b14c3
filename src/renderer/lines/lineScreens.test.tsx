/*
 * Renders the line dialogs, sheets and tabs against a played bridge and checks what they refuse,
 * save and say. A test hands `show` or `playKivo` the answers of the service, works the switches
 * and buttons as a person would, then looks at the words on screen and at what reached the mocked
 * writes. Several answers read a variable at each call, so a test can change what is stored
 * between the opening of a dialog and its save.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { AutoReplyModal } from '#renderer/lineDialogs/autoReply/AutoReplyModal.tsx'
import { CallRecordingModal } from '#renderer/lineDialogs/CallRecordingModal.tsx'
import { RingbackMusicModal } from '#renderer/lineDialogs/RingbackMusicModal.tsx'
import type { SessionContext } from '#shared/account/session.ts'
import { testPort } from '#shared/account/testPort.ts'
import type { NewLine, ServerLine } from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { AddLineSheet } from './add/AddLineSheet.tsx'
import { HoursSheet } from './sheets/HoursSheet.tsx'
import { StepSheet } from './sheets/StepSheet.tsx'
import { LineTexts } from './texts/LineTexts.tsx'

// Globals stubbed through vi outlive the test that stubbed them, so without this one test's stubs
// could still be in place for the next.
afterEach(() => void vi.unstubAllGlobals())

type Lines = typeof window.kivo.lines

const LINE: ServerLine = {
  id: 'front',
  display_name: 'Desk',
  telnyx_number: '+15035550110',
  emergency_status: 'active',
}
const modal = { line: LINE, onClose() {}, onChanged() {} }
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
/**
 * Waits for the switch, because it appears only after the read has answered. `button` above looks
 * at once and throws when the button isn't there yet, so call it after something awaited.
 */
const toggle = (name: string) => screen.findByRole('switch', { name })

/** Whatever isn't played fails, as it would offline. */
function show(content: ReactNode, played: Parameters<typeof playKivo>[0] = {}) {
  // Comes before the render, so that reads which start as the content mounts already find the
  // played answers.
  playKivo(played)
  render(<KivoThemeProvider>{content}</KivoThemeProvider>)
}

test.each([
  ['replies', <AutoReplyModal key="" admin {...modal} />],
  ['recording', <CallRecordingModal key="" {...modal} />],
  ['music', <RingbackMusicModal key="" {...modal} />],
  ['hours', <HoursSheet key="" admin onClose={() => {}} />],
  ['the texts tab', <LineTexts key="" admin line={LINE} hoursNotSet={false} />],
])('%s: after a failed read there is nothing to save', async (_name, content) => {
  // Nothing is played, so the reads behind this content fail.
  show(content)
  await screen.findByText('Try again')
  expect(screen.queryAllByRole('switch')).toEqual([])
  // A save button may still be on the page as long as it is disabled, so only the enabled ones are
  // collected, and none may be left.
  expect(
    screen.queryAllByRole<HTMLButtonElement>('button', { name: /^Save/ }).filter(({ disabled }) => !disabled),
  ).toEqual([])
})

test('of two quick changes to the replies, a refused one takes back only itself, and the keywords survive', async () => {
  // The screen has no switch for this in the test; it must come back untouched in whatever is
  // saved.
  const custom_rules = [{ trigger: 'keyword', keywords: ['parking'] }]
  let stored: unknown = {
    enabled: false,
    custom_rules,
    out_of_office: { enabled: true, starts_at: '2026-10-03T12:00Z' },
  }
  // The queued rejection is used up by the first call, so the first change is refused and every
  // later one replaces `stored`.
  const updateAutoReply = vi
    .fn<Lines['updateAutoReply']>(async (_id, rules) => (stored = rules))
    .mockRejectedValueOnce(new Error('no'))
  show(<LineTexts admin line={LINE} hoursNotSet={false} />, {
    lines: { getAutoReply: async () => stored, getMissedCallText: async () => null, updateAutoReply },
  })
  const [closed, every] = [await toggle('Reply when you’re closed'), await toggle('Reply to every new text')]
  // The stored away message has its own `enabled: true` while the replies as a whole are off, and
  // the switch has to read off.
  expect((await toggle('Away message')).getAttribute('aria-checked')).toBe('false')
  // The two clicks follow each other without an await, so the second is made before the refusal of
  // the first has come back.
  fireEvent.click(closed)
  fireEvent.click(every)
  // The accepted write turns the replies on and adds the acknowledgment, and it carries the
  // keyword rules along from what was read.
  await waitFor(() => expect(stored).toMatchObject({ enabled: true, acknowledgment: { enabled: true }, custom_rules }))
  // The refused change must not ride along in the write that follows it.
  expect(stored).not.toHaveProperty('after_hours')
  // The refused switch goes back to off by itself, while the accepted one stays on.
  await waitFor(() => expect([closed, every].map((one) => one.getAttribute('aria-checked'))).toEqual(['false', 'true']))
})

test('a line whose texts are still with its old carrier doesn’t say that clients can text it, nor hides that it isn’t registered', async () => {
  const moved = testPort({ line_id: LINE.id, messaging_port_status: 'exception' })
  const texts = (line: ServerLine) => (
    <KivoThemeProvider>
      <LineTexts admin line={line} hoursNotSet={false} />
    </KivoThemeProvider>
  )
  // Plays and renders by hand instead of through `show`, because the test needs `rerender` to
  // change the line on the same mounted tab.
  playKivo({ porting: { list: async () => [moved] } })
  const { rerender } = render(texts(LINE))
  await screen.findByText(/^Texting is still switching over/)
  // Only means something after the wait above: before the transfers have answered, the sentence
  // could be missing merely because nothing had loaded.
  expect(screen.queryByText(/^Clients can text/)).toBeNull()
  rerender(texts({ ...LINE, sms_enabled: false }))
  // This is the assertion: `getByRole` throws when no such button is on the page.
  button('Texting registration')
})

test('recording can’t be saved with a notice that doesn’t mention it', async () => {
  show(<CallRecordingModal {...modal} />, {
    lines: { getCallRecording: async () => ({ enabled: true, consent_message: 'Hello' }) },
  })
  await screen.findByText('The notice must say the call is recorded.')
  expect(button('Save').disabled).toBe(true)
  // A Spanish notice in capitals has to pass too, so the check can't be a search for the English
  // word as it is written in small letters.
  fireEvent.change(screen.getByLabelText('Recording notice'), { target: { value: 'Esta llamada será GRABADA.' } })
  expect(button('Save').disabled).toBe(false)
})

/**
 * Lies a century ahead, so the period isn't already over when the test runs. Rows below spread it
 * and spoil a single field, which leaves that field as the only reason for a refusal.
 */
const AWAY = { enabled: true, message: 'Away', starts_at: '2126-10-03T12:00Z', ends_at: '2126-10-09T12:00Z' }

// Each row pairs the expected words with one mistake: hours from 17:00 to 09:00, an absence from 3
// October that ends on 1 October, an empty end, and messages made of a single space, which count
// as unwritten.
test.each([
  [
    /^The business hours end/,
    { after_hours: { enabled: true, schedule: [{ days: [], start_time: '17:00', end_time: '09:00' }] } },
  ],
  [/period ends before/, { out_of_office: { ...AWAY, ends_at: '2126-10-01T12:00Z' } }],
  [/Choose when you leave/, { out_of_office: { ...AWAY, ends_at: '' } }],
  [/Write what clients read/, { out_of_office: { ...AWAY, message: ' ' } }],
  [/in each reply that is on/, { acknowledgment: { enabled: true, message: ' ' } }],
])('replies that could never be right are refused: %s', async (words, rules) => {
  const updateAutoReply = vi.fn<Lines['updateAutoReply']>()
  show(<AutoReplyModal admin {...modal} />, {
    lines: { getAutoReply: async () => ({ enabled: true, ...rules }), updateAutoReply },
  })
  await toggle('Auto-Replies')
  fireEvent.click(button('Save'))
  // Has to come before the check below: once the words are on screen the save has been decided,
  // whereas an earlier look would find no call simply because it was too soon.
  await screen.findByText(words)
  expect(updateAutoReply).not.toHaveBeenCalled()
})

test('a new away message names the crisis line, and gives a line no opening hours of its own', async () => {
  const updateAutoReply = vi.fn<Lines['updateAutoReply']>()
  show(<AutoReplyModal admin {...modal} />, {
    lines: { getAutoReply: async () => ({ out_of_office: { ...AWAY, enabled: false, message: '' } }), updateAutoReply },
  })
  // Both switches start off: the read gives no `enabled` for the replies as a whole, and the away
  // message is stored as disabled with an empty text. The wording found in the save was therefore
  // filled in by the dialog.
  fireEvent.click(await toggle('Auto-Replies'))
  fireEvent.click(await toggle('Out of Office'))
  fireEvent.click(button('Save'))
  await waitFor(() => expect(updateAutoReply).toHaveBeenCalled())
  // The second argument holds the rules, after the line's id. An array inside `toMatchObject` must
  // match in length as well, so `[]` demands a schedule that is really empty.
  expect(updateAutoReply.mock.calls[0]?.[1]).toMatchObject({
    after_hours: { schedule: [] },
    out_of_office: { message: expect.stringContaining('988') },
  })
})

test('what a colleague’s change made wrong isn’t saved', async () => {
  // The played read returns this variable afresh at each call, which lets the test change it after
  // the dialog has loaded.
  let stored = { enabled: false, consent_message: 'This call is recorded.' }
  const updateCallRecording = vi.fn<Lines['updateCallRecording']>()
  show(<CallRecordingModal {...modal} />, { lines: { getCallRecording: async () => stored, updateCallRecording } })
  fireEvent.click(await toggle('Record all calls'))
  // Stands for the colleague's save. The dialog still shows the old notice, so only a second read
  // at the time of saving can discover that the text no longer mentions recording.
  stored = { enabled: false, consent_message: 'Hello' }
  fireEvent.click(button('Save'))
  await screen.findByText('The notice must say the call is recorded.')
  // Both messages are needed: one says what is wrong with the notice, the other why it differs
  // from what the person had in front of them.
  await screen.findByText(/changed elsewhere/)
  expect(updateCallRecording).not.toHaveBeenCalled()
})

test('hours that end before they start can’t be saved', async () => {
  // Two faults at once: a Monday from 17:00 to 09:00, and a zone name that no time zone database
  // has.
  const hours = { timezone: 'Mars/Olympus', weekly: { mon: [{ start: '17:00', end: '09:00' }] }, closed_days: [] }
  show(<HoursSheet admin onClose={() => {}} />, { lineControls: { hours: async () => ({ hours }) } })
  await screen.findByText('Ends before it starts.')
  // Also an assertion, since `getByText` throws when the sentence is missing.
  screen.getByText(/doesn’t know the time zone “Mars\/Olympus”/)
  expect(button('Save hours').disabled).toBe(true)
})

test('hours that nobody has saved yet are suggested in the practice’s time zone', async () => {
  // `hours: null` inside an answer means that nothing is saved, unlike a read that failed. The
  // zone then has to come from the practice's settings.
  show(<HoursSheet admin onClose={() => {}} />, {
    lineControls: { hours: async () => ({ hours: null }) },
    settings: { getSnapshot: async () => ({ practice: { timezone: 'Pacific/Honolulu' } }) },
  })
  expect((await screen.findByText(/Times are in/)).textContent).toContain('Hawaii Time')
})

test('a save of the hours keeps the day that a colleague has closed meanwhile', async () => {
  const opened = { timezone: '', weekly: { mon: [{ start: '08:00', end: '18:00' }] }, closed_days: [] }
  let hours: PracticeHours = opened
  const setHours = vi.fn<typeof window.kivo.lineControls.setHours>(async (saved) => ({ hours: saved }))
  show(<HoursSheet admin onClose={() => {}} />, { lineControls: { hours: async () => ({ hours }), setHours } })
  fireEvent.click(await toggle('Open on Sat'))
  // Waits until the switch shows the change, so that the edit is in the sheet before the stored
  // hours move on underneath it.
  await screen.findByRole('switch', { name: 'Open on Sat', checked: true })
  // A new object rather than a change to `opened`, so the copy that the sheet already holds stays
  // without the closed day.
  hours = { ...opened, closed_days: [{ date: '2026-12-25' }] }
  fireEvent.click(button('Save hours'))
  await waitFor(() => expect(setHours).toHaveBeenCalled())
  const [saved] = setHours.mock.calls[0] ?? []
  // One write must hold both edits: 25 December from the fresh read, and Saturday from this sheet,
  // starting at 08:00 like the stored Monday.
  expect(saved).toMatchObject({ closed_days: hours.closed_days, weekly: { sat: [{ start: '08:00' }] } })
  // The calendars can't be read here, which must not look as if nobody were booked.
  await screen.findByText('Kivo couldn’t check whether visits are booked outside these hours.')
})

/**
 * Opens the add-a-line sheet with one local number on offer and one existing line. The mocks are
 * returned so that a test can queue failures on them after the sheet has opened.
 */
function addInDrawer(firstRun: boolean) {
  const provision = vi.fn<Lines['provision']>(
    async () => ({ id: 'new', telnyx_number: '', members_not_added: [] as string[] }) as NewLine,
  )
  const searchAvailable = vi.fn<Lines['searchAvailable']>(async () => [{ phone_number: '+15035550130' }])
  const session = { user_email: 'dana@example.com' } as SessionContext
  show(<AddLineSheet session={session} firstRun={firstRun} activeLines={0} onAdded={() => {}} onClose={() => {}} />, {
    lines: { provision, searchAvailable },
    lineControls: { all: async () => [LINE], emergencyAddresses: async () => null },
  })
  return { provision, searchAvailable }
}

test('after a change of filter nothing can be ordered until its search has answered', async () => {
  const { provision, searchAvailable } = addInDrawer(false)
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Intake' } })
  await screen.findByText('(503) 555-0130')
  // The next search, the one for toll-free numbers, fails; those after it find an 833 number. Both
  // are queued before the click that starts the search.
  searchAvailable.mockRejectedValueOnce(new Error('offline')).mockResolvedValue([{ phone_number: '+18335550130' }])
  fireEvent.click(await toggle('Add a toll-free number'))
  // The local number was found under the old filter, so it must not be orderable while the new
  // search is still out.
  expect(button('Add line').disabled).toBe(true)
  await screen.findByText('Couldn’t search for numbers.')
  // Still blocked after the failure, since falling back to the earlier result would order a number
  // that the filter excludes.
  expect(button('Add line').disabled).toBe(true)

  fireEvent.click(button('Try again'))
  await screen.findByText('(833) 555-0130')
  fireEvent.click(button('Add line'))
  // `front` is the id of the line that already exists, so the new one takes its emergency address
  // from there without a separate address id.
  const options = { emergencyLineId: 'front', emergencyAddressId: null, addSelf: true }
  expect(provision).toHaveBeenCalledExactlyOnceWith('+18335550130', 'Intake', expect.objectContaining(options))
})

test('while an order’s outcome is unknown no other number can be picked; the first line then goes live', async () => {
  const { provision } = addInDrawer(true)
  // Only the first order rejects; the second gets the ordinary answer of the mock.
  provision.mockRejectedValueOnce(new Error('kivo_api_error|line_provision_failed|0|UNKNOWN|'))
  const number = await screen.findByText('(503) 555-0130')
  fireEvent.click(button('Get this number'))
  await screen.findByText(/can’t tell whether the number was added/)
  // Picking another number now could leave the practice with two, so the whole fieldset is locked,
  // while the button for the same number stays usable.
  expect(number.closest('fieldset')?.disabled).toBe(true)
  fireEvent.click(button('Get this number'))
  await screen.findByText('Your line is live')
})

test('a side whose fresh read gets no answer is reported as not sent', async () => {
  // The read that precedes the write is what fails here, so the sheet can say for certain that
  // nothing went out, even though the error itself is an unknown one.
  show(<StepSheet which="open" aiOff={false} {...modal} onSaved={() => {}} />, {
    lineControls: { all: () => Promise.reject(new Error('UNKNOWN')) },
  })
  fireEvent.click(button('Save'))
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Nothing was sent/)
})
