import { render, screen } from '@testing-library/react'
import { App, Modal, Select } from 'antd'
import { useEffect } from 'react'
import { expect, test } from 'vitest'

import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'

import { KivoThemeProvider } from './KivoThemeProvider.tsx'
import { OverlayHost } from './OverlayHost.tsx'

function Shell() {
  const { message, modal } = App.useApp()
  useEffect(() => {
    void message.info('Saved')
    void modal.confirm({ title: 'Send it?' })
  }, [message, modal])
  return (
    <>
      <Modal open title="Maria Lopez" />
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
