/*
 * Draws a heading of the chosen level with a mark before its text: the one passed in or, when that
 * is null or undefined, Kivo's icon, smaller for an eyebrow.
 */
import './sectionMarker.css'
import type { ReactNode } from 'react'

import { KivoMarkIcon } from '#ui/icons/icons.ts'

export interface SectionMarkerProps {
  children: ReactNode
  variant?: 'section' | 'eyebrow'
  level?: 1 | 2 | 3 | 4
  /** Replaces Kivo's mark. */
  mark?: ReactNode
}

export function SectionMarker({ children, variant = 'section', level = 2, mark }: SectionMarkerProps) {
  const Heading = `h${level}` as const
  return (
    <Heading className="kivo-section-marker" data-variant={variant}>
      {mark ?? (
        <KivoMarkIcon className="kivo-section-marker-mark" variant="filled" size={variant === 'eyebrow' ? 14 : 16} />
      )}
      {children}
    </Heading>
  )
}
