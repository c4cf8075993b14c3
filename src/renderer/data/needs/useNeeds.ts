import { use, useId } from 'react'

import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import { useConfirm, type ConfirmOptions } from '#ui/dialogs/useConfirm.ts'

import { askSource, NeedSourcesContext, type Need, type NeedSource, type Removable } from './removable.ts'

export interface Needs {
  needs: Need[]
  /** False if something couldn't be asked, which may need it too. */
  isComplete: boolean
}

const placeOf = ({ isVisit, isWording }: Need) => (isVisit ? 0 : isWording ? 2 : 1)

async function needsFrom(sources: readonly NeedSource[], thing: Removable): Promise<Needs> {
  const answers = await Promise.allSettled(sources.map((source) => askSource(source, thing)))
  const needs = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  return {
    needs: needs.toSorted((one, other) => placeOf(one) - placeOf(other)),
    isComplete: answers.every(({ status }) => status === 'fulfilled'),
  }
}

/** For what can be taken back at once: the question is only asked if something may still need the thing. */
export function useConfirmNeeded(): (thing: Removable, question: ConfirmOptions) => Promise<boolean> {
  const sources = use(NeedSourcesContext)
  const confirm = useConfirm()
  return async (thing, question) => {
    const { needs, isComplete } = await needsFrom(sources, thing)
    return (needs.length === 0 && isComplete) || confirm(question)
  }
}

/** Asks every feature what still needs the thing. `keepPrevious` shows the last answer while a change of it is asked about. */
export function useNeedsLoad(thing: Removable, { keepPrevious = false } = {}): Load<Needs> {
  const sources = use(NeedSourcesContext)
  return useLoad({
    // Each question is asked anew: an earlier answer may name what has been changed since.
    key: ['data', 'neededBy', thing.kind, thing.id, useId()],
    load: () => needsFrom(sources, thing),
    // The answers hold functions.
    compare: false,
    keepPrevious,
  })
}
