import { use, useId } from 'react'

import { NeedSourcesContext, type Need, type Removable } from './neededBy.ts'
import { useLoad, type Load } from './useLoad.ts'

export interface Needs {
  needs: Need[]
  /** False if something couldn't be asked, which may need it too. */
  isComplete: boolean
}

/** Undefined until every feature has answered. */
export const useNeeds = (thing: Removable): Needs | undefined => useNeedsLoad(thing).data

/** Asks every feature what still needs the thing. */
export function useNeedsLoad(thing: Removable): Load<Needs> {
  const sources = use(NeedSourcesContext)
  return useLoad({
    // Each question is asked anew: an earlier answer may name what has been changed since.
    key: ['data', 'neededBy', thing.kind, thing.id, useId()],
    load: async (): Promise<Needs> => {
      const answers = await Promise.allSettled(sources.map((needsOf) => needsOf(thing)))
      return {
        needs: answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])),
        isComplete: answers.every(({ status }) => status === 'fulfilled'),
      }
    },
    // The answers hold functions.
    compare: false,
  })
}
