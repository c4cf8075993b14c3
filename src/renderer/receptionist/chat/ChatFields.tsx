// The fields of the setup. Each saves itself and shows what went wrong with it.
import { Input, Select } from 'antd'
import { useState, type ReactNode } from 'react'

import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { useBeforeLeaving } from '#ui/beforeLeaving.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field } from '#ui/Field.tsx'
import { SwitchField } from '#ui/panel/PanelFields.tsx'

import { errorAt, useChatSetup } from './chatSetup.ts'

/**
 * The setup holds one error for all its fields. `errorAt` picks out what concerns these keys, so
 * an error elsewhere isn't shown here.
 */
export function FieldError({ keys }: { keys: readonly (keyof ChatWidgetConfig)[] }) {
  const { error } = useChatSetup()
  return <ErrorLine>{errorAt(error, ...keys)}</ErrorLine>
}

interface TextFieldProps {
  /**
   * Only finds this field's error; what gets saved is up to `onSave`.
   */
  field: keyof ChatWidgetConfig
  label: string
  value: string | null | undefined
  maxLength: number
  /** A box for several lines, which grows with its text. */
  multiline?: boolean
  placeholder?: string
  hint?: string
  /** Why a text can't be saved, or null. */
  check?: (text: string) => string | null
  onSave: (text: string) => unknown
}

/** Saves its trimmed text when the person leaves it; a single line also on Enter. */
export function TextField({ field, label, value, maxLength, multiline = false, ...props }: TextFieldProps) {
  const { placeholder = '', hint = '', check, onSave } = props
  const { error, readOnly } = useChatSetup()
  // Null means nothing is being typed, and the stored text shows. An empty string is different:
  // the person has cleared the field.
  const [typed, setTyped] = useState<string | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  // The text last handed to `onSave`, kept so that it can be put back if it may not have arrived.
  const [sent, setSent] = useState<string | null>(null)
  const stored = value ?? ''
  // A refused text gives way to the stored one. One that may not have arrived stays, and goes again on the next leaving.
  if (sent !== null && errorAt(error, field) && !error?.isRefused) {
    // Set while rendering, so React renders again at once with the new state. Anything typed since
    // wins over the text that was sent. Clearing `sent` makes the condition false, which keeps
    // this from looping.
    setTyped(typed ?? sent)
    setSent(null)
  }

  function commit() {
    // Blur, Enter and leaving all end up here. After Enter has sent the text, the blur that
    // follows finds null and doesn't send it twice.
    if (typed === null) return
    const text = typed.trim()
    // The stored text isn't checked, so a person can go back to it even if `check` would refuse it
    // today.
    const found = text === stored ? null : (check?.(text) ?? null)
    setProblem(found)
    // `typed` stays as it is, so the text can be corrected.
    if (found) return
    setTyped(null)
    // With "Hello" stored, typing "Hello " trims to the same text: the extra space disappears and
    // nothing is saved.
    if (text === stored) return
    setSent(text)
    // Returned for `useBeforeLeaving`; blur and Enter ignore it.
    return onSave(text)
  }
  useBeforeLeaving(commit)

  return (
    <Field label={label} hint={hint} error={problem ?? errorAt(error, field)} announce>
      {(control) => {
        const shared = {
          ...control,
          value: typed ?? stored,
          maxLength,
          placeholder,
          disabled: readOnly,
          onBlur: () => void commit(),
          onChange: ({ target }: { target: { value: string } }) => {
            setTyped(target.value)
            // The complaint was about the old text. The new one is checked on the next commit, not
            // with each key.
            setProblem(null)
          },
        }
        return multiline ? (
          <Input.TextArea {...shared} autoSize={{ minRows: 2, maxRows: 6 }} />
        ) : (
          <Input {...shared} onPressEnter={() => void commit()} />
        )
      }}
    </Field>
  )
}

interface ToggleFieldProps {
  field: 'require_name' | 'bubble_pulse' | 'contact_form_enabled'
  label: string
  hint?: ReactNode
}

/**
 * Keeps no state: a click saves at once, and the switch shows what the setup holds. A setting that
 * is missing counts as off.
 */
export function ToggleField({ field, ...words }: ToggleFieldProps) {
  const { config, save, readOnly } = useChatSetup()
  return (
    <div>
      <SwitchField
        {...words}
        checked={config[field] === true}
        disabled={readOnly}
        onChange={(on) => void save({ [field]: on })}
      />
      <FieldError keys={[field]} />
    </div>
  )
}

interface ListFieldProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; disabled?: boolean }[]
  value: Value | null
  placeholder?: string
  loading?: boolean
  /** Nothing usable is chosen. */
  warning?: boolean
  onChange: (value: Value) => unknown
}

/**
 * Leaves saving, and showing its errors, to the caller through `onChange`. An empty or null choice
 * isn't passed on, so the caller gets a real value. The options are copied because `Select` takes
 * an array it may change, and these are read-only.
 */
export function ListField<Value extends string>({
  label,
  options,
  value,
  placeholder,
  loading = false,
  warning = false,
  onChange,
}: ListFieldProps<Value>) {
  const { readOnly } = useChatSetup()
  return (
    <Field label={label}>
      {(control) => (
        <Select<Value | null>
          {...control}
          status={warning ? 'warning' : ''}
          placeholder={placeholder}
          loading={loading}
          disabled={readOnly}
          options={[...options]}
          value={value}
          onChange={(next) => next && void onChange(next)}
        />
      )}
    </Field>
  )
}
