import x11 from 'x11'

/** Modifiers as the X server counts them. */
const MODIFIERS: Record<string, number> = {
  shift: 1,
  ctrl: 4,
  control: 4,
  cmdorctrl: 4,
  commandorcontrol: 4,
  alt: 8,
  option: 8,
  altgr: 128,
  super: 64,
  meta: 64,
  cmd: 64,
  command: 64,
}

/** Keys whose names in the keyboard tables differ. */
const KEYS: Record<string, string> = {
  enter: 'Return',
  esc: 'Escape',
  pageup: 'Prior',
  pagedown: 'Next',
  backspace: 'BackSpace',
  plus: 'plus',
  printscreen: 'Print',
}

export interface Accelerator {
  modifiers: number
  /** The sign on the key, by its number in the keyboard tables. */
  sign: number
}

/** Reads keys such as "CmdOrCtrl+Shift+A". */
export function readAccelerator(keys: string): Accelerator {
  // "Ctrl++" names the plus key itself.
  const parts = keys.replace(/\+\+$/, '+Plus').split('+')
  const key = parts.pop() ?? ''
  let modifiers = 0
  for (const part of parts) {
    const modifier = MODIFIERS[part.trim().toLowerCase()]
    if (!modifier) throw new Error('UNKNOWN_MODIFIER')
    modifiers |= modifier
  }
  return { modifiers, sign: signOf(key.trim()) }
}

function signOf(key: string): number {
  // Printable signs have the numbers of their letters.
  if (/^[!-~]$/.test(key)) return key.toLowerCase().charCodeAt(0)
  const name = `XK_${KEYS[key.toLowerCase()] ?? key}`.toLowerCase()
  const found = Object.entries(x11.keySyms).find(([known]) => known.toLowerCase() === name)
  if (!found) throw new Error('UNKNOWN_KEY')
  return found[1].code
}
