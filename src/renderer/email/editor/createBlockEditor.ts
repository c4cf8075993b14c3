import { createStore } from '#renderer/data/kept/createStore.ts'
import {
  BLOCK_FIELD_LABELS,
  type BlockContext,
  type BlockField,
  type BlockType,
  type EmailBlock,
  type EmailBlockSpec,
} from '#shared/email/email.ts'
import { shortcutText } from '#shared/email/emailEditorKeys.ts'
import { historyOf, pushHistory, redo, undo, type EditHistory } from '#shared/values/editHistory.ts'

import {
  addBlock,
  BLOCK_NAMES,
  canAdd,
  canMove,
  deleteBlock,
  duplicateBlock,
  fromSpec,
  insertFieldAt,
  moveBlock,
  setStyle,
  UNDO_LIMIT,
  updateBlock,
  type BlockDoc,
} from './blockDocument.ts'
import { movedLine } from './blockWords.ts'
import type { EditorController } from './editorController.ts'
import { validateEmailBlockSpec, type EmailBlockIssue } from './validateSpec.ts'

/** The open panel of a block. It keeps what is typed to itself until it is finished. */
export interface OpenPanel {
  /** The block as "Done" stores it, the very same one if nothing changed; null after showing why it can't be stored. */
  finish: () => EmailBlock | null
  /** The block with the words as they stand, readable or not. */
  unfinished: () => EmailBlock
}

/** Blocks whose words can't be changed. */
export interface LockedBlocks {
  includes: (block: EmailBlock) => boolean
  reason: string
  /** Asks before one is deleted. */
  confirmRemove: () => Promise<boolean>
}

export interface BlockEditorOptions {
  context: BlockContext
  mac: boolean
  locked?: LockedBlocks | undefined
  onChange?: ((spec: EmailBlockSpec, issues: EmailBlockIssue[]) => void) | undefined
}

interface BlockEditorState {
  history: EditHistory<BlockDoc>
  issues: EmailBlockIssue[]
  /** The keys of blocks. */
  selected: string | null
  editing: string | null
  /** The open panel holds words that the document doesn't have yet. */
  typed: boolean
  /** A new object for each announcement, so that equal ones are read out again. */
  announcement: { text: string }
  /** Says what was deleted. */
  toast: { text: string } | null
  /** The block that takes the keyboard focus once it is drawn. */
  focus: { key: string } | null
}

export type BlockEditor = ReturnType<typeof createBlockEditor>

