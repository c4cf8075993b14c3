/*
 * Draws its children as one caption-styled block, with an ARIA role if given.
 */
import './chatChip.css'
import type { AriaRole, ReactNode } from 'react'

export function ChatChip({ children, role }: { children: ReactNode; role?: AriaRole }) {
  return (
    <div className="kivo-text-caption kivo-chat-chip" role={role}>
      {children}
    </div>
  )
}
