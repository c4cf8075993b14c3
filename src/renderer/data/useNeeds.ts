import { use, useId } from 'react'

import { NeedSourcesContext, type Need, type Removable } from './neededBy.ts'
import { useLoad } from './useLoad.ts'

export interface Needs {
  needs: Need[]
  /** False if something couldn't be asked, which may need it too. */
  isComplete: boolean
}

/** Asks every feature what still needs the thing. Undefined until all have answered. */
export function useNeeds(thing: Removable): Needs | undefined {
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
  }).data
}
