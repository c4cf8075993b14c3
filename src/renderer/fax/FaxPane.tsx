// The parts that the panes of a fax, an office and a fax number are made of.
import './faxPane.css'
import type { ReactNode } from 'react'

import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

interface Content {
  children: ReactNode
}

export interface FaxPaneProps extends Content {
  eyebrow?: string
  title: string
  meta?: string
  /** At the right of the heading. */
  action?: ReactNode
}

export function FaxPane({ eyebrow, title, meta, action, children }: FaxPaneProps) {
  return (
    <article className="kivo-fax-pane">
      <header className="kivo-fax-pane__head">
        <div>
          {eyebrow && <SectionMarker variant="eyebrow">{eyebrow}</SectionMarker>}
          <h2 className="kivo-fax-pane__title">
            <PhoneDigits>{title}</PhoneDigits>
          </h2>
          {meta && (
            <p className="kivo-text-muted">
              <PhoneDigits>{meta}</PhoneDigits>
            </p>
          )}
        </div>
        {action}
      </header>
      {children}
    </article>
  )
}

export const Rows = ({ children }: Content) => <dl className="kivo-fax-pane__rows">{children}</dl>

export function Row({ label, children }: Content & { label: string }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  )
}

/** Words or buttons side by side. */
export const Line = ({ children }: Content) => <div className="kivo-fax-pane__line">{children}</div>

export const Quiet = ({ children }: Content) => <span className="kivo-text-quiet">{children}</span>
