import './neededBy.css'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { Removable } from './neededBy.ts'
import { tellPages } from './pageEvents.ts'
import { useNeeds, type Needs } from './useNeeds.ts'

/** For a dialog that removes something: what still needs it, each with the way there. Empty if nothing does. */
export const NeededBy = ({ thing, onOpen }: { thing: Removable; onOpen?: () => void }) => (
  <NeedList found={useNeeds(thing)} onOpen={onOpen} />
)

interface StillUsedProps {
  thing: Removable
  onOpen?: () => void
  /** Another page would lose the change. */
  unsaved?: boolean
}

/** Beside a setting that was changed: what still goes by the former one. */
export function StillUsed({ thing, onOpen, unsaved = false }: StillUsedProps) {
  const found = useNeeds(thing)
  if (!found || found.needs.length === 0) return null
  const needs = unsaved ? found.needs.map(({ text }) => ({ text })) : found.needs
  return <NeedList found={{ ...found, needs }} onOpen={onOpen} />
}

interface NeedListProps {
  found: Needs | undefined
  /** Before another page opens; for a dialog that doesn't close by itself. */
  onOpen?: (() => void) | undefined
}

export function NeedList({ found, onOpen }: NeedListProps) {
  if (!found) return <p role="status">Looking for what still uses this…</p>

  function open(path: string) {
    onOpen?.()
    tellPages('kivo-navigate', path)
  }
  return (
    <>
      {found.needs.length > 0 && (
        <ul className="kivo-needed-by">
          {found.needs.map(({ text, path }) => (
            <li key={text}>
              {text} {path && <LinkButton onClick={() => open(path)}>Open</LinkButton>}
            </li>
          ))}
        </ul>
      )}
      {!found.isComplete && <p>Kivo couldn’t check everything that may still use this.</p>}
    </>
  )
}
