/*
 * Turns one key press on a block into the name of an editor action, or null when the press asks
 * for none.
 */
import type { EditorAction } from '#shared/email/emailEditorKeys.ts'

type Keys = Pick<KeyboardEvent, 'key' | 'altKey' | 'shiftKey' | 'metaKey' | 'ctrlKey'>

/** What a key press on a block asks for. */
export function editorKeyAction(
  { key, altKey: alt, shiftKey: shift, metaKey, ctrlKey }: Keys,
  mac: boolean,
): EditorAction | null {
  const [command, other] = mac ? [metaKey, ctrlKey] : [ctrlKey, metaKey]
  // The other system's command key makes it a different shortcut: away from a Mac, Meta+Z gives
  // null.
  if (other) return null
  const bare = !command && !alt && !shift
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    const up = key === 'ArrowUp'
    if (alt && shift && !command) return up ? 'moveUp' : 'moveDown'
    return bare ? (up ? 'focusUp' : 'focusDown') : null
  }
  // Shift or Caps Lock delivers "Z", so case is levelled here and Shift alone tells redo from
  // undo.
  const letter = command && !alt ? key.toLowerCase() : ''
  if (letter === 'd' && !shift) return 'duplicate'
  if (letter === 'z') return shift ? 'redo' : 'undo'
  if (!bare) return null
  if (key === 'Delete' || key === 'Backspace') return 'delete'
  return key === 'Enter' ? 'edit' : null
}
