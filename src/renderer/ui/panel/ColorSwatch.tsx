import './colorSwatch.css'
import { ColorPicker } from 'antd'
import { useEffect, useRef, useState } from 'react'

import { cx } from '#ui/cx.ts'

interface ColorSwatchProps {
  /** For screen readers. */
  label: string
  color: string
  className?: string
  disabled?: boolean
  /** Hears "#rrggbb" once a colour is settled on. */
  onPick: (color: string) => void
}

/** A colour as a button that opens the picker. The framework's own button can't be reached by keyboard. */
export function ColorSwatch({ label, color, className, disabled = false, onPick }: ColorSwatchProps) {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const panel = useRef<HTMLDivElement>(null)

  useEffect(() => {
    if (!open) return
    // The popover is still hidden while it is being placed, and a hidden element takes no focus.
    const frame = requestAnimationFrame(() => {
      const code = panel.current?.querySelector('input')
      code?.setAttribute('aria-label', `${label}: code`)
      code?.focus({ preventScroll: true })
      panel.current?.querySelector('[role="slider"]')?.setAttribute('aria-label', 'Hue')
    })
    return () => cancelAnimationFrame(frame)
  }, [open, label])

  return (
    <ColorPicker
      open={open}
      onOpenChange={(next) => {
        // The closed panel stays in the page, hidden, and would keep the focus.
        if (!next && panel.current?.contains(document.activeElement)) button.current?.focus({ preventScroll: true })
        setOpen(next)
      }}
      format="hex"
      disabledFormat
      disabledAlpha
      disabled={disabled}
      value={color}
      panelRender={(content) => <div ref={panel}>{content}</div>}
      onChangeComplete={(picked) => onPick(picked.toHexString().slice(0, 7))}
    >
      <button
        ref={button}
        type="button"
        className={cx('kivo-color-swatch', className)}
        style={{ background: color }}
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={open}
        disabled={disabled}
      />
    </ColorPicker>
  )
}
