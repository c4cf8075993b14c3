// Labelled controls for side panels and dialogs.
import { Checkbox, Input, InputNumber, Select, Switch } from 'antd'

import './panel.css'
import { useId, type ReactNode } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { Field, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { ResetIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl, type SegmentedOption } from '#ui/SegmentedControl.tsx'

import { ColorSwatch } from './ColorSwatch.tsx'

/**
 * The words around a control. Hint and error also take false, so a caller can pass a condition
 * such as isLong && 'Too long' directly.
 */
interface FieldWords {
  label: string
  hint?: string | false | undefined
  error?: string | false | null | undefined
}

/**
 * Picks out just the words, so that the other props of a field, such as value and onChange, don't
 * reach Field.
 */
const wordsOf = ({ label, hint, error }: FieldWords) => ({ label, hint, error, announce: true })

interface TextFieldProps extends FieldWords {
  value: string | undefined
  onChange: (text: string) => void
  maxLength: number
  placeholder?: string
  /** The least and most lines that a growing box shows. */
  lines?: readonly [number, number]
  /** For patterns and addresses. */
  code?: boolean
  disabled?: boolean
}

/**
 * One line, or a growing box when lines is given. An undefined value becomes an empty string,
 * which keeps the input controlled: it empties when the caller drops the value.
 */
export function TextField({ value = '', onChange, lines, code = false, ...props }: TextFieldProps) {
  const { maxLength, placeholder = '', disabled = false } = props
  return (
    <Field {...wordsOf(props)}>
      {(control) => {
        // What Field hands over is spread first, so the keys after it win where both set the same
        // one.
        const shared = {
          ...control,
          value,
          maxLength,
          placeholder,
          disabled,
          spellCheck: !code,
          className: code ? 'kivo-panel__code' : '',
          // Callers get the text itself, not the change event.
          onChange: ({ target }: { target: { value: string } }) => onChange(target.value),
        }
        // With lines of [2, 6] the box starts two rows high, grows with its text up to six and
        // scrolls from there.
        return lines ? (
          <Input.TextArea {...shared} autoSize={{ minRows: lines[0], maxRows: lines[1] }} />
        ) : (
          <Input {...shared} />
        )
      }}
    </Field>
  )
}

interface SelectFieldProps<Value> extends FieldWords {
  options: readonly { value: Value; label: ReactNode }[]
  value: Value | null | undefined
  onChange: (value: Value) => void
  placeholder?: string
  loading?: boolean
}

/**
 * A missing value is passed on as null, which keeps the select controlled. Null is filtered out on
 * the way back, so the caller hears only of values from the options. The options are copied
 * because the caller's array is readonly and the select's type asks for a mutable one.
 */
export function SelectField<Value extends string | number>({
  options,
  value,
  onChange,
  placeholder,
  loading = false,
  ...words
}: SelectFieldProps<Value>) {
  return (
    <Field {...wordsOf(words)}>
      {(control) => (
        <Select<Value | null>
          {...control}
          placeholder={placeholder}
          loading={loading}
          options={[...options]}
          value={value ?? null}
          onChange={(next) => next !== null && onChange(next)}
        />
      )}
    </Field>
  )
}

interface NumberFieldProps extends FieldWords {
  /**
   * Undefined stands for an empty box, both here and in onChange.
   */
  value: number | undefined
  onChange: (value: number | undefined) => void
  placeholder: string
  /** Whole numbers within these bounds; any number without them. */
  range?: readonly [number, number]
}

/**
 * InputNumber uses null for an empty box where the callers use undefined, so the value is
 * converted in both directions: clearing the box reports undefined. A 0 stays 0, since ?? replaces
 * only null and undefined. A range of [1, 10] sets min 1, max 10 and no decimals together; without
 * a range, none of these limits is set.
 */
export function NumberField({ value, onChange, placeholder, range, ...words }: NumberFieldProps) {
  return (
    <Field {...wordsOf(words)}>
      {(control) => (
        <InputNumber<number>
          {...control}
          {...(range && { min: range[0], max: range[1], precision: 0 })}
          className="kivo-panel__number"
          placeholder={placeholder}
          value={value ?? null}
          onChange={(next) => onChange(next ?? undefined)}
        />
      )}
    </Field>
  )
}

interface SwitchFieldProps {
  label: string
  hint?: ReactNode
  checked: boolean
  onChange: (on: boolean) => void
  disabled?: boolean
}

/**
 * Ties its own label to the switch through a generated id, so a click on the label toggles it too.
 * The hint's id is derived from the same one, and aria-describedby is left out without a hint, as
 * it would point at nothing.
 */
export function SwitchField({ label, hint, checked, onChange, disabled = false }: SwitchFieldProps) {
  const id = useId()
  return (
    <div className="kivo-panel__switch">
      <label htmlFor={id}>{label}</label>
      <Switch
        id={id}
        aria-describedby={hint ? `${id}-hint` : undefined}
        checked={checked}
        disabled={disabled}
        onChange={onChange}
      />
      {hint && <Hint id={`${id}-hint`}>{hint}</Hint>}
    </div>
  )
}

/**
 * The tooltip says only Reset, while the spoken name adds the setting's label, so that several of
 * these in one panel can be told apart.
 */
export function ResetButton({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <ActionButton look="icon" aria-label={`Reset ${label}`} title="Reset" onClick={onClick}>
      <ResetIcon size={13} />
    </ActionButton>
  )
}

interface ChoiceFieldProps<Value extends string> {
  label: string
  hint?: string | false
  options: readonly SegmentedOption<Value>[]
  value: Value
  onChange: (value: Value) => void
}

/**
 * The label goes both to the surrounding Labelled and to the control itself as its accessible
 * name.
 */
export function ChoiceField<Value extends string>({ label, hint, ...control }: ChoiceFieldProps<Value>) {
  return (
    <Labelled label={label} hint={hint}>
      <SegmentedControl block aria-label={label} {...control} />
    </Labelled>
  )
}

interface TicksFieldProps<Value extends string> {
  label: string
  hint?: string | false
  options: readonly { value: Value; label: string }[]
  ticked: readonly Value[]
  onChange: (value: Value, on: boolean) => void
  /** The last ticked box stays ticked. */
  atLeastOne?: boolean
}

/**
 * Keeps no state: each change reports one value and whether it is on, and the caller updates
 * ticked. With atLeastOne and only "a" ticked, the box for "a" is disabled; once "b" is ticked as
 * well, both can be changed again. An empty ticked list disables nothing.
 */
export function TicksField<Value extends string>({
  label,
  hint,
  options,
  ticked,
  onChange,
  atLeastOne = false,
}: TicksFieldProps<Value>) {
  return (
    <Labelled label={label} hint={hint}>
      <div className="kivo-panel__ticks" role="group" aria-label={label}>
        {options.map((option) => (
          <Checkbox
            key={option.value}
            checked={ticked.includes(option.value)}
            disabled={atLeastOne && ticked.length === 1 && ticked[0] === option.value}
            onChange={({ target }) => onChange(option.value, target.checked)}
          >
            {option.label}
          </Checkbox>
        ))}
      </div>
    </Labelled>
  )
}

interface ColorFieldProps {
  label: string
  hint?: string | false | undefined
  value: string | undefined
  /** Shown while no colour is chosen. */
  standard: string
  /** Replace the reset icon. */
  resetWords?: string
  /**
   * Follows from whether a colour is set, unless the caller decides it.
   */
  canReset?: boolean
  onChange: (color: string | undefined) => void
}

/**
 * Without a value the text reads Default and the swatch shows the standard colour. The swatch gets
 * only the first seven characters, so #1A2B3CFF is drawn as #1A2B3C, while the text keeps all of
 * them. A picked #a1b2c3 is reported as #A1B2C3.
 */
export function ColorField({
  label,
  hint,
  value,
  standard,
  resetWords,
  canReset = !!value,
  onChange,
}: ColorFieldProps) {
  // Undefined tells the caller that no colour is chosen any more. Either the icon button or the
  // worded link calls this; the two aren't shown together.
  const reset = () => onChange(undefined)
  return (
    <div className="kivo-panel__switch">
      <span>{label}</span>
      <span className="kivo-flow-row">
        {canReset && !resetWords && <ResetButton label={label} onClick={reset} />}
        <span className="kivo-text-quiet">{value?.toUpperCase() ?? 'Default'}</span>
        <ColorSwatch
          label={label}
          color={(value ?? standard).slice(0, 7)}
          onPick={(color) => onChange(color.toUpperCase())}
        />
      </span>
      {(hint || (canReset && resetWords)) && (
        <Hint>
          {hint} {canReset && resetWords && <LinkButton onClick={reset}>{resetWords}</LinkButton>}
        </Hint>
      )}
    </div>
  )
}
