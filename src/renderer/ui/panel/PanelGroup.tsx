import './panel.css'
import { useId, type ReactNode } from 'react'

import { ChevronDownIcon, ChevronUpIcon } from '#ui/icons/icons.ts'

export interface PanelGroupProps {
  icon?: ReactNode
  title: string
  /** Shown while the group is closed. */
  summary?: string | null | undefined
  open: boolean
  onToggle: () => void
  children: ReactNode
}

/** A part of a panel that opens and closes, and tells in one line what it holds. */
export function PanelGroup({ icon, title, summary, open, onToggle, children }: PanelGroupProps) {
  const bodyId = useId()
  const Chevron = open ? ChevronUpIcon : ChevronDownIcon
  return (
    <section className="kivo-panel__group">
      <h3>
        <button
          type="button"
          className="kivo-panel__group-head"
          aria-expanded={open}
          aria-controls={open ? bodyId : undefined}
          onClick={onToggle}
        >
          {icon}
          <span>
            {title}
            {!open && summary && <small>{summary}</small>}
          </span>
          <Chevron size={15} />
        </button>
      </h3>
      {open && (
        <div id={bodyId} className="kivo-panel__fields">
          {children}
        </div>
      )}
    </section>
  )
}
