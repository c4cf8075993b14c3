import { useState } from 'react'

import { withAnswer, withAnswerAt, withoutAnswer } from './listEdits.ts'

interface ListEditsOptions<Item> {
  list: readonly Item[]
  /** Resolves whether the whole list was saved. */
  save: (list: Item[]) => Promise<boolean>
  restore?: (list: readonly Item[], position: number, item: Item) => Item[]
}

/** What a list's dialog and its "Undo" work on. */
export function useListEdits<Item>({ list, save, restore = withAnswerAt }: ListEditsOptions<Item>) {
  const [editing, setEditing] = useState<number | 'new' | null>(null)
  const [removed, setRemoved] = useState<{ item: Item; at: number } | null>(null)

  async function remove(at: number) {
    const item = list[at]
    if (item && (await save(withoutAnswer(list, at)))) setRemoved({ item, at })
  }

  async function undo() {
    if (removed && (await save(restore(list, removed.at, removed.item)))) setRemoved(null)
  }

  return {
    editing,
    edit: setEditing,
    edited: typeof editing === 'number' ? (list[editing] ?? null) : null,
    /** The list with what the dialog holds. */
    withEdited: (item: Item) => withAnswer(list, typeof editing === 'number' ? editing : -1, item),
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
