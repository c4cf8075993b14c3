import { use } from 'react'

import { LinkButton } from '#ui/LinkButton.tsx'

import { NeedSourcesContext, type Need, type Removable } from './neededBy.ts'
import { tellPages } from './pageEvents.ts'
import { useLoad } from './useLoad.ts'

/** For a dialog that removes something: what still needs it, each with the way there. Empty if nothing does. */
export function NeededBy({ thing }: { thing: Removable }) {
  const sources = use(NeedSourcesContext)
  const { data } = useLoad({
    key: ['data', 'neededBy', thing.kind, thing.id],
    load: async () => {
      const answers = await Promise.allSettled(sources.map((needsOf) => needsOf(thing)))
      const needs = answers.flatMap((answer): Need[] => (answer.status === 'fulfilled' ? answer.value : []))
      return { needs, isComplete: answers.every(({ status }) => status === 'fulfilled') }
    },
  })
  if (!data) return <p role="status">Looking for what still uses this…</p>
  return (
    <>
      {data.needs.length > 0 && (
        <ul>
          {data.needs.map(({ text, path }) => (
            <li key={text}>
              {text} {path && <LinkButton onClick={() => tellPages('kivo-navigate', path)}>Open</LinkButton>}
            </li>
          ))}
        </ul>
      )}
      {!data.isComplete && <p>Kivo couldn’t check everything that may still use this.</p>}
    </>
  )
}
