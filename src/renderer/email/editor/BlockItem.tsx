/*
 * Shows one block of an e-mail as a list item that can take the focus, and turns clicks, keys and
 * toolbar buttons into calls on the editor. It keeps no state of its own: whether the block is
 * selected, being edited or locked comes in as props. Keys and buttons both go through `run`,
 * while a click on the block opens it directly. Depending on the props, the item holds a toolbar,
 * a panel for editing or a plain view, with any problem or lock below.
 */
import { memo, useEffect, useRef } from 'react'

import './blockItem.css'
import type { EmailBlock } from '#shared/email/email.ts'
import { shortcutText, type EditorAction } from '#shared/email/emailEditorKeys.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { AlertTriangleIcon, ArrowDownIcon, ArrowUpIcon, DuplicateIcon, LockIcon, TrashIcon } from '#ui/icons/icons.ts'

import { BLOCK_NAMES } from './blockDocument.ts'
import { BlockPanel } from './BlockPanel.tsx'
import { BlockView } from './BlockView.tsx'
import type { BlockEditor } from './createBlockEditor.ts'
import { editorKeyAction } from './editorKeyAction.ts'
import type { ImageLibrary } from './imageLibrary.ts'

interface BlockItemProps {
  block: EmailBlock
  /**
   * Names the block in the calls to the editor, where the index would change with each move.
   */
  blockKey: string
  /**
   * Counts from 0; the label adds 1.
   */
  index: number
  total: number
  problem: string | null
  selected: boolean
  editing: boolean
  /** A new object each time the block is to take the keyboard focus. */
  focus: object | null
  /** Why its words are locked; null if they aren't. */
  lockedFor: string | null
  /** Whether the e-mail has room for a copy. */
  hasRoom: boolean
  mac: boolean
  editor: BlockEditor
  library: ImageLibrary
}

/**
 * `memo` compares props by identity, so a changed block has to arrive as a new object to be drawn
 * again.
 */
export const BlockItem = memo(function BlockItem(props: BlockItemProps) {
  const { block, blockKey, index, total, problem, selected, editing, focus, lockedFor, mac, editor } = props
  const item = useRef<HTMLDivElement>(null)
  // The effect depends on the object's identity, so drawing again with the same one doesn't pull
  // the focus back from where the person has moved it.
  useEffect(() => {
    if (focus) item.current?.focus()
  }, [focus])

  // The parts are joined with ". ", so a problem loses its own full stop first, or it would be
  // read with two. Null and false parts are filtered out before that.
  const name = [
    `${BLOCK_NAMES[block.type]}, ${index + 1} of ${total}`,
    problem?.replace(/\.$/, ''),
    lockedFor ? `Locked wording: ${lockedFor}. Press Delete to remove it.` : !editing && 'Press Enter to edit.',
  ]

  // A divider keeps its plain view even while it's being edited. Around the panel, clicks are
  // stopped, because otherwise each click in a field would reach the item and open the block
  // again.
  return (
    <li>
      <div
        ref={item}
        role="group"
        className="kivo-block-item"
        tabIndex={0}
        aria-label={name.filter(Boolean).join('. ')}
        aria-current={selected}
        data-locked={lockedFor !== null || undefined}
        data-selected={selected}
        data-problem={problem !== null}
        onFocus={({ target, currentTarget }) => target === currentTarget && editor.noteSelected(blockKey)}
        onClick={() => editor.open(blockKey)}
        onKeyDown={(event) => {
          // Keys pressed in the panel's fields bubble up to here. Without this test, Delete in a
          // text field could remove the whole block.
          if (event.target !== event.currentTarget) return
          const action = editorKeyAction(event, mac)
          // A key without an action keeps its usual effect in the browser.
          if (!action) return
          event.preventDefault()
          // Handlers further out would otherwise get the same key as well.
          event.stopPropagation()
          run(action, blockKey, editor)
        }}
      >
        {selected && !editing && <Toolbar {...props} />}
        {editing && block.type !== 'divider' ? (
          <div onClick={(event) => event.stopPropagation()}>
            <BlockPanel block={block} uid={`eb-${blockKey}`} editor={editor} library={props.library} />
          </div>
        ) : (
          <BlockView block={block} images={props.library.images} />
        )}
        {!editing && problem && (
          <p className="kivo-block-item__problem">
            <AlertTriangleIcon size={14} />
            {problem}
          </p>
        )}
        {lockedFor && (
          <p className="kivo-block-item__locked">
            <LockIcon size={14} />
            {lockedFor}
          </p>
        )}
      </div>
    </li>
  )
})

/**
 * The limits in `Toolbar` only disable its buttons; a key comes here without passing them.
 */
function run(action: EditorAction, key: string, editor: BlockEditor) {
  // The `Record` type makes a new action an error until it's handled here. Undo and redo take no
  // key, since they aren't about one block.
  const actions: Record<EditorAction, () => unknown> = {
    focusUp: () => editor.step(key, -1),
    focusDown: () => editor.step(key, 1),
    moveUp: () => editor.move(key, -1),
    moveDown: () => editor.move(key, 1),
    duplicate: () => editor.duplicate(key),
    delete: () => void editor.remove(key),
    undo: editor.undo,
    redo: editor.redo,
    edit: () => editor.open(key),
  }
  actions[action]()
}

function Toolbar({ blockKey, index, total, lockedFor, hasRoom, mac, editor }: BlockItemProps) {
  const locked = lockedFor !== null
  // Of three blocks, the last has index 2 and can move up but not down. A lock stops moving and
  // copying but not deleting, and the only block left can't be deleted.
  const buttons = [
    { label: 'Move up', action: 'moveUp', Icon: ArrowUpIcon, enabled: !locked && index > 0 },
    { label: 'Move down', action: 'moveDown', Icon: ArrowDownIcon, enabled: !locked && index < total - 1 },
    { label: 'Duplicate', action: 'duplicate', Icon: DuplicateIcon, enabled: !locked && hasRoom },
    { label: 'Delete', action: 'delete', Icon: TrashIcon, enabled: total > 1 },
  ] as const
  // The toolbar sits inside the item, so a click on a button would also open the block if it went
  // on up.
  return (
    <div
      className="kivo-block-item__toolbar"
      role="toolbar"
      aria-label="Block actions"
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => event.stopPropagation()}
    >
      {buttons.map(({ label, action, Icon, enabled }) => (
        <ActionButton
          key={action}
          look="icon"
          aria-label={label}
          title={`${label} (${shortcutText(action, mac)})`}
          disabled={!enabled}
          onClick={() => run(action, blockKey, editor)}
        >
          <Icon size={16} />
        </ActionButton>
      ))}
    </div>
  )
}
