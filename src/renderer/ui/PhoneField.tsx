import { Input, type InputProps, type InputRef } from 'antd'
import { useImperativeHandle, useLayoutEffect, useRef, type Ref } from 'react'

import { formatPhoneTyping, readDialled } from '#shared/clients/phone.ts'

import './phoneField.css'

/**
 * The field's value. Only input that can become a US number is formatted. Anything else stays as typed or pasted, since
 * ten digits cut from a longer number belong to someone else.
 */
export function phoneFieldText(text: string): string {
  if (/^\s*\+(?!\s*1)/.test(text)) return text
  const dialled = readDialled(text)
  if (dialled.kind === 'emergency') return dialled.code
  return dialled.kind === 'us' || dialled.kind === 'short' ? formatPhoneTyping(text) : text
}

const digitsIn = (text: string) => text.replace(/\D/g, '').length

/** The caret position that has as many digits after it as before formatting. */
function caretBefore(digits: number, text: string): number {
  let caret = text.length
  while (caret > 0 && digitsIn(text.slice(caret)) < digits) caret--
  return caret
}

export interface PhoneFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'prefix' | 'type' | 'ref'> {
  /** As typed or as stored; `readDialled` tells what it means. */
  value: string
  onChange: (value: string) => void
  /** Replaces the usual form of the text, and the "+1" in front of the field. */
  format?: (typed: string) => string
  ref?: Ref<InputRef>
}

export function PhoneField({ value, onChange, format, ref, ...rest }: PhoneFieldProps) {
  const field = useRef<InputRef>(null)
  const caret = useRef<number | null>(null)
  const textOf = format ?? phoneFieldText
  const text = textOf(value)
  const country = /^\s*(\+|0)/.test(text) ? <span /> : <span className="kivo-phone-field__country">+1</span>
  useImperativeHandle(ref, () => field.current as InputRef)

  useLayoutEffect(() => {
    if (caret.current === null) return
    field.current?.setSelectionRange(caret.current, caret.current)
    caret.current = null
  })

  return (
    <Input
      inputMode="tel"
      autoComplete="off"
      {...rest}
      ref={field}
      value={text}
      // Always present: removing it would remount the field and lose the focus.
      prefix={format ? undefined : country}
      onChange={(event) => {
        const { value: typed, selectionStart } = event.target
        const shown = textOf(typed)
        caret.current = caretBefore(digitsIn(typed.slice(selectionStart ?? typed.length)), shown)
        onChange(shown)
      }}
    />
  )
}
