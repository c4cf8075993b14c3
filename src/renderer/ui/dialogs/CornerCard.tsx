import './cornerCard.css'
import { useId, type KeyboardEvent, type ReactNode } from 'react'

import { ErrorLine } from '#ui/ErrorLine.tsx'

export interface CornerCardProps {
  eyebrow?: ReactNode
  title: string
  text: string
  error?: string | null
  /** Escape, while the focus is inside the card. */
  onEscape: () => void
  /** The buttons. */
  children: ReactNode
}

/** A question at the top right of the window that leaves the page usable. Several stack below the shell's banners. */
export function CornerCard({ eyebrow, title, text, error, onEscape, children }: CornerCardProps) {
  const id = useId()

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    onEscape()
  }

  return (
    <section
      className="kivo-corner-card"
      role="dialog"
      aria-live="polite"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-text`}
      onKeyDown={onKeyDown}
    >
      {eyebrow && <p className="kivo-corner-card__eyebrow">{eyebrow}</p>}
      <h2 id={`${id}-title`} className="kivo-text-heading">
        {title}
      </h2>
      <p id={`${id}-text`} className="kivo-text-quiet">
        {text}
      </p>
      <ErrorLine>{error}</ErrorLine>
      <div className="kivo-corner-card__actions">{children}</div>
    </section>
  )
}
