import './chatPane.css'
import type { ReactNode } from 'react'

/** A column that fills its place: a `ChatHeader` above a body that takes the rest. */
export function ChatPane({ children }: { children: ReactNode }) {
  return <div className="kivo-chat-pane">{children}</div>
}

export interface ChatHeaderProps {
  icon?: ReactNode
  title: ReactNode
  subtitle?: ReactNode
  /** The actions. */
  children?: ReactNode
}

export function ChatHeader({ icon, title, subtitle, children }: ChatHeaderProps) {
  return (
    <header className="kivo-chat-pane__header">
      {icon}
      <div className="kivo-flow-grow">
        <h2 className="kivo-text-cut kivo-chat-pane__title">{title}</h2>
        {subtitle && <div className="kivo-text-cut kivo-chat-pane__subtitle">{subtitle}</div>}
      </div>
      {children && <div className="kivo-chat-pane__actions">{children}</div>}
    </header>
  )
}
