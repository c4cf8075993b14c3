import './neededBy.css'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { Removable } from './neededBy.ts'
import { tellPages } from './pageEvents.ts'
import { useNeeds, type Needs } from './useNeeds.ts'

/** For a dialog that removes something: what still needs it, each with the way there. Empty if nothing does. */
export const NeededBy = ({ thing, onOpen }: { thing: Removable; onOpen?: () => void }) => (
  <NeedList found={useNeeds(thing)} onOpen={onOpen} />
)

/** Beside a setting that was changed: what still goes by the former one. `unsaved`: another page would lose the change. */
export function StillUsed({ thing, unsaved = false }: { thing: Removable; unsaved?: boolean }) {
  const found = useNeeds(thing)
  if (!found || found.needs.length === 0) return null
  return <NeedList found={unsaved ? { ...found, needs: found.needs.map(({ text }) => ({ text })) } : found} />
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
