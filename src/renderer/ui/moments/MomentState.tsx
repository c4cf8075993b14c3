/*
 * Stacks a brand picture with an optional title, text and button, for places that have a moment to
 * show instead of content.
 */
import type { ReactNode } from 'react'

import './momentState.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import type { MomentName } from '#ui/pictures/momentImages.ts'

import { BrandMoment } from './BrandMoment.tsx'

export interface MomentStateProps {
  name: MomentName
  title?: ReactNode
  text?: ReactNode
  action?: { label: string; onClick: () => void } | undefined
}

/**
 * Each optional part is tested for truthiness, so an empty title leaves no heading behind, but a
 * title of 0 would be rendered as a bare 0.
 */
export function MomentState({ name, title, text, action }: MomentStateProps) {
  return (
    <div className="kivo-moment-state" data-moment-state={name}>
      <BrandMoment name={name} />
      {title && <h2 className="kivo-moment-state__title">{title}</h2>}
      {text && <p className="kivo-moment-state__text">{text}</p>}
      {action && (
        <ActionButton className="kivo-moment-state__action" onClick={action.onClick}>
          {action.label}
        </ActionButton>
      )}
    </div>
  )
}
