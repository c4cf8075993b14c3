/*
 * Frames a full page with a link back to the schedule, a heading, and a line of text with an
 * optional status beside it. The link asks for focus on mounting, since whatever had focus on the
 * replaced screen is gone.
 */
import type { ReactNode } from 'react'

import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { Page } from '#ui/page/Page.tsx'

interface SubScreenProps {
  title: string
  line: string
  /**
   * Shares a row with the line of text; left out, it leaves that text alone in the row.
   */
  status?: ReactNode
  onBack: () => void
  children: ReactNode
}

/** A screen that takes the schedule's place. */
export function SubScreen({ title, line, status, onBack, children }: SubScreenProps) {
  const header = (
    <header className="kivo-schedule__head">
      <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={onBack} autoFocus>
        Schedule
      </LinkButton>
      <h1>{title}</h1>
      <div className="kivo-schedule__row">
        <p>{line}</p>
        {status}
      </div>
    </header>
  )
  return <Page header={header}>{children}</Page>
}
