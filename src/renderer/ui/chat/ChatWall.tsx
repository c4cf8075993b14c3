import './chatwall.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

const CHAT_WALLS = {
  texts: 'kivo-chatwall kivo-chatwall--texts',
  secure: 'kivo-chatwall kivo-chatwall--secure',
  team: 'kivo-chatwall kivo-chatwall--team',
}

export interface ChatWallProps {
  kind: keyof typeof CHAT_WALLS
  children: ReactNode
  className?: string
}

/** The patterned background around a chat's log and composer. Its pattern tells the kinds of chat apart at a glance. */
export function ChatWall({ kind, children, className }: ChatWallProps) {
  return <div className={cx(CHAT_WALLS[kind], className)}>{children}</div>
}
