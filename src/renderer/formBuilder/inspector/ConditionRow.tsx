/*
 * Edits one condition that decides whether an element shows: which question, how to compare, and
 * with what answer. The condition comes from the parent, and each change goes back whole through
 * onChange; changing the question or the comparison runs through helpers that return a new
 * condition. The kind of value then picks the input for the answer. Only the text input keeps
 * state of its own, for what is being typed.
 */
import { Input, InputNumber, Select } from 'antd'
import { useState } from 'react'

import {
  boolLabels,
  changeField,
  changeOp,
  OP_LABEL,
  operatorsFor,
  typedValue,
  valueKind,
} from '#renderer/formspec/edit/conditionEdits.ts'
import { elementOf, sameValue } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { isChoice } from '#shared/formspec/elementTypes.ts'
import type { Condition, FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { XIcon } from '#ui/icons/icons.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { conditionProblem } from './conditionProblem.ts'

interface ConditionRowProps {
  /** From 1. */
  number: number
  /**
   * Shown above each condition except the first.
   */
  joinedBy: 'and' | 'or'
  spec: FormSpec
  condition: Condition
  /** Those that may control the element. */
  questions: FormElement[]
  /** What the panel calls the element that the condition shows. */
  word: string
  onChange: (condition: Condition) => void
  onRemove: () => void
}

export function ConditionRow(props: ConditionRowProps) {
  const { number, joinedBy, spec, condition, questions, word, onChange, onRemove } = props
  const name = `Condition ${number}`
  const { field, op } = condition
  const question = elementOf(spec, field)
  const fields = questions.map((element) => ({ value: element.id, label: elementTitle(element) }))
  // The question may still exist and yet not be one that can control this element, because it was
  // moved or removed. The two cases get different words below.
  const isAbove = questions.some(({ id }) => id === field)
  const problem = conditionProblem(spec, condition, { isAbove, word })
  if (!isAbove) {
    const label = question ? `${elementTitle(question)} (further down)` : 'A question that was removed'
    // Adds the current field as an option of its own, so that the select shows words for it
    // instead of a bare id.
    fields.push({ value: field, label })
  }
  // The current comparison stays in the list even if the question's type doesn't offer it, and the
  // set keeps it from appearing twice.
  const operators = [...new Set([...operatorsFor(question?.type), op])]

  return (
    <>
      {number > 1 && <p aria-hidden>{joinedBy}</p>}
      <div className="kivo-inspector__condition" role="group" aria-label={name}>
        <div className="kivo-inspector__line">
          <Select
            aria-label={`${name}: question`}
            showSearch={{ optionFilterProp: 'label' }}
            options={fields}
            value={field}
            onChange={(id) => onChange(changeField(spec, condition, id))}
          />
          <ActionButton look="icon" aria-label={`Remove condition ${number}`} onClick={onRemove}>
            <XIcon size={14} />
          </ActionButton>
        </div>
        <Select
          aria-label={`${name}: how to compare`}
          options={operators.map((value) => ({ value, label: OP_LABEL[value] }))}
          value={op}
          onChange={(next) => onChange(changeOp(spec, condition, next))}
        />
        <AnswerField name={name} question={question} condition={condition} onChange={onChange} />
        {problem && (problem.broken ? <ErrorLine>{problem.text}</ErrorLine> : <Hint>{problem.text}</Hint>)}
      </div>
    </>
  )
}

interface AnswerFieldProps {
  name: string
  question: FormElement | undefined
  condition: Condition
  onChange: (condition: Condition) => void
}

/**
 * Shows the input that fits the question's type and the comparison, or none where no answer is
 * needed. All inputs write through set, and the choice inputs offer the question's own options,
 * with the value standing in for a blank label.
 */
function AnswerField({ name, question, condition, onChange }: AnswerFieldProps) {
  const { op, value } = condition
  const options = isChoice(question)
    ? question.options.map((option) => ({ value: option.value, label: option.label || option.value }))
    : []
  // Brings a single value, a list or nothing to one list of strings: 'a' gives ['a'], false gives
  // ['false'] and undefined gives []. A plain truth test would lose false and 0.
  const values = [value ?? []].flat().map(String)
  const set = (next: Condition['value']) => {
    // With no answer the value key is left out altogether, and not kept as undefined.
    const { value: _value, ...rest } = condition
    onChange(next === undefined ? rest : { ...rest, value: next })
  }
  switch (valueKind(question?.type, op)) {
    case 'choice':
      return (
        <Select
          aria-label={`${name}: answer`}
          placeholder="Choose…"
          options={options}
          value={values[0] ?? null}
          onChange={set}
        />
      )
    case 'choices':
      return (
        <Select
          mode="multiple"
          aria-label={`${name}: answers`}
          placeholder="Choose…"
          options={options}
          value={values}
          onChange={set}
        />
      )
    // The control works with 'yes' and 'no', but a real boolean is stored. It is compared as the
    // string 'false' because values holds strings.
    case 'bool': {
      const [yes, no] = boolLabels(question?.type)
      return (
        <SegmentedControl
          aria-label={`${name}: answer`}
          options={[
            { value: 'yes', label: yes },
            { value: 'no', label: no },
          ]}
          value={values[0] === 'false' ? 'no' : 'yes'}
          onChange={(answer) => set(answer === 'yes')}
        />
      )
    }
    // Clearing the box gives null, which becomes undefined and so takes the value out of the
    // condition.
    case 'number':
      return (
        <InputNumber<number>
          aria-label={`${name}: number`}
          placeholder="Number"
          value={typeof value === 'number' ? value : null}
          onChange={(number) => set(number ?? undefined)}
        />
      )
    case 'text':
      return <TextAnswer name={name} op={op} value={value} onChange={set} />
    case 'none':
      return null
  }
}

interface TextAnswerProps extends Pick<Condition, 'op' | 'value'> {
  name: string
  onChange: (value: Condition['value']) => void
}

/** Keeps a list's commas and spaces as they are typed. */
function TextAnswer({ name, op, value, onChange }: TextAnswerProps) {
  const [typed, setTyped] = useState('')
  // The stored value as text, with a list joined by commas. It is shown when it no longer matches
  // what was typed here, for example after a change from elsewhere.
  const stored = [value ?? []].flat().join(', ')
  return (
    <>
      <Input
        aria-label={`${name}: text`}
        placeholder="Answer"
        maxLength={200}
        value={sameValue(typedValue('text', op, typed), value) ? typed : stored}
        onChange={({ target }) => {
          // The raw text is kept next to the parsed value. If “a, ” is stored as the list ['a'],
          // the stored text would be “a” and the comma would vanish while typing; as both mean the
          // same value, the typed text stays.
          setTyped(target.value)
          onChange(typedValue('text', op, target.value))
        }}
      />
      {(op === 'in' || op === 'not_in') && <Hint>Separate answers with commas.</Hint>}
    </>
  )
}
