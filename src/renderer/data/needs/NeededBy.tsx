import './neededBy.css'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { Need, Removable } from './removable.ts'
import { useNeedsLoad, type Needs } from './useNeeds.ts'

/** For a dialog that removes something: what still needs it, each with the way there. Empty if nothing does. */
export function NeededBy({ thing, onOpen }: { thing: Removable; onOpen?: () => void }) {
  const { data, reload } = useNeedsLoad(thing)
  return <NeedList found={data} onOpen={onOpen} onFixed={() => void reload()} />
}

interface StillUsedProps {
  thing: Removable
  onOpen?: () => void
  /** Another page would lose the change. */
  unsaved?: boolean
  /** A number that only changes its phone company stays the practice's, so whatever tells clients to call it is right. */
  wordsStand?: boolean
}

/** Beside a setting that was changed: what still goes by the former one. */
export function StillUsed({ thing, onOpen, unsaved = false, wordsStand = false }: StillUsedProps) {
  const { data: found, reload } = useNeedsLoad(thing, { keepPrevious: true })
  if (!found) return null
  const left = found.needs.filter(({ isWording }) => !(wordsStand && isWording))
  const needs = unsaved ? left.map(({ path: _path, ...need }) => need) : left
  return <NeedList found={{ ...found, needs }} onOpen={onOpen} onFixed={() => void reload()} />
}

interface NeedListProps {
  found: Needs | undefined
  /** Before another page opens; for a dialog that doesn't close by itself. */
  onOpen?: (() => void) | undefined
  /** Without it, nothing is put right from here. */
  onFixed?: () => void
}

export function NeedList({ found, onOpen, onFixed }: NeedListProps) {
  const fixing = useAction(({ fix }: Need) => fix?.run(), {
    keyOf: ({ text }) => text,
    check: () => onFixed?.(),
    onDone: () => onFixed?.(),
  })
  if (!found) return <p role="status">Looking for what still uses this…</p>

  function open(path: string) {
    onOpen?.()
    tellPages('kivo-navigate', path)
  }
  return (
    <>
      {found.needs.length > 0 && (
        <ul className="kivo-needed-by">
          {found.needs.map(({ text, path, ...need }) => (
            <li key={text}>
              {text}{' '}
              {onFixed && need.fix && (
                <>
                  <LinkButton disabled={fixing.isBusy(text)} onClick={() => fixing.run({ text, ...need })}>
                    {need.fix.label}
                  </LinkButton>{' '}
                </>
              )}
              {path && <LinkButton onClick={() => open(path)}>Open</LinkButton>}
            </li>
          ))}
        </ul>
      )}
      {!found.isComplete && <p>Kivo couldn’t check everything that may still use this.</p>}
    </>
  )
}
