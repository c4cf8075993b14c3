import './overlayHost.css'
import { App, ConfigProvider } from 'antd'
import { useState, type ReactNode } from 'react'

import { ConfirmHost } from '#ui/dialogs/ConfirmHost.tsx'
import { DismissToasts } from '#ui/useToast.ts'

import { CoveredContext } from './covered.ts'

/** Below the banner about a fault of this computer, when there is one. */
const TOAST_TOP = 'calc(8px + var(--kivo-trouble-height, 0px))'

export interface OverlayHostProps {
  children: ReactNode
  /** Takes everything inside away from pointer, keyboard and screen reader, and closes its dialogs and passing toasts. */
  inert?: boolean
}

/** Keeps dialogs, drawers, menus and toasts inside this part of the page, so that a lock covers them too. */
export function OverlayHost({ children, inert = false }: OverlayHostProps) {
  const [host, setHost] = useState<HTMLElement | null>(null)
  const place = { getContainer: () => host ?? document.body }
  // No animation runs where nothing is drawn, so a toast that fades out would stay until the unlock, and show then.
  const motion = inert && { transitionName: '' }
  return (
    <div ref={setHost} className="kivo-overlay-host" inert={inert}>
      <ConfigProvider getPopupContainer={place.getContainer}>
        <App component={false} message={{ ...place, ...motion, top: TOAST_TOP }} notification={place}>
          <CoveredContext value={inert}>
            <ConfirmHost>{children}</ConfirmHost>
          </CoveredContext>
          {inert && <DismissToasts />}
        </App>
      </ConfigProvider>
    </div>
  )
}
