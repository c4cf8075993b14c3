/*
 * Gives the group text screens their frame and the small parts to fill it: sections, hints, alerts
 * and a message as it reads. The frame has a title with a close button, a region that the keyboard
 * can reach, and a footer inside or below that region. Nothing here holds state; callers pass in
 * all content and decide when it is frozen.
 */
import type { ReactNode } from 'react'

import './groupPane.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatHeader, ChatPane } from '#ui/chat/ChatPane.tsx'
import { XIcon } from '#ui/icons/icons.ts'

interface GroupPaneProps {
  title: string
  onClose: () => void
  footer?: ReactNode
  /** Whoever presses a button there has passed everything above it. */
  footerFollows?: boolean
  /** Takes the content out of reach, while the footer still works. */
  frozen?: boolean
  children: ReactNode
}

/** The frame that the composer and the detail share. */
export function GroupPane({ title, onClose, footer, footerFollows = false, frozen = false, children }: GroupPaneProps) {
  // Built once and placed in one of two spots. Both are outside the `inert` element, so its
  // buttons still work when the content is frozen.
  const foot = footer && <footer className="kivo-group-pane__footer">{footer}</footer>
  return (
    <ChatPane>
      <ChatHeader title={title}>
        <ActionButton look="icon" aria-label="Close" onClick={onClose}>
          <XIcon size={16} />
        </ActionButton>
      </ChatHeader>
      <div className="kivo-group-pane" role="group" aria-label={title} tabIndex={0}>
        <div className="kivo-group-pane__content" inert={frozen}>
          {children}
        </div>
        {footerFollows && foot}
      </div>
      {!footerFollows && foot}
    </ChatPane>
  )
}

export function GroupSection({ label, aside, children }: { label: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="kivo-group-pane__section">
      <div className="kivo-group-pane__head">
        <h3>{label}</h3>
        {aside}
      </div>
      {children}
    </section>
  )
}

/**
 * With an `id`, a field can name this hint as its description.
 */
export function GroupHint({ id, children }: { id?: string; children: ReactNode }) {
  return (
    <p id={id} className="kivo-text-quiet kivo-group-pane__hint">
      {children}
    </p>
  )
}

/**
 * The alert role makes screen readers announce the text when it appears, without moving the focus.
 */
export function GroupAlert({ children }: { children: ReactNode }) {
  return (
    <p className="kivo-text-quiet kivo-group-pane__alert" role="alert">
      {children}
    </p>
  )
}

/** A text as its recipient reads it. */
export function GroupMessage({ children }: { children: string }) {
  return (
    <p className="kivo-group-pane__message" dir="auto">
      {children}
    </p>
  )
}
