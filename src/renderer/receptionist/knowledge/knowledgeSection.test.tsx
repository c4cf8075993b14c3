/*
 * Drives the rendered knowledge section against a fake service whose whole state is the `stored`
 * object. `open` installs the service, renders and waits for the first load; a test then clicks
 * and types as a user would and compares `stored` or the screen. The `save` callback runs before
 * anything is stored, so a test can make a save fail by throwing from it.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { KnowledgeSection } from './KnowledgeSection.tsx'

afterEach(() => void vi.unstubAllGlobals())

const shell = { onNavigate() {}, onOpenSection() {} } as unknown as SectionProps

/** Opens the section over a service that holds `stored`. */
async function open(stored: PracticeKnowledge, save: (changes: PracticeKnowledge) => void, admin = true) {
  playKivo({
    clientLocation: { get: async () => null },
    aiPanel: {
      // The copy keeps the page's data apart from `stored`: a key replaced there later is unknown
      // to the page until it reads again.
      knowledge: async () => ({ data: { ...stored }, from_settings: null }),
      saveKnowledge: async (changes) => {
        // A throw here skips the assignment below, so a test that needs "stored, but reported as
        // failed" must assign the changes itself.
        save(changes)
        return Object.assign(stored, changes)
      },
    },
  })
  render(
    <KivoThemeProvider>
      <KnowledgeSection {...shell} admin={admin} />
    </KivoThemeProvider>,
  )
  // The heading shows that the load is over; before that there is nothing to click.
  await screen.findByText('Your answers')
}

const type = (field: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name: field }), { target: { value } })

test('a new answer is stored once, although it was sent again after a lost confirmation', async () => {
  const stored: PracticeKnowledge = {}
  // While this is true, the service stores the changes and then fails, as when a reply is lost on
  // its way back.
  let isLost = true
  await open(stored, (changes) => {
    Object.assign(stored, changes)
    if (isLost) throw new Error('UNKNOWN: HTTP 504')
  })
  fireEvent.click(screen.getByRole('button', { name: 'Add an answer' }))
  type('When someone asks', 'Is there parking?')
  type('It answers', 'Yes.')
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await screen.findByText('That may have been saved.')
  isLost = false
  const again = screen.getByRole('button', { name: 'Save' })
  // The second click has to wait until the button is no longer marked as disabled by the first
  // attempt.
  await waitFor(() => expect(again.getAttribute('aria-disabled')).not.toBe('true'))
  fireEvent.click(again)
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // Two saves of the same answer must leave one entry, not two.
  expect(stored.faqs).toEqual([{ question: 'Is there parking?', answer: 'Yes.' }])
})

test('an answer is added to those of a colleague that this page hasn’t read', async () => {
  const kept = { question: 'Is it accessible?', answer: 'Yes.' }
  const known = { question: 'Do you see couples?', answer: 'Yes.' }
  const stored: PracticeKnowledge = { faqs: [known, { question: 'Old?', answer: 'Gone since.' }] }
  await open(stored, () => {})
  const marked = { ...known, suggest: true as const }
  // Replaced after the page has loaded, so the page still holds `known` unmarked and the answer
  // that is now gone.
  stored.faqs = [marked, kept]
  const added = { question: 'Is there parking?', answer: 'No.' }
  fireEvent.click(screen.getByRole('button', { name: 'Add an answer' }))
  type('When someone asks', added.question)
  type('It answers', added.answer)
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The merge keeps the colleague's mark and new answer, doesn't bring "Old?" back, and places the
  // added answer after the one it followed on the page.
  expect(stored.faqs).toEqual([marked, added, kept])
})

test('a removed answer comes back once, however often “Undo” is clicked', async () => {
  const faqs = [{ question: 'Is there parking?', answer: 'Yes.' }]
  const stored: PracticeKnowledge = { faqs }
  await open(stored, () => {})
  fireEvent.click(screen.getByRole('button', { name: 'More for Is there parking?' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Remove' }))
  const undo = await screen.findByRole('button', { name: 'Undo' })
  expect(stored.faqs).toEqual([])
  // Both clicks come without a wait in between, so the second arrives while the first restore may
  // still be saving.
  fireEvent.click(undo)
  fireEvent.click(undo)
  await waitFor(() => expect(stored.faqs).not.toEqual([]))
  // Leaves time for a second save to arrive; comparing at once could miss a duplicate.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(stored.faqs).toEqual(faqs)
})

test.each([
  { why: 'what never reached the service stays in its field', error: 'NOT_SENT', shows: 'Couples' },
  { why: 'what the service refuses gives way to what it has', error: 'ADMIN_REQUIRED: Only admins.', shows: 'Teens' },
])('$why', async ({ error, shows }) => {
  await open({ services: ['Teens'] }, () => {
    throw new Error(error)
  })
  type('Services', 'Couples')
  await screen.findByRole('alert')
  // An unsent text remains for another try, while a refused one is replaced by the stored "Teens".
  await waitFor(() => expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Services' }).value).toBe(shows))
})

test('a member sees everything and can change nothing', async () => {
  const faqs = [{ question: 'Is there parking?', answer: 'Yes.' }]
  await open({ services: ['Teens'], faqs }, () => {}, false)
  expect(screen.queryByText('Teens')).not.toBeNull()
  expect(screen.queryByText('Yes.')).not.toBeNull()
  // Texts are looked for as plain text above because a member gets no input fields at all.
  expect(screen.queryAllByRole('textbox')).toEqual([])
  expect(screen.queryAllByRole('button', { name: /^(Add|More for)/ })).toEqual([])
})
