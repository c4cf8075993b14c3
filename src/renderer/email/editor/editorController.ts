import type { BlockField, BlockFont, BlockType, EmailBlockSpec } from '#shared/email/email.ts'

export interface StylePatch {
  font?: BlockFont
  logo?: boolean
  /** Null returns to the practice's colour. */
  button_color?: string | null
}

/** Through which the tools beside the canvas, and the page that holds the editor, act on the open e-mail. */
export interface EditorController {
  addBlock: (type: BlockType) => void
  canAdd: (type: BlockType) => boolean
  /** "editing": the selected block is open and takes the field in its own box. "full": it holds no more. */
  insertField: (name: BlockField, fallback: string) => 'ok' | 'editing' | 'full'
  setStyle: (patch: StylePatch) => void
  /** Replaces all words in one step that can be undone. */
  replaceSpec: (spec: EmailBlockSpec) => void
  /** Closes the open panel as "Done" does, and returns the e-mail; null when the panel holds words that it can't take. */
  settle: () => EmailBlockSpec | null
  /** The page has saved these words: no draft of them is kept any more. */
  markSaved: (spec: EmailBlockSpec) => void
  /** The e-mail is gone: its draft goes too, and none is stored again. */
  dropDraft: () => void
}
