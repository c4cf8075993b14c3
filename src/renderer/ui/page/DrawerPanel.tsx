import './drawer.css'
import { Drawer } from 'antd'
import { useCallback, useRef, type ReactNode } from 'react'

import { beginIn, beginInField } from '#ui/beginInField.ts'
import { cx } from '#ui/cx.ts'

export interface DrawerPanelProps {
  open: boolean
  title: ReactNode
  onClose: () => void
  children?: ReactNode
  footerNote?: ReactNode
  footerActions?: ReactNode
  width?: number
  /** Above dialogs that may be open already. */
  zIndex?: number | undefined
  className?: string
}

export function DrawerPanel({
  open,
  title,
  onClose,
  children,
  footerNote,
  footerActions,
  width = 520,
  zIndex,
  className,
}: DrawerPanelProps) {
  const panel = useRef<HTMLDivElement | null>(null)
  const hasBegun = useRef(false)

  // The framework hands on no focus events, and moves the focus as soon as the panel stands in the page.
  const panelRef = useCallback((element: HTMLDivElement | null) => {
    panel.current = element
    element?.addEventListener('focusin', (event) => {
      if (hasBegun.current) return
      hasBegun.current = true
      beginInField(event)
    })
  }, [])

  // The framework would take the focus from a field to the layer around the dialog, which screen readers pass over.
  function takeFocus(isOpen: boolean) {
    hasBegun.current = isOpen
    if (isOpen && panel.current && !panel.current.contains(document.activeElement)) beginIn(panel.current)
  }

  const footer = (footerNote || footerActions) && (
    <div className="kivo-drawer__footer">
      <div className="kivo-text-quiet kivo-drawer__footer-note">{footerNote}</div>
      {footerActions}
    </div>
  )
  return (
    <Drawer
      open={open}
      title={title}
      onClose={onClose}
      size={width}
      {...(zIndex === undefined ? {} : { zIndex })}
      placement="right"
      closable={{ placement: 'end' }}
      rootClassName={cx('kivo-drawer', className)}
      footer={footer || null}
      panelRef={panelRef}
      autoFocus={false}
      afterOpenChange={takeFocus}
    >
      {children}
    </Drawer>
  )
}
