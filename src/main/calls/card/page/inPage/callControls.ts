/*
 * Runs the buttons, shortcuts, keypad and timer of a connected call. Mute and hold are only
 * requested here; their look changes when the returned function is called with a new state. That
 * function also stores whether the call is held, which decides if a key press sends a tone or
 * shows a note. The keypad's being open and the digits shown are known to this page alone.
 */
import type { CardState } from '#main/calls/card/page/cardState.ts'
import { DTMF_KEYPAD } from '#shared/calls/keypad.ts'

import { send } from './bridge.ts'
import { buttonAt, element, setLabel, setText, showIf } from './elements.ts'
import { menuIsOpen } from './menu.ts'
import { playKeyTone } from './tones.ts'

const DTMF_DISPLAY_MAX = 24
const KEY_FLASH_MS = 120

/**
 * Hours appear only when there are some: 65 seconds give 01:05 and 3725 give 1:02:05.
 */
function clockText(seconds: number): string {
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  const short = [minutes, seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
  return hours > 0 ? `${hours}:${short}` : short
}

function drawToggle(id: string, pressed: boolean, label: string, tooltip: string): void {
  setLabel(id, label, tooltip)
  element(id).setAttribute('aria-pressed', String(pressed))
}

/** Mute, hold, the keypad and the timer of a connected call. Returns the function that draws them. */
export function startCallControls(): (state: CardState) => void {
  let held = false
  let keypadOpen = false
  let digits = ''

  // The length is taken from the clock at each tick, so late or skipped ticks don't add up to an
  // error.
  const startedAt = Date.now()
  const drawTimer = () => setText('timer', clockText(Math.round((Date.now() - startedAt) / 1000)))
  drawTimer()
  setInterval(drawTimer, 1000)

  function drawKeypad(): void {
    showIf('keypad', keypadOpen)
    drawToggle('keypad-toggle', keypadOpen, keypadOpen ? 'Hide keypad' : 'Keypad', 'Keypad (K)')
  }
  drawKeypad()

  function toggleKeypad(): void {
    keypadOpen = !keypadOpen
    drawKeypad()
  }

  // Tells whether the digit is a keypad key, not whether it was sent: during a hold it still
  // returns true.
  function press(digit: string | undefined): boolean {
    const key = DTMF_KEYPAD.find((one) => one.digit === digit)
    if (!key) return false
    if (held) setText('keypad-note', 'Resume the call to send keys')
    else {
      send('dtmf', key.digit)
      playKeyTone(key.tones)
      // Keeps the latest 24 digits, dropping the oldest from the display.
      digits = (digits + key.digit).slice(-DTMF_DISPLAY_MAX)
      element('digits').firstElementChild?.replaceChildren(digits)
    }
    return true
  }

  function flash(digit: string): void {
    const { classList } = document.querySelector(`[data-digit="${digit}"]`) ?? {}
    classList?.add('pressed')
    setTimeout(() => classList?.remove('pressed'), KEY_FLASH_MS)
  }

  element('keypad-toggle').addEventListener('click', toggleKeypad)
  element('keys').addEventListener('click', (event) => press(buttonAt(event)?.dataset.digit))
  addEventListener('keydown', ({ key, metaKey, ctrlKey, altKey, repeat }) => {
    // Ignoring repeats makes a key that is held down count once.
    if (metaKey || ctrlKey || altKey || repeat || menuIsOpen()) return
    const letter = key.toLowerCase()
    if (keypadOpen && press(key)) flash(key)
    else if (keypadOpen && key === 'Escape') {
      toggleKeypad()
      element('keypad-toggle').focus()
    } else if (letter === 'm') send('mute')
    else if (letter === 'h') send('hold')
    else if (letter === 'k') toggleKeypad()
  })

  return (state) => {
    held = state.held
    const [mute, hold] = [state.muted ? 'Unmute' : 'Mute', held ? 'Resume' : 'Hold']
    drawToggle('mute', state.muted, mute, `${mute} (M)`)
    drawToggle('hold', held, hold, `${hold} (H)`)
    document.body.classList.toggle('held', held)
    if (!held) setText('keypad-note', '')
  }
}
