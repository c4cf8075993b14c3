import type { ReactNode } from 'react'

import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Fields } from '#ui/Field.tsx'
import { DrawerPanel, type DrawerPanelProps } from '#ui/page/DrawerPanel.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

/** A drawer that is mounted while it is open, with its failure in the last line. */
export function Sheet({ error, children, ...panel }: Omit<DrawerPanelProps, 'open'> & { error?: ReactNode }) {
  useFocusBack()
  return (
    <DrawerPanel open {...panel}>
      <Fields>
        {children}
        <ErrorLine>{error}</ErrorLine>
      </Fields>
    </DrawerPanel>
  )
}
