import './stepPanel.css'
import { useEffect, useRef, type ReactNode } from 'react'

export interface StepPanelProps {
  phase: string
  /** Of the three of the set-up. */
  step?: 1 | 2 | 3
  badge?: ReactNode
  title: string
  children?: ReactNode
  buttons?: ReactNode
}

/** One panel of the e-mail set-up. The focus moves to its title, since the button that led here is gone. */
export function StepPanel({ phase, step, badge, title, children, buttons }: StepPanelProps) {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => heading.current?.focus({ preventScroll: true }), [phase])
  return (
    <section className="kivo-step-panel" data-phase={phase}>
      {badge && (
        <span className="kivo-step-panel__badge" aria-hidden>
          {badge}
        </span>
      )}
      <header>
        {step && <p className="kivo-text-quiet">Step {step} of 3</p>}
        <h3 ref={heading} tabIndex={-1}>
          {title}
        </h3>
      </header>
      {children}
      {buttons && <div className="kivo-step-panel__buttons">{buttons}</div>}
    </section>
  )
}
