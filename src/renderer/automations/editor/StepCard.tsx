/*
 * Draws the frame around one step: a numbered heading, a grip to move it, a button to remove it,
 * and the fields passed as children. It holds no state, and moves, removals and leaving a field
 * are reported to the parent. The section carries the step's id in `data-step` and a tabIndex of
 * -1, so that code can find the card and focus it without adding a Tab stop.
 */
import type { ReactNode } from 'react'

import './stepCard.css'
import { stepView } from '#renderer/automations/stepTypes.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { GripVerticalIcon, XIcon } from '#ui/icons/icons.ts'
import type { useReorder } from '#ui/useReorder.ts'

interface StepCardProps {
  id: string
  type: string
  /**
   * Counts from zero, as the reorder functions expect.
   */
  place: number
  /**
   * Its `row` props go on the list item and its `handle` props on the grip, both for the same
   * place.
   */
  reorder: ReturnType<typeof useReorder>
  readOnly: boolean
  onRemove: () => void
  /** The person has left a field. */
  onLeft: () => void
  children: ReactNode
}

/**
 * Blur events bubble in React, so the one handler on the body hears each field inside it. The grip
 * and the remove button are outside, and leaving them doesn't count.
 */
export function StepCard({ id, type, place, reorder, readOnly, onRemove, onLeft, children }: StepCardProps) {
  const { label, icon: Icon } = stepView(type)
  // For people, counting starts at one: place 0 is read out as "Step 1".
  const number = place + 1
  return (
    <li {...reorder.row(place)}>
      <section
        className="kivo-card kivo-step-card"
        data-step={id}
        tabIndex={-1}
        aria-label={`Step ${number}: ${label}`}
      >
        <header className="kivo-flow-row">
          {!readOnly && (
            <ActionButton
              look="icon"
              className="kivo-step-card__grip"
              aria-label={`Move step ${number}. Alt and arrow keys move it up or down.`}
              title="Drag to reorder"
              {...reorder.handle(place, id)}
            >
              <GripVerticalIcon size={16} />
            </ActionButton>
          )}
          <span className="kivo-step-card__icon">
            <Icon size={16} />
          </span>
          <h2 className="kivo-text-heading">
            {number}. {label}
          </h2>
          {!readOnly && (
            <ActionButton
              look="icon"
              className="kivo-step-card__remove"
              aria-label={`Remove step ${number}`}
              title="Remove"
              onClick={onRemove}
            >
              <XIcon size={16} />
            </ActionButton>
          )}
        </header>
        <div className="kivo-step-card__body" onBlur={onLeft}>
          {children}
        </div>
      </section>
    </li>
  )
}
