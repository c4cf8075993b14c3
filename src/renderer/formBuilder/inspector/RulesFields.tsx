/*
 * Picks the answer rules that fit the element: range and step for numbers, country and mask for
 * phones, and text rules where hasTextRules allows them. For numbers, the limits sit inside
 * validation and are written through setRules, while step belongs to the element itself and goes
 * through the patcher.
 */
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { FieldPair } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { NumberField, SelectField } from '#ui/panel/PanelFields.tsx'

import { hasTextRules, rangeProblem, setRules, STEPS, type RuledElement } from './answerRules.ts'
import { patcherOf, type ElementEditorProps } from './editorProps.ts'
import { PhoneRules } from './PhoneRules.tsx'
import { TextRules } from './TextRules.tsx'

/** Mounted anew for each element. */
export function RulesFields({ spec, el, onSpec }: ElementEditorProps<RuledElement>) {
  // Props are passed one by one so that the check in front of each child narrows el to the type
  // that child accepts.
  return (
    <>
      {el.type === 'number' && <NumberRules spec={spec} el={el} onSpec={onSpec} />}
      {el.type === 'phone' && <PhoneRules spec={spec} el={el} onSpec={onSpec} />}
      {hasTextRules(el) && <TextRules spec={spec} el={el} onSpec={onSpec} />}
      <Hint>Checked when the client sends the form.</Hint>
    </>
  )
}

/**
 * Each limit is sent alone, without repeating the other. rangeProblem looks at the limits and the
 * step together, so a change to one of the limits can bring up the error shown at "Numbers
 * allowed".
 */
function NumberRules(props: ElementEditorProps<ElementOf<'number'>>) {
  const { spec, el, onSpec } = props
  const { validation, step } = el
  const patch = patcherOf(props)
  // Select values are strings and the stored step is a number, so 0.5 is compared as "0.5" and
  // turned back with Number. A missing step becomes "undefined", matches no option and shows as
  // "any", as does a step outside the list. Choosing "any" stores undefined.
  return (
    <>
      <FieldPair>
        <NumberField
          label="Lowest"
          placeholder="No limit"
          value={validation?.min}
          onChange={(min) => onSpec(setRules(spec, el.id, { min }))}
        />
        <NumberField
          label="Highest"
          placeholder="No limit"
          value={validation?.max}
          onChange={(max) => onSpec(setRules(spec, el.id, { max }))}
        />
      </FieldPair>
      <SelectField
        label="Numbers allowed"
        error={rangeProblem(validation, step)}
        options={STEPS}
        value={STEPS.some(({ value }) => value === String(step)) ? String(step) : 'any'}
        onChange={(value) => patch({ step: value === 'any' ? undefined : Number(value) })}
      />
    </>
  )
}
