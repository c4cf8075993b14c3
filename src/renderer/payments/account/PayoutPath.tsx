/*
 * Draws the way to the first payment as an ordered list and places each entry by comparing its
 * number with the current step. Entries before it show what was done, the current one shows the
 * caller's title and content, and later ones show what is to come.
 */
import './payoutPath.css'
import type { ReactNode } from 'react'

import { CheckIcon } from '#ui/icons/icons.ts'
import { StatusTag } from '#ui/StatusTag.tsx'

export interface PayoutPathProps {
  /** The step that the practice has reached. */
  step: 1 | 2
  title: string
  needsYou?: boolean
  children: ReactNode
}

/**
 * A text is empty where it can't be shown. With step 1 or 2 current, the first entry is never
 * ahead, the second never done, and the third always ahead.
 */
const STEPS = [
  { done: 'Details sent to Stripe', title: '', ahead: '' },
  { done: '', title: 'Stripe checks your details', ahead: 'Usually a few minutes. Sometimes a few days.' },
  { done: '', title: 'Get paid', ahead: 'Stripe sends what clients pay to your bank.' },
]

/** The three steps to the first payment; the current one holds what there is to do. */
export function PayoutPath({ step: current, title, needsYou = false, children }: PayoutPathProps) {
  return (
    <ol className="kivo-payout-path">
      {STEPS.map((step, index) => {
        // Steps count from 1, the index from 0. With step 2 current, entry 1 is done, 2 is current
        // and 3 is ahead.
        const number = index + 1
        if (number < current)
          return (
            <li key={number} data-place="done">
              <span className="kivo-payout-path__mark">
                <CheckIcon size={16} />
              </span>
              <h3>{step.done}</h3>
            </li>
          )
        const isCurrent = number === current
        // aria-current tells screen readers which step is current, as the mark with the number is
        // hidden from them.
        return (
          <li key={number} data-place={isCurrent ? 'current' : 'ahead'} aria-current={isCurrent ? 'step' : undefined}>
            <span className="kivo-payout-path__mark" aria-hidden>
              {number}
            </span>
            <div className="kivo-payout-path__body">
              {isCurrent && needsYou && <StatusTag tone="attention">Needs you</StatusTag>}
              <h3>{isCurrent ? title : step.title}</h3>
              {isCurrent ? children : <p>{step.ahead}</p>}
            </div>
          </li>
        )
      })}
    </ol>
  )
}
