/*
 * Draws the state of the block editor: undo and redo, the blocks on paper, the buttons that add
 * blocks, and the toast, spoken messages and image picker that come and go. What it shows of the
 * e-mail is read from the editor's store, and changes go back as calls on the editor or its
 * controller, after which the store renders it again. The only state kept here is whether the
 * toast has focus and which ending the last announcement had.
 */
import { useEffect, useState, type CSSProperties, type ReactNode } from 'react'

import './editorCanvas.css'
import { useStore } from '#renderer/data/kept/createStore.ts'
import type { PracticeLook } from '#renderer/practice/usePracticeLook.ts'
import type { BlockContext, BlockType } from '#shared/email/email.ts'
import { shortcutText } from '#shared/email/emailEditorKeys.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import {
  AlertTriangleIcon,
  DividerIcon,
  HeadingIcon,
  ImageIcon,
  LockIcon,
  PilcrowIcon,
  RedoIcon,
  SelectIcon,
  UndoIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { BLOCK_NAMES, blockTypesFor, canDuplicate } from './blockDocument.ts'
import { BlockItem } from './BlockItem.tsx'
import { blockProblem } from './blockWords.ts'
import type { BlockEditor } from './createBlockEditor.ts'
import { useImageLibrary } from './imageLibrary.ts'
import { ImagePicker } from './ImagePicker.tsx'
import { issueText } from './validateSpec.ts'

/**
 * The Record type makes a block type without an icon a compile error. EditorRail draws its buttons
 * from the same table.
 */
export const ADD_ICONS: Record<BlockType, typeof HeadingIcon> = {
  heading: HeadingIcon,
  text: PilcrowIcon,
  image: ImageIcon,
  button: SelectIcon,
  divider: DividerIcon,
}

/**
 * In milliseconds, so the toast stays for 8 seconds while it doesn't have focus.
 */
const TOAST_MS = 8000

export interface EditorCanvasProps {
  editor: BlockEditor
  context: BlockContext
  mac: boolean
  look: Pick<PracticeLook, 'name' | 'logo' | 'color'>
  /** In place of the note about the footer that the service adds. */
  footer?: ReactNode
}

