import './emailCard.css'
import type { ReactNode } from 'react'

import { avatarInitials } from '#ui/Avatar.tsx'

import { usePracticeLook } from './usePracticeLook.ts'

export interface EmailCardProps {
  from: string
  subject: string
  heading?: string
  /** Empty lines divide its paragraphs. Other line breaks stay. */
  text: string
  /** The label of a button in the practice's colour. It only shows. */
  button?: string
  /** In small print. */
  foot?: ReactNode
}

/** An e-mail as a client sees it, with the practice's logo and colour. */
export function EmailCard({ from, subject, heading, text, button, foot }: EmailCardProps) {
  const { name, logo, color } = usePracticeLook()
  const paragraphs = text.split(/(?:\r?\n){2,}/).filter((paragraph) => paragraph.trim())
  return (
    // Mail programs show e-mails on white, whatever this computer's appearance.
    <article className="kivo-email-card" data-kivo-scheme="light" aria-label={`Email: ${subject}`}>
      <dl className="kivo-email-card__head">
        <dt>From</dt>
        <dd>{from}</dd>
        <dt>Subject</dt>
        <dd>{subject}</dd>
      </dl>
      <div className="kivo-email-card__body">
        <p className="kivo-email-card__brand">
          {logo ? (
            <img src={logo} alt="" />
          ) : (
            <span className="kivo-email-card__initials" style={{ background: color }} aria-hidden>
              {avatarInitials(name)}
            </span>
          )}
          {name}
        </p>
        {heading && <h4>{heading}</h4>}
        {paragraphs.map((paragraph, place) => (
          <p key={place}>{paragraph.trim()}</p>
        ))}
        {button && (
          <span className="kivo-email-card__button" style={{ background: color }}>
            {button}
          </span>
        )}
        {foot && <small>{foot}</small>}
      </div>
    </article>
  )
}