/** The open e-mail: its document and history, what is selected, and everything that can be done to it. */
export function createBlockEditor(initialSpec: EmailBlockSpec, initialOptions: BlockEditorOptions) {
  let options = initialOptions
  let panel: OpenPanel | null = null
  const store = createStore<BlockEditorState>(
    {
      history: historyOf(fromSpec(initialSpec)),
      issues: validateEmailBlockSpec(initialSpec, options.context),
      selected: null,
      editing: null,
      typed: false,
      announcement: { text: '' },
      toast: null,
      focus: null,
    },
    { keep: true },
  )

  const doc = () => store.get().history.present
  const blockOf = (key: string | null) => doc().spec.blocks[doc().keys.indexOf(key ?? '')]
  const isLocked = (block: EmailBlock | undefined) => !!block && (options.locked?.includes(block) ?? false)
  const undoKeys = () => shortcutText('undo', options.mac)
  const patch = (more: Partial<BlockEditorState>) => store.set((state) => ({ ...state, ...more }))
  const say = (text: string) => patch({ announcement: { text } })
  const select = (key: string) => patch({ selected: key, focus: { key } })

  function setHistory(history: EditHistory<BlockDoc>): void {
    if (history === store.get().history) return
    const { spec } = history.present
    const issues = validateEmailBlockSpec(spec, options.context)
    patch({ history, issues })
    options.onChange?.(spec, issues)
  }

  /** False when the operation was refused. */
  function commit(next: BlockDoc): boolean {
    if (next === doc()) return false
    setHistory(pushHistory(store.get().history, next, UNDO_LIMIT))
    return true
  }

  function closePanel(block: EmailBlock) {
    const { editing } = store.get()
    panel = null
    patch({ editing: null, typed: false })
    commit(updateBlock(doc(), doc().keys.indexOf(editing ?? ''), block))
  }

  /** Does what "Done" does. False: the panel stays open and says what is wrong with its words. */
  function finishPanel(): boolean {
    const { editing } = store.get()
    if (!editing || !panel) return true
    const block = panel.finish()
    if (!block) return false
    closePanel(block)
    return true
  }

  function done() {
    const { editing } = store.get()
    if (finishPanel() && editing) select(editing)
  }

  function open(key: string) {
    const { editing } = store.get()
    if (editing === key || (editing && !finishPanel())) return
    const block = blockOf(key)
    patch({ selected: key })
    if (block && block.type !== 'divider' && !isLocked(block)) patch({ editing: key })
  }

  function add(type: BlockType) {
    if (!finishPanel()) return
    const before = doc()
    if (!commit(addBlock(before, type, options.context, before.keys.indexOf(store.get().selected ?? '')))) return
    const place = doc().keys.findIndex((key) => !before.keys.includes(key))
    const key = doc().keys[place] ?? ''
    // An open panel takes the focus into its own field.
    if (type === 'divider') select(key)
    else patch({ selected: key, editing: key })
    say(`${BLOCK_NAMES[type]} added, ${place + 1} of ${doc().keys.length}`)
  }

  function move(key: string, delta: -1 | 1) {
    const index = doc().keys.indexOf(key)
    const block = blockOf(key)
    if (!block || isLocked(block) || !canMove(doc(), index, delta)) return
    commit(moveBlock(doc(), index, delta))
    select(key)
    say(movedLine(block, index + delta + 1, doc().keys.length))
  }

  function duplicate(key: string) {
    const index = doc().keys.indexOf(key)
    const block = blockOf(key)
    if (!block || isLocked(block) || !commit(duplicateBlock(doc(), index))) return
    select(doc().keys[index + 1] ?? key)
    say(`${BLOCK_NAMES[block.type]} duplicated, ${index + 2} of ${doc().keys.length}`)
  }

  function removeNow(key: string) {
    const index = doc().keys.indexOf(key)
    const block = blockOf(key)
    if (!block || !finishPanel() || !commit(deleteBlock(doc(), index))) return
    select(doc().keys[index] ?? doc().keys.at(-1) ?? '')
    const text = `${BLOCK_NAMES[block.type]} deleted`
    patch({ toast: { text } })
    say(`${text}. Press ${undoKeys()} to undo.`)
  }

  /** While the question is open, the block may move or go, so it is looked up again. */
  async function remove(key: string): Promise<void> {
    if (isLocked(blockOf(key)) && !(await options.locked?.confirmRemove().catch(() => false))) return
    removeNow(key)
  }

  function travel(step: typeof undo, text: string) {
    if (!finishPanel()) return
    const before = store.get()
    const history = step(before.history)
    if (history === before.history) return
    setHistory(history)
    const { keys } = history.present
    select(before.selected && keys.includes(before.selected) ? before.selected : (keys[0] ?? ''))
    say(text)
  }

  function goBack() {
    travel(undo, 'Undone')
    patch({ toast: null })
  }

  function insertField(name: BlockField, fallback: string): 'ok' | 'editing' | 'full' {
    const { selected, editing } = store.get()
    if (editing && editing === selected) return 'editing'
    const before = doc()
    const index = before.keys.indexOf(selected ?? '')
    const field = { name, fallback, asNewBlock: isLocked(before.spec.blocks[index]) }
    if (!commit(insertFieldAt(before, index, field, options.context))) return 'full'
    select(doc().keys.find((key) => !before.keys.includes(key)) ?? selected ?? '')
    say(`${BLOCK_FIELD_LABELS[name]} field added`)
    return 'ok'
  }

  function replaceSpec(spec: EmailBlockSpec) {
    // Undo brings back the words of an open panel too.
    if (!finishPanel() && panel) closePanel(panel.unfinished())
    commit(fromSpec(spec))
    patch({ selected: null, focus: { key: doc().keys[0] ?? '' } })
    say(`Words replaced. Press ${undoKeys()} to undo.`)
  }

  /** The e-mail with the words of the open panel as they stand. */
  function unfinished(): EmailBlockSpec {
    const { editing } = store.get()
    if (!editing || !panel) return doc().spec
    return updateBlock(doc(), doc().keys.indexOf(editing), panel.unfinished()).spec
  }

  const controller: Omit<EditorController, 'markSaved' | 'dropDraft'> = {
    addBlock: add,
    canAdd: (type) => canAdd(doc(), type, options.context),
    insertField,
    setStyle: (change) => {
      commit(setStyle(doc(), change))
      say('Style changed')
    },
    replaceSpec,
    settle: () => (finishPanel() ? doc().spec : null),
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    configure: (next: BlockEditorOptions) => void (options = next),
    lockedFor: (block: EmailBlock) => (isLocked(block) && options.locked?.reason) || null,
    controller,
    unfinished,
    /** Moves on to a neighbour, if there is one. */
    step: (key: string, delta: -1 | 1) => {
      const next = doc().keys[doc().keys.indexOf(key) + delta]
      if (next) select(next)
    },
    /** Without taking the focus, which the block has already. */
    noteSelected: (key: string) => store.get().selected !== key && patch({ selected: key }),
    open,
    done,
    move,
    duplicate,
    remove,
    undo: goBack,
    redo: () => travel(redo, 'Redone'),
    hideToast: () => patch({ toast: null }),
    /** The panel reports after each keystroke; only the first one changes the state. */
    setPanel: (next: OpenPanel, typed: boolean) => {
      panel = next
      if (store.get().typed !== typed) patch({ typed })
    },
  }
}