/** The e-mail on paper: its blocks, and what adds, moves and undoes them. */
export function EditorCanvas({ editor, context, mac, look, footer }: EditorCanvasProps) {
  const state = useStore(editor)
  // Undo is offered when past has entries or when the open panel holds typed words, so it can be
  // used even before the first step is in the history. Redo depends on future alone.
  const { past, present, future } = state.history
  const { spec, keys } = present
  // Without a button colour of its own, the e-mail takes the practice's colour. The paper passes
  // it to the styles as a custom property.
  const { blocks, style } = spec
  // The hook is told whether the e-mail has any image block. While question is set, the picker is
  // open, and what it closes with goes to answer.
  const { library, load, question, answer } = useImageLibrary(blocks.some(({ type }) => type === 'image'))

  return (
    <div className="kivo-editor-canvas" data-context={context}>
      <div className="kivo-text-quiet kivo-editor-canvas__bar">
        <p>Click a block to change it. Arrow keys move between blocks.</p>
        <ActionButton
          look="icon"
          aria-label="Undo"
          title={`Undo (${shortcutText('undo', mac)})`}
          disabled={past.length === 0 && !state.typed}
          onClick={editor.undo}
        >
          <UndoIcon size={18} />
        </ActionButton>
        <ActionButton
          look="icon"
          aria-label="Redo"
          title={`Redo (${shortcutText('redo', mac)})`}
          disabled={future.length === 0}
          onClick={editor.redo}
        >
          <RedoIcon size={18} />
        </ActionButton>
      </div>

      {state.issues.some(({ code }) => code === 'spec_too_large') && (
        <p className="kivo-editor-canvas__problem" role="alert">
          <AlertTriangleIcon size={16} />
          This email is too long to send. Shorten its words or delete blocks.
        </p>
      )}

      {/* Mail programs show e-mails on white, whatever this computer's appearance. */}
      <div
        className="kivo-editor-canvas__paper"
        data-kivo-scheme="light"
        data-font={style.font}
        style={{ '--kivo-email-button': style.button_color ?? look.color } as CSSProperties}
      >
        {style.logo && (
          <div className="kivo-editor-canvas__logo">
            {look.logo ? <img src={look.logo} alt={look.name || 'Practice logo'} /> : look.name || 'Your logo'}
          </div>
        )}
        <ul className="kivo-editor-canvas__blocks" aria-label="Email blocks">
          {blocks.map((block, index) => {
            // keys runs parallel to blocks: keys[2] belongs to blocks[2]. Selection, editing and
            // focus are matched by key and not by position, so both arrays must change together
            // whenever a block is added, moved or deleted. Otherwise the open panel would attach
            // itself to a neighbouring block.
            const key = keys[index] ?? ''
            return (
              <BlockItem
                key={key}
                block={block}
                blockKey={key}
                index={index}
                total={blocks.length}
                problem={blockProblem(block, context) ?? issueText(state.issues, index)}
                selected={key === state.selected}
                editing={key === state.editing}
                focus={state.focus?.key === key ? state.focus : null}
                lockedFor={editor.lockedFor(block)}
                hasRoom={canDuplicate(present)}
                mac={mac}
                editor={editor}
                library={library}
              />
            )
          })}
        </ul>
        {footer ?? (
          <div className="kivo-text-caption kivo-editor-canvas__footer" role="note" aria-label="Footer, added by Kivo">
            <LockIcon size={14} />
            {context === 'newsletter'
              ? 'Footer: your practice’s name and address and an unsubscribe link. Kivo adds it to every newsletter.'
              : 'Footer: your practice’s name and contact details. Kivo adds it when the email is sent.'}
          </div>
        )}
      </div>

      <div className="kivo-text-quiet kivo-editor-canvas__add" role="group" aria-label="Add a block">
        <span>Add</span>
        {blockTypesFor(context).map((type) => {
          // The capital letter matters: JSX would take a lower-case name for an HTML element.
          const Icon = ADD_ICONS[type]
          return (
            <ActionButton
              key={type}
              disabled={!editor.controller.canAdd(type)}
              onClick={() => editor.controller.addBlock(type)}
            >
              <Icon size={16} />
              {BLOCK_NAMES[type]}
            </ActionButton>
          )
        })}
      </div>

      {state.toast && <DeletedToast toast={state.toast} editor={editor} />}
      <Announcement of={state.announcement} />
      {question && <ImagePicker current={question.current} library={load} canManage onClose={answer} />}
    </div>
  )
}

/**
 * Hides itself after a while, except while focus is inside it, so that the Undo link doesn't
 * vanish from under someone using the keyboard.
 */
function DeletedToast({ toast, editor }: { toast: { text: string }; editor: BlockEditor }) {
  const [isFocused, setFocused] = useState(false)
  useEffect(() => {
    // No timer runs during focus, and leaving starts the full time again. With focus gained after
    // 5 seconds and lost after 20, the toast goes at 28.
    if (isFocused) return
    const timer = setTimeout(editor.hideToast, TOAST_MS)
    // Runs before each new timer and on unmount. A second deletion brings a new toast object, so
    // it gets its own 8 seconds and not the rest of the first one's.
    return () => clearTimeout(timer)
  }, [toast, isFocused, editor])
  return (
    <div
      className="kivo-editor-canvas__toast"
      role="status"
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    >
      {toast.text}
      <LinkButton onClick={editor.undo}>Undo</LinkButton>
    </div>
  )
}

/** Alternates an invisible ending, since a live region stays silent when the same words are set again. */
function Announcement({ of }: { of: { text: string } }) {
  const [spoken, setSpoken] = useState({ of, odd: false })
  // Sets state during rendering, which React answers by rendering again at once; the comparison
  // stops it from looping. It compares objects and not texts, so the same words in a new object
  // count as a new message. Three equal messages in a row end without the space, with it, and
  // without it again.
  if (spoken.of !== of) setSpoken({ of, odd: !spoken.odd })
  return (
    <p className="kivo-spoken" aria-live="polite">
      {of.text}
      {spoken.odd && '\u00a0'}
    </p>
  )
}
