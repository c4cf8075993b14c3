/*
 * Lays out the texting status cards: SmsCard draws the frame with a toned dot and a heading, and
 * CardBand divides its body into bands. Neither keeps state; tone and urgency reach the stylesheet
 * as data attributes.
 */
import './smsCard.css'
import type { ReactNode } from 'react'

import type { SmsTone } from './smsStatus.ts'

interface SmsCardProps {
  tone: SmsTone
  head: string
  action?: ReactNode
  children: ReactNode
}

export const SmsCard = ({ tone, head, action, children }: SmsCardProps) => (
  <section className="kivo-sms-card" data-tone={tone} aria-label={head}>
    <header className="kivo-sms-card__head">
      <span className="kivo-sms-card__dot" aria-hidden />
      <strong>{head}</strong>
      {action}
    </header>
    {children}
  </section>
)

interface CardBandProps {
  title?: string
  urgent?: boolean
  /**
   * Drawn beside the title, so a band without a title doesn't show it.
   */
  action?: ReactNode
  children: ReactNode
}

export const CardBand = ({ title, urgent = false, action, children }: CardBandProps) => (
  <div className="kivo-sms-card__band">
    {title && (
      <div className="kivo-sms-card__title" data-urgent={urgent}>
        <strong>{title}</strong>
        {action}
      </div>
    )}
    {children}
  </div>
)
