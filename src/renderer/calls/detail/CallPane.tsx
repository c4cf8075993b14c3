// The building blocks that the pane of a call and the pane of a blocked caller share.
import './callPane.css'
import { useId, type ReactNode } from 'react'

import type { KivoIcon } from '#ui/icons/icons.ts'
import { DetailPane } from '#ui/page/DetailPane.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

/**
 * Texts arrive ready to show; the pane only places them.
 */
interface CallPaneProps {
  eyebrow: string
  /**
   * Drawn by the section marker beside the eyebrow.
   */
  eyebrowMark?: ReactNode
  title: string
  /**
   * Set when title is a phone number, which then gets the digit styling that a name must not have.
   */
  numberOnly: boolean
  sub: string
  /** Follows the sub-line. */
  link?: ReactNode
  menu?: ReactNode
  children: ReactNode
}

/**
 * An empty sub leaves out its span but not the paragraph, because the link sits in there too.
 */
export function CallPane({ eyebrow, eyebrowMark, title, numberOnly, sub, link, menu, children }: CallPaneProps) {
  return (
    <DetailPane narrow>
      <header className="kivo-call-pane__head">
        <SectionMarker variant="eyebrow" mark={eyebrowMark}>
          {eyebrow}
        </SectionMarker>
        <div className="kivo-call-pane__title">
          <h2>{numberOnly ? <PhoneDigits>{title}</PhoneDigits> : title}</h2>
          {menu}
        </div>
        <p className="kivo-call-pane__sub">
          {sub && (
            <span>
              <PhoneDigits>{sub}</PhoneDigits>
            </span>
          )}
          {link}
        </p>
      </header>
      {children}
    </DetailPane>
  )
}

export function CallPaneActions({ children }: { children: ReactNode }) {
  return <div className="kivo-call-pane__actions">{children}</div>
}

export interface Fact {
  /**
   * Also the React key, so two facts in one list can't share a label.
   */
  k: string
  v: string
  /**
   * Left out or empty, it adds no small print.
   */
  sub?: string
}

export function Facts({ facts }: { facts: Fact[] }) {
  return (
    <dl className="kivo-call-pane__facts">
      {facts.map(({ k, v, sub }) => (
        <div key={k}>
          <dt>{k}</dt>
          <dd>
            {v}
            {sub && <small>{sub}</small>}
          </dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * One line of a Steps list, whether it tells of a step in a call or an entry in a history.
 */
export interface StepRow {
  /**
   * Must be unique within its list.
   */
  key: string | number
  icon: KivoIcon
  title: string
  sub: string
  /**
   * Becomes the data-tone attribute; undefined leaves the attribute off.
   */
  tone?: 'ai' | 'urgent' | undefined
}

/**
 * Rows are shown in the order given, so sorting is up to the one who builds them. Without rows
 * nothing is drawn, not even the heading or the foot.
 */
export function Steps({ heading, rows, foot }: { heading: string; rows: StepRow[]; foot?: ReactNode }) {
  // Ties the list to its heading for screen readers. It has to come before the early return, since
  // hooks must run on every render.
  const headingId = useId()
  if (rows.length === 0) return null
  return (
    <div className="kivo-call-pane__steps">
      <h3 id={headingId}>{heading}</h3>
      <ol aria-labelledby={headingId}>
        {rows.map(({ key, icon: Icon, title, sub, tone }) => (
          <li key={key} data-tone={tone}>
            <Icon size={16} />
            <div>
              <strong>{title}</strong>
              {sub && <small>{sub}</small>}
            </div>
          </li>
        ))}
      </ol>
      {foot}
    </div>
  )
}
