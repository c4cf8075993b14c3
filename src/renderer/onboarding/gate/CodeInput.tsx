/*
 * Shows a code as one box per digit while the parent holds the value. Typing, Backspace and
 * pasting each yield a change from codePlaces, and apply reports its value, moves the focus and,
 * if the code is whole, starts the timer for onComplete.
 */
import './codeInput.css'
import { useEffect, useRef } from 'react'

import { useStableCallback } from '#ui/useStableCallback.ts'

import { eraseDigit, isWholeCode, padCode, pasteDigits, typeDigit, type CodeChange } from './codePlaces.ts'

const COMPLETE_AFTER_MS = 150

export interface CodeInputProps {
  value: string
  onChange: (value: string) => void
  /** Shortly after the last box was filled. The code is the value at that moment. */
  onComplete: () => void
  disabled?: boolean
  length?: number
}

/** A box for each digit. The framework's own field reports only whole codes. */
export function CodeInput({ value, onChange, onComplete, disabled = false, length = 6 }: CodeInputProps) {
  const row = useRef<HTMLDivElement>(null)
  const timer = useRef(0)
  // The timer is set before the parent has rendered the new value, so a plain onComplete would
  // still see the old code.
  const complete = useStableCallback(onComplete)
  // Leaving the screen within the delay must not complete the code.
  useEffect(() => () => window.clearTimeout(timer.current), [])
  const code = padCode(value, length)

  function apply(change: CodeChange | null, mayComplete = true) {
    if (!change) return
    onChange(change.value)
    row.current?.querySelectorAll('input')[change.focus]?.focus()
    // A further change within the delay withdraws the pending completion, so a whole code is
    // reported once, after the last change.
    window.clearTimeout(timer.current)
    if (mayComplete && isWholeCode(change.value, length)) timer.current = window.setTimeout(complete, COMPLETE_AFTER_MS)
  }

  return (
    <div ref={row} className="kivo-code-input" role="group" aria-label="Code">
      {Array.from(code, (digit, at) => (
        <input
          key={at}
          className="kivo-code-input__box"
          aria-label={`Digit ${at + 1}`}
          inputMode="numeric"
          autoComplete={at === 0 ? 'one-time-code' : 'off'}
          disabled={disabled}
          value={digit.trim()}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => apply(typeDigit(code, at, target.value))}
          onKeyDown={(event) => {
            if (event.key !== 'Backspace') return
            // Otherwise the browser would delete too and set off onChange for the same key press.
            event.preventDefault()
            apply(eraseDigit(code, at), false)
          }}
          onPaste={(event) => {
            const change = pasteDigits(event.clipboardData.getData('text'), length)
            // A paste without a usable code is left to the browser, and apply ignores the null.
            if (change) event.preventDefault()
            apply(change)
          }}
        />
      ))}
    </div>
  )
}
