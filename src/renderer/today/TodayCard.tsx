/*
 * Frames a block of content as a titled section, whose title is both the visible heading and the
 * name that assistive technology reads for the region.
 */
import './todayCard.css'
import type { ReactNode } from 'react'

interface TodayCardProps {
  title: string
  /** Shown beside the title, such as a count. */
  note?: ReactNode
  children: ReactNode
}

export const TodayCard = ({ title, note, children }: TodayCardProps) => (
  <section className="kivo-card kivo-today-card" aria-label={title}>
    <h2 className="kivo-text-quiet kivo-today-card__title">
      {title}
      {note && <span className="kivo-today-card__note">{note}</span>}
    </h2>
    {children}
  </section>
)
