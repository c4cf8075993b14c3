/*
 * Drives the search palette through the keyboard, as a person would, with one data loader that the
 * test controls. The loader can hang, succeed or reject, which shows how the list, the selection
 * and the notes behave while data is late or absent. The palette is mounted through one helper
 * that returns spies for navigating and closing.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PartProps, SearchData } from '#renderer/frame/shell/feature.ts'
import { visibleRoutes } from '#renderer/frame/shell/navRoutes.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'
import { OverlayHost } from '#ui/theme/OverlayHost.tsx'

import { SearchPalette } from './SearchPalette.tsx'

const CONTACTS = { contacts: [{ name: 'Helen Park', phone: '+15035550142' }] }

/**
 * The props are cast through unknown because the set is partial: onOpenContact, for one, is
 * absent, so a test that chooses a contact without a path would need it added.
 */
function open(load: () => Promise<Partial<SearchData>>, readsHistory = false) {
  playKivo({ lineSync: { state: async () => ({ isBehind: false, isCutOff: false, readsHistory }) } })
  const calls = { onNavigate: vi.fn<(path: string) => void>(), onClose: vi.fn<() => void>() }
  const props = { ...calls, admin: false, routes: visibleRoutes(false, true), sources: [load] }
  const { unmount } = render(
    <OverlayHost>
      <SearchPalette {...(props as unknown as PartProps['SearchPalette'])} />
    </OverlayHost>,
    {
      wrapper: KivoThemeProvider,
    },
  )
  return { ...calls, unmount }
}
/**
 * Throws unless exactly one option is selected, so it also checks that the selection is unique.
 */
const selected = () => screen.getByRole('option', { selected: true }).textContent

test('the keys wrap around the list, and contacts that arrive late leave the selection alone', async () => {
  // The real resolver is put in place when the palette calls the loader, so arrive() does nothing
  // before that.
  let arrive = () => {}
  const { onNavigate, onClose } = open(() => new Promise((resolve) => (arrive = () => resolve(CONTACTS))))
  await userEvent.keyboard('{ArrowUp}')
  expect(selected()).toBe('Help')
  // End pins the selection to a result's id. Without it the first row would be selected by
  // default, whatever arrived there.
  await userEvent.keyboard('hel{End}')
  await act(async () => arrive())
  await screen.findByText('Call Helen Park')

  // An Enter that ends an input method's composition must not choose anything.
  fireEvent.keyDown(screen.getByRole('combobox'), { key: 'Enter', isComposing: true })
  expect(onClose).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}')
  expect(onNavigate.mock.calls).toEqual([['/help']])
  expect(onClose).toHaveBeenCalledOnce()
})

test('a list that can’t be read is admitted, unless the one from the last opening still serves', async () => {
  const failing = () => Promise.reject(new Error('down'))
  const first = open(failing)
  await userEvent.keyboard('helen{Enter}')
  await screen.findByText(/Some lists couldn’t load/)
  expect(first.onClose).not.toHaveBeenCalled()
  first.unmount()

  // The order matters: the second pass uses the loader that rejects, so the name it finds can only
  // come from the pass before.
  for (const load of [async () => CONTACTS, failing]) {
    const { unmount } = open(load)
    await userEvent.keyboard('helen')
    await screen.findByText('Helen Park')
    expect(screen.queryByText(/Some lists couldn’t load/)).toBeNull()
    unmount()
  }
})

test('a search on a new computer says that older texts are still coming', async () => {
  // Nobody called Maya is in the data, so the note has to appear beside the empty result.
  open(async () => CONTACTS, true)
  await userEvent.keyboard('maya')
  await screen.findByText(/^No matches/)
  expect(await screen.findByText(/still bringing older texts/)).toBeDefined()
})
