/*
 * Renders the settings shell in a memory router and works it through its buttons and search field.
 * open sets what the window.kivo bridge answers, renders one address and hands back the router and
 * the onNavigate spy; listed and press then read and work the page. The sections are plain buttons
 * that print their key and focus word, so the text tells which section opened and with what.
 */
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PageProps, SectionProps } from '#renderer/frame/shell/feature.ts'

import { ITEMS, sectionForTab, settingsPath } from './settingsCatalogue.ts'
import { SettingsShell } from './SettingsShell.tsx'
import { useSaved } from './useSaved.ts'

afterEach(() => vi.unstubAllGlobals())

/**
 * The item without a section lands under the key "null", which does no harm because the shell
 * looks a section up only when its item has one. trim drops the space left where there is no focus
 * word.
 */
const sections = Object.fromEntries(
  ITEMS.map(({ key, section }) => [
    section,
    function Section({ focusWord }: SectionProps) {
      return <button onClick={useSaved()}>{`Section ${key} ${focusWord ?? ''}`.trim()}</button>
    },
  ]),
)

/**
 * messaging.get answers null, so messaging is off in these tests once that read is done.
 */
function open(search: string, { admin = true, email = false } = {}) {
  playKivo({
    settings: { getSnapshot: async () => ({ flags: { email_enabled: email } }) },
    messaging: { get: async () => null },
  })
  const onNavigate = vi.fn<(path: string) => void>()
  const props = {
    admin,
    sections,
    session: { practice_id: 'willow' },
    onNavigate,
  } as unknown as PageProps<'SettingsShell'>
  const router = createMemoryRouter([{ path: '*', element: <SettingsShell {...props} /> }], {
    initialEntries: [`/settings${search}`],
  })
  render(<RouterProvider router={router} />)
  return { router, onNavigate }
}
const listed = () =>
  within(screen.getByRole('navigation'))
    .queryAllByRole('button')
    .map((one) => one.textContent)
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

test.each([
  { why: 'an old tab name', tab: 'security', opens: 'sign-in' },
  { why: 'an unknown tab', tab: 'constructor', opens: 'profile' },
  { why: 'an admin’s section, for a member', tab: 'business', admin: false, opens: 'practice-details' },
  { why: 'e-mail while it is on', tab: 'email', email: true, opens: 'email' },
  { why: 'e-mail while it is off', tab: 'email', opens: 'profile' },
  { why: 'messaging in a practice without it', tab: 'reminders', opens: 'calling' },
])('a link to $why opens $opens', async ({ tab, opens, ...practice }) => {
  open(`?tab=${tab}`, practice)
  expect(await screen.findByText(`Section ${opens}`)).toBeTruthy()
})

// The key "security" is the delicate case: its address says practice-security, since the tab
// "security" opens sign-in. Phone lines is left out, as its address /lines has no tab.
test('every section’s own address leads back to it', () => {
  const keys = ITEMS.filter(({ section }) => section).map(({ key }) => key)
  expect(keys.map((key) => sectionForTab(settingsPath(key).split('tab=')[1] ?? null))).toEqual(keys)
})

test('choosing a section drops the focus word and the Saved chip; the same link again returns', async () => {
  const address = '?tab=practice-details&focus=hours'
  const { router, onNavigate } = open(address)
  await press('Section practice-details hours')
  expect(screen.getByText('Saved')).toBeTruthy()
  await press('Lines')
  await screen.findByText('Section calling')
  expect(screen.queryByText('Saved')).toBeNull()
  await press('Phone lines')
  expect(onNavigate).toHaveBeenCalledWith('/lines')
  // The router already holds this address, so the navigation alone has to bring the section and
  // its focus word back.
  await act(() => router.navigate(`/settings${address}`))
  expect(await screen.findByText('Section practice-details hours')).toBeTruthy()
})

test('the search unfolds what matches and hides what a member may not change', async () => {
  open('', { admin: false })
  await userEvent.type(screen.getByLabelText('Search settings'), ' Quiet hours')
  // Messaging also has "quiet hours" among its terms and counts as on until its read answers,
  // hence the wait.
  await waitFor(() => expect(listed().filter(Boolean)).toEqual(['General', 'Notifications']))
  await userEvent.clear(screen.getByLabelText('Search settings'))
  await userEvent.type(screen.getByLabelText('Search settings'), 'logo')
  expect(screen.getByText('Nothing matches.')).toBeTruthy()
})
