import { useState } from 'react'

import type { ServerLine } from '#shared/lines/lines.ts'

import { OpenAiPanel } from './OpenAiPanel.tsx'
import type { PanelSection } from './pages.ts'

export type AiFocus = PanelSection | 'knows'

export interface AiPanelProps {
  open: boolean
  line: ServerLine
  /** Others see everything and can change nothing. */
  admin: boolean
  /** What the panel opens at; null for its start. */
  focus: AiFocus | null
  /** Called once the last change is stored, so that the caller can read it. */
  onClose: () => void
}

/** Sets up the AI receptionist of one line. Each opening reads everything anew. */
export function AiPanel({ open, focus, line, ...props }: AiPanelProps) {
  const opening = open ? `${line.id} ${focus}` : null
  const [opened, setOpened] = useState<string | null>(null)
  const [expanded, setExpanded] = useState<readonly PanelSection[]>(['cando', 'crisis'])
  if (opening !== opened) {
    setOpened(opening)
    if (open && focus && focus !== 'knows') setExpanded([focus])
  }
  if (!open) return null

  const toggle = (section: PanelSection) =>
    setExpanded(expanded.includes(section) ? expanded.filter((one) => one !== section) : [...expanded, section])
  return (
    <OpenAiPanel
      key={opening}
      line={line}
      startPage={focus === 'knows' ? 'knows' : 'main'}
      expanded={expanded}
      onToggle={toggle}
      {...props}
    />
  )
}
