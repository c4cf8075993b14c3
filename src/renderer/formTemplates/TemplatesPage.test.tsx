/*
 * Tests the templates page as a user meets it, with the bridge to the main process played by
 * playKivo. Searching, creating, leaving during a creation and read-only use each have a test, and
 * a table checks the texts for failed creations. Where timing matters, a test replaces one create
 * call with a promise that it settles by hand.
 */
import { render, screen, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { createErrorText } from '#renderer/formspec/useCreateForm.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { TemplatesPage } from './TemplatesPage.tsx'

/**
 * The name is the id in capitals and the description is null, so a search that finds "mood" by
 * another word can only have matched its category.
 */
const template = (id: string, category: 'intake' | 'screening') => ({
  id,
  name: id.toUpperCase(),
  description: null,
  category,
  kind: 'secure_intake' as const,
  version: 1,
})

/**
 * Opens the page with one template in each of two categories. The made form's id holds a slash on
 * purpose, to show that the path encodes it. The session has no display name, so the page falls
 * back to "Willow".
 */
function openPage({ admin = true } = {}) {
  const create = vi.fn<KivoBridge['forms']['create']>(async () => ({ form_id: 'f/1', name: 'Made' }))
  playKivo({
    formsTemplates: { list: async () => [template('mood', 'screening'), template('history', 'intake')] },
    forms: { create },
  })
  const onNavigate = vi.fn<(path: string) => void>()
  const session = { practice_name: 'Willow' } as SessionContext
  const { unmount } = render(
    <KivoThemeProvider>
      <TemplatesPage session={session} admin={admin} onNavigate={onNavigate} />
    </KivoThemeProvider>,
  )
  return { create, onNavigate, unmount }
}

test('a search by a category’s label finds its templates, and the counts follow the search', async () => {
  openPage()
  await screen.findByRole('heading', { name: 'MOOD' })
  // The number is part of the button's name, so finding it also checks the count.
  await userEvent.click(screen.getByRole('button', { name: 'Intake and onboarding 1' }))
  expect(screen.queryByRole('heading', { name: 'MOOD' })).toBeNull()
  // "screen" is in neither name, so only the label of the screening category can match. With the
  // intake category still chosen nothing is left to show, while "All" counts 1. The spaces and
  // capitals show that neither matters to the search, and that the message quotes the trimmed
  // text.
  await userEvent.type(screen.getByRole('searchbox'), ' SCREEN ')
  screen.getByText('No templates match “SCREEN”.')
  expect(screen.queryByRole('button', { name: /Blank form/ })).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'All 1' }))
  screen.getByRole('heading', { name: 'MOOD' })
})

test('one form is made at a time; a failure says why, and a success opens the form', async () => {
  const { create, onNavigate } = openPage()
  // The promise's executor runs at once, so `fail` is the real reject before the first click. Only
  // the first call gets this promise; the later one falls back to the creation that succeeds.
  let fail = (_error: Error) => {}
  create.mockReturnValueOnce(new Promise((_resolve, reject) => (fail = reject)))
  await userEvent.click(await screen.findByRole('button', { name: 'Use MOOD' }))
  const grid = within(screen.getByRole('list', { name: 'Templates' }))
  // Of five buttons, the blank card and both "use" buttons are disabled, which leaves the two
  // previews.
  expect(grid.getAllByRole('button').filter((one) => !one.hasAttribute('disabled'))).toHaveLength(2)
  grid.getByRole('button', { name: 'Creating…' })
  fail(new Error('That template is no longer available.'))
  expect((await screen.findByRole('alert')).textContent).toContain('That template is no longer available.')

  // The failure must have freed the buttons again, or this click would do nothing.
  await userEvent.click(screen.getByRole('button', { name: /Blank form/ }))
  await expect.poll(() => onNavigate).toHaveBeenCalledWith('/forms/my-forms/f%2F1')
  expect(create).toHaveBeenLastCalledWith({ templateId: 'blank', practiceName: 'Willow' })
})

// Unmounting stands for leaving the page while the creation is still under way. The pending work
// must hold back beforeLeaving, yet its late result must not navigate.
test('a sign-out waits for a form that is being made, and the form opens nothing on a page that was left', async () => {
  const { create, onNavigate, unmount } = openPage()
  let finish = (_made: { form_id: string; name: string }) => {}
  create.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
  await userEvent.click(await screen.findByRole('button', { name: 'Use MOOD' }))
  unmount()
  const left = vi.fn<() => void>()
  const leaving = beforeLeaving().then(left)
  // A timer runs after the promise callbacks already queued, so a beforeLeaving that didn't wait
  // would have called `left` by now.
  await new Promise((resolve) => setTimeout(resolve))
  expect(left).not.toHaveBeenCalled()
  finish({ form_id: 'late', name: 'Late' })
  await leaving
  expect(onNavigate).not.toHaveBeenCalled()
})

// Without admin rights both previews remain, while the blank card and the "use" buttons are not
// drawn at all.
test('whoever may not create forms can still preview every template', async () => {
  openPage({ admin: false })
  expect(await screen.findAllByRole('button', { name: /^Preview/ })).toHaveLength(2)
  expect(screen.queryByRole('button', { name: /^Use|Blank/ })).toBeNull()
})

// The 409 carries a message of its own, which is shown as it is. The 401 and 403 come without one
// and are worded by status. A status without a wording, or an error that is no API error, gets the
// general sentence.
test.each([
  ['kivo_api_error|t|409|X|Too many forms.', 'Too many forms.'],
  ['kivo_api_error|t|401||', 'Sign in again, then try once more.'],
  ['kivo_api_error|t|403||', 'Only an owner or admin can create forms.'],
  ['kivo_api_error|t|500||', 'The form couldn’t be created. Try again.'],
  ['VAULT_LOCKED', 'The form couldn’t be created. Try again.'],
])('createErrorText: %s', (message, text) => expect(createErrorText(new Error(message))).toBe(text))
