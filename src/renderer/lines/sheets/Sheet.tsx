import type { ReactNode } from 'react'

import { Stack } from '#renderer/lineDialogs/FormParts.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { DrawerPanel, type DrawerPanelProps } from '#ui/page/DrawerPanel.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

/** A drawer that is mounted while it is open, with its failure in the last line. */
export function Sheet({ error, children, ...panel }: Omit<DrawerPanelProps, 'open'> & { error?: ReactNode }) {
  useFocusBack()
  return (
    <DrawerPanel open {...panel}>
      <Stack>
        {children}
        <ErrorLine>{error}</ErrorLine>
      </Stack>
    </DrawerPanel>
  )
}
