export const onMac = () => /Mac/.test(navigator.platform)

/** Accelerator names of keys whose `event.key` differs. */
const KEY_NAMES: Record<string, string> = {
  ' ': 'Space',
  '+': 'Plus',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  Escape: 'Esc',
  Enter: 'Return',
}

type Keys = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** Whether these keys are the accelerator, written as "CmdOrCtrl+Shift+K". */
export function matchesAccelerator(event: Keys, accelerator: string, mac = onMac()): boolean {
  const parts = accelerator.split('+').filter(Boolean)
  const key = parts.pop()?.toLowerCase()
  const either = parts.includes('CmdOrCtrl') || parts.includes('CommandOrControl')
  const has = (...names: string[]) => names.some((name) => parts.includes(name))
  return (
    !!key &&
    event.ctrlKey === (has('Ctrl', 'Control') || (either && !mac)) &&
    event.metaKey === (has('Cmd', 'Command', 'Super', 'Meta') || (either && mac)) &&
    event.altKey === has('Alt', 'Option') &&
    event.shiftKey === has('Shift') &&
    // Shift and Alt change the character; the key is then known by its place.
    [KEY_NAMES[event.key] ?? event.key, event.code.replace(/^(Key|Digit)/, '')].some(
      (name) => name.toLowerCase() === key,
    )
  )
}

export const keyCaps = (accelerator: string, mac = onMac()): string[] =>
  accelerator.split('+').map((part) => (part === 'CmdOrCtrl' ? (mac ? '⌘' : 'Ctrl') : part))

/** The accelerator as people read it on a button. */
export const acceleratorWords = (accelerator: string, mac = onMac()): string =>
  keyCaps(accelerator, mac).join(mac ? '' : '+')
