const KEY_TEXTS = {
  focusUp: ['↑', '↑'],
  focusDown: ['↓', '↓'],
  moveUp: ['⌥⇧↑', 'Alt+Shift+↑'],
  moveDown: ['⌥⇧↓', 'Alt+Shift+↓'],
  duplicate: ['⌘D', 'Ctrl+D'],
  delete: ['⌫', 'Delete'],
  undo: ['⌘Z', 'Ctrl+Z'],
  redo: ['⇧⌘Z', 'Ctrl+Shift+Z'],
  edit: ['↩', 'Enter'],
} satisfies Record<string, [mac: string, elsewhere: string]>

export type EditorAction = keyof typeof KEY_TEXTS

/** The keys of an action in the email editor, as people read them. */
export const shortcutText = (action: EditorAction, mac: boolean): string => KEY_TEXTS[action][mac ? 0 : 1]
