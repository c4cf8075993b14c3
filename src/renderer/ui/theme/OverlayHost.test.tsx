import { render, screen } from '@testing-library/react'
import { Select } from 'antd'
import { useEffect } from 'react'
import { expect, test } from 'vitest'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { useToast } from '#ui/useToast.ts'

import { KivoThemeProvider } from './KivoThemeProvider.tsx'
import { OverlayHost } from './OverlayHost.tsx'

function Shell() {
  const toast = useToast()
  const confirm = useConfirm()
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
    expect([words, found?.closest('.kivo-overlay-host') !== null]).toEqual([words, true])
  }
})
