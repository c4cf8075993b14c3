/*
 * Draws a 16 px bamboo and, while mounted, sets busy and disabled attributes on the nearest
 * enclosing button or link.
 */
import './ldr.css'
import { useLayoutEffect, useRef } from 'react'

import { BambooDrawing } from './BambooDrawing.tsx'

/** The spinner inside a busy button; it also marks the button as busy. */
export function KivoButtonLoadingIcon() {
  const icon = useRef<HTMLSpanElement>(null)
  // A layout effect finds the element already in the document and marks it before the browser
  // paints.
  useLayoutEffect(() => {
    const button = icon.current?.closest('button, a, [role="button"]')
    if (!button) return
    // Null means the attribute was absent, so cleanup removes it; a button that already had "true"
    // gets "true" back.
    const before = button.getAttribute('aria-disabled')
    button.setAttribute('aria-busy', 'true')
    button.setAttribute('aria-disabled', 'true')
    return () => {
      button.removeAttribute('aria-busy')
      if (before === null) button.removeAttribute('aria-disabled')
      else button.setAttribute('aria-disabled', before)
    }
  }, [])
  return (
    <span
      ref={icon}
      className="kivo-ldr kivo-ldr--bamboo kivo-ldr--delayed kivo-ldr--on-fill kivo-btn-loader"
      style={{ width: 16, height: 16 }}
      aria-hidden
    >
      <BambooDrawing size={16} />
    </span>
  )
}
