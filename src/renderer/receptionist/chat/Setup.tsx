/*
 * Lays out the setup as groups that open and close, with at most one open. The parent supplies the
 * content through parts; Setup adds the titles, their order and a short summary drawn from the
 * config.
 */
import { useState, type ReactNode } from 'react'

import { PanelGroup } from '#ui/panel/PanelGroup.tsx'

import { useChatSetup } from './chatSetup.ts'
import { summaries } from './chatSummaries.ts'

type Part = 'persona' | 'conversation' | 'look' | 'closed' | 'install'

interface SetupProps {
  parts: Record<Part, ReactNode>
  /** The pictures of these parts may have changed since. */
  onReload: () => unknown
}

const TITLES: readonly { key: Part; title: string }[] = [
  { key: 'persona', title: 'Persona' },
  { key: 'conversation', title: 'Conversation' },
  { key: 'look', title: 'Look' },
  { key: 'closed', title: 'When you’re closed and booking' },
  { key: 'install', title: 'Install' },
]

/** The parts of the setup, of which one at most is open. */
export function Setup({ parts, onReload }: SetupProps) {
  const { config } = useChatSetup()
  const [open, setOpen] = useState<Part | null>('persona')
  const words = { persona: null, ...summaries(config) }

  function toggle(part: Part) {
    setOpen(open === part ? null : part)
    // Here open still holds the value from this render, despite the setOpen call above, so the
    // test means the part is being opened. Closing a part reloads nothing, nor does Persona being
    // open at the start.
    if (open !== part && (part === 'persona' || part === 'look')) void onReload()
  }
  return (
    <div className="kivo-card kivo-website-chat__parts">
      {TITLES.map(({ key, title }) => (
        <PanelGroup key={key} title={title} summary={words[key]} open={open === key} onToggle={() => toggle(key)}>
          {parts[key]}
        </PanelGroup>
      ))}
    </div>
  )
}
