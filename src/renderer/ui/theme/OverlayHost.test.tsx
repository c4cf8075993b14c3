/*
 * Checks that `OverlayHost` holds what opens above a page, and what a lock does to its toasts.
 * Both tests render small components inside the real theme provider and find the results by their
 * words.
 */
import { render, screen, waitFor } from '@testing-library/react'
import { Select } from 'antd'
import { useEffect } from 'react'
import { expect, test } from 'vitest'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import { KivoThemeProvider } from './KivoThemeProvider.tsx'
import { OverlayHost } from './OverlayHost.tsx'

function Shell() {
  const toast = useToast()
  const confirm = useConfirm()
  // A toast and a confirmation are opened by calls, unlike the elements below, so both ways of
  // opening are covered.
  useEffect(() => {
    toast.info('Saved')
    void confirm({ title: 'Send it?', confirmLabel: 'Send' })
  }, [toast, confirm])
  return (
    <>
      <Dialog title="Maria Lopez" />
      <DrawerPanel open title="Fax" onClose={() => {}} />
      <Select open options={[{ value: 'a', label: 'Front desk' }]} />
    </>
  )
}

test('whatever opens above a page stays inside its host', async () => {
  render(
    <KivoThemeProvider>
      <OverlayHost>
        <Shell />
      </OverlayHost>
    </KivoThemeProvider>,
  )
  for (const words of ['Saved', 'Send it?', 'Maria Lopez', 'Fax', 'Front desk']) {
    const [found] = await screen.findAllByText(words)
    // The words are compared along with the result, so a failure names the overlay that got out.
    expect([words, found?.closest('.kivo-overlay-host') !== null]).toEqual([words, true])
  }
})

function Failures() {
  const toast = useToast()
  useEffect(() => {
    toast.info('Saved')
    toast.warning('Ana wasn’t told', UNTIL_READ)
  }, [toast])
  return null
}

test('after a lock, only what still has to be read is on screen', async () => {
  // The same tree for both states, so `rerender` locks the mounted host and doesn't start a new
  // one.
  const shell = (locked: boolean) => (
    <KivoThemeProvider>
      <OverlayHost inert={locked}>
        <Failures />
      </OverlayHost>
    </KivoThemeProvider>
  )
  const { rerender } = render(shell(false))
  await screen.findByText('Saved')
  rerender(shell(true))
  // Has to be gone during the lock, and not only after it.
  await waitFor(() => expect(screen.queryByText('Saved')).toBeNull())
  rerender(shell(false))
  await screen.findByText('Ana wasn’t told')
})
