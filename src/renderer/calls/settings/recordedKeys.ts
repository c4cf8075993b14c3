import { onMac } from '#renderer/frame/shell/accelerators.ts'

type Keys = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** Editing needs these, or the window catches them before Kivo could. */
const RESERVED = /^(CmdOrCtrl\+([ACFGHJNOPQRSTUVWXYZ]|F4|F5)|CmdOrCtrl\+Shift\+[BCDGIJNOPQRTVWZ]|Alt\+F4)$/

export const isReserved = (accelerator: string): boolean => RESERVED.test(accelerator)

/**
 * The accelerator that a key press stands for: a letter, digit or function key, held with Control, Command or Alt.
 * Anything else is typing, or a key that not every system can register.
 */
export function acceleratorOf({ key, code, ctrlKey, metaKey, altKey, shiftKey }: Keys, mac = onMac()): string | null {
  // Shift and Alt change the character; the key is then known by its place.
  const name = /^([a-z\d]|F\d\d?)$/i.test(key) ? key.toUpperCase() : /^(?:Key|Digit)(.)$/.exec(code)?.[1]
  if (!name || !(ctrlKey || metaKey || altKey)) return null
  const [primary, other] = mac ? [metaKey, ctrlKey && 'Ctrl'] : [ctrlKey, metaKey && 'Super']
  return [primary && 'CmdOrCtrl', other, altKey && 'Alt', shiftKey && 'Shift', name].filter(Boolean).join('+')
}
