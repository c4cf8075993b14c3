import './overlayHost.css'
import { App, ConfigProvider } from 'antd'
import { useState, type ReactNode } from 'react'

export interface OverlayHostProps {
  children: ReactNode
  /** Shuts everything inside, with its dialogs and toasts: no pointer, no focus, no screen reader. */
  inert?: boolean
}

/** Keeps dialogs, drawers, menus and toasts inside this part of the page, so that a lock covers them too. */
export function OverlayHost({ children, inert = false }: OverlayHostProps) {
  const [host, setHost] = useState<HTMLElement | null>(null)
  const place = { getContainer: () => host ?? document.body }
  return (
    <div ref={setHost} className="kivo-overlay-host" inert={inert}>
      <ConfigProvider getPopupContainer={place.getContainer}>
        <App component={false} message={place} notification={place}>
          {children}
        </App>
      </ConfigProvider>
    </div>
  )
}
