/*
 * Lays out one settings section as a card, with its heading and optional line on one side,
 * `beside` next to them and the children underneath. The generated id names the section after its
 * heading, and stays distinct when several cards share a page.
 */
import { useId, type ReactNode } from 'react'

interface SettingsCardProps {
  title: string
  sub?: string
  beside?: ReactNode
  children?: ReactNode
}

export function SettingsCard({ title, sub, beside, children }: SettingsCardProps) {
  const id = useId()
  return (
    <section className="kivo-card kivo-schedule__stack" aria-labelledby={id}>
      <div className="kivo-booking-settings__card-head">
        <div>
          <h2 id={id} className="kivo-text-heading">
            {title}
          </h2>
          {sub && <p className="kivo-text-quiet">{sub}</p>}
        </div>
        {beside}
      </div>
      {children}
    </section>
  )
}
