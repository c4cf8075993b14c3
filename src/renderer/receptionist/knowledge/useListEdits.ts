import { useState } from 'react'

import { stableStringify } from '#shared/values/stableStringify.ts'

import { withAnswer, withAnswerAt, withoutAnswer } from './listEdits.ts'

interface ListEditsOptions<Item> {
  list: readonly Item[]
  /** Resolves whether the whole list was saved. */
  save: (list: Item[]) => Promise<boolean>
  restore?: (list: readonly Item[], position: number, item: Item) => Item[]
}

interface Place<Item> {
  item: Item
  at: number
}

/** What a list's dialog and its "Undo" work on. */
export function useListEdits<Item>({ list, save, restore = withAnswerAt }: ListEditsOptions<Item>) {
  const [editing, setEditing] = useState<Place<Item> | 'new' | null>(null)
  const [removed, setRemoved] = useState<Place<Item> | null>(null)

  function placeAt(at: number): Place<Item> | null {
    const item = list[at]
    return item === undefined ? null : { item, at }
  }

  /** Where the dialog's item belongs now. The list may have been read again since the dialog opened. */
  function position(): number {
    if (editing === null || editing === 'new') return list.length
    const isEdited = (item: Item | undefined) => stableStringify(item) === stableStringify(editing.item)
    if (isEdited(list[editing.at])) return editing.at
    const moved = list.findIndex(isEdited)
    return moved < 0 ? list.length : moved
  }

  async function remove(at: number) {
    const place = placeAt(at)
    if (place && (await save(withoutAnswer(list, at)))) setRemoved(place)
  }

  async function undo() {
    if (!removed) return
    // The list shows the item at once, so a second click would add it again.
    setRemoved(null)
    if (!(await save(restore(list, removed.at, removed.item)))) setRemoved((newer) => newer ?? removed)
  }

  return {
    isNew: editing === 'new',
    isOpen: editing !== null,
    edit: (at: number | 'new' | null) => setEditing(typeof at === 'number' ? placeAt(at) : at),
    edited: editing === 'new' ? null : (editing?.item ?? null),
    position,
    /** The list with what the dialog holds. */
    withEdited: (item: Item) => withAnswer(list, position(), item),
    done: () => {
      setEditing(null)
      setRemoved(null)
    },
    removed: removed?.item ?? null,
    forgetRemoved: () => setRemoved(null),
    remove,
    undo,
  }
}

export type ListEdits<Item> = ReturnType<typeof useListEdits<Item>>
