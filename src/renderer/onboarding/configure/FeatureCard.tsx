/*
 * Draws one feature as a card whose heading, note, buttons and form all follow from the status
 * passed in. The card keeps no status of its own: a button only reports the wanted status through
 * onStatus, and the card changes once the parent passes it back. The form is built only while the
 * card is being configured.
 */
import './featureCard.css'
import { Button } from 'antd'
import { useEffect, useRef, type ReactNode } from 'react'

import { CheckIcon, ChevronUpIcon } from '#ui/icons/icons.ts'
import { StatusTag } from '#ui/StatusTag.tsx'

import type { CardStatus, FEATURES } from './features.ts'

export interface FeatureCardProps {
  feature: (typeof FEATURES)[number]
  status: CardStatus
  /** Said of a card that is completed. */
  summary: string
  onStatus: (status: CardStatus) => void
  /** The form, drawn while the card is open. */
  children: () => ReactNode
}

export function FeatureCard({ feature, status, summary, onStatus, children }: FeatureCardProps) {
  const { title, description, Icon, recommended } = feature
  const card = useRef<HTMLElement>(null)
  // The button that had the focus is gone after each change.
  useEffect(() => {
    // When the clicked button leaves the page, browsers drop the focus to the body, so keyboard
    // users would lose their place. A pending card is left out, so a list of fresh cards doesn't
    // grab the focus on mount.
    if (document.activeElement === document.body && status !== 'pending') card.current?.focus()
  }, [status])

  const button = (label: string, next: CardStatus, icon?: ReactNode) => (
    <Button size="small" icon={icon} aria-label={`${label}: ${title}`} onClick={() => onStatus(next)}>
      {label}
    </Button>
  )
  // A completed card shows what was set up instead of the general description.
  const note = { pending: description, configuring: description, completed: summary, skipped: 'Skipped' }[status]

  return (
    <section ref={card} className="kivo-feature-card" data-status={status} aria-label={title} tabIndex={-1}>
      <header className="kivo-feature-card__head">
        {status === 'completed' ? <CheckIcon size={20} /> : <Icon size={20} />}
        <div className="kivo-flow-grow">
          <h3 className="kivo-feature-card__title">
            {title} {status === 'pending' && recommended && <StatusTag tone="tint">Recommended</StatusTag>}
          </h3>
          <p className="kivo-text-quiet">{note}</p>
        </div>
        {(status === 'pending' || status === 'skipped') && button('Set Up', 'configuring')}
        {status === 'pending' && button('Skip', 'skipped')}
        {status === 'configuring' && button('Collapse', 'pending', <ChevronUpIcon size={14} />)}
        {status === 'completed' && button('Edit', 'configuring')}
      </header>
      {status === 'configuring' && <div className="kivo-feature-card__form">{children()}</div>}
    </section>
  )
}
