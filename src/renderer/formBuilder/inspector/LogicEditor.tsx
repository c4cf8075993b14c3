/*
 * Edits the visibility of one element as a flat list of conditions joined by a single AND or OR.
 * readRules unpacks el.visibility into a rule set, a control lays its change over that set, and
 * setRules writes the result into a new spec. No rules are kept in local state, so what is shown
 * follows the spec.
 */
import { useId } from 'react'

import { newCondition } from '#renderer/formspec/edit/conditionEdits.ts'
import { controllersFor, readRules, setRules, type RuleSet } from '#renderer/formspec/edit/visibilityRules.ts'
import { isQuestion, isRow, KIND_LABEL } from '#shared/formspec/elementTypes.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { Hint } from '#ui/Hint.tsx'
import { BranchIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { ConditionRow } from './ConditionRow.tsx'
import type { ElementEditorProps } from './editorProps.ts'

/**
 * Gives the noun used in the hints. Questions and rows are tested first; other elements use their
 * kind label in lower case, or "part" when their type has no label.
 */
function wordFor(element: FormElement): string {
  if (isQuestion(element)) return 'question'
  return isRow(element) ? 'row' : (KIND_LABEL[element.type]?.toLowerCase() ?? 'part')
}

/** The answers after which clients see the element. */
export function LogicEditor({ spec, el, onSpec }: ElementEditorProps) {
  const titleId = useId()
  const ruleSet = readRules(el.visibility)
  const { logic, rules } = ruleSet
  // The questions in before are the ones a condition may read. The later count serves just to
  // decide whether to explain why some questions aren't listed.
  const { before, later } = controllersFor(spec, el.id)
  // A new condition starts on the last of these. With an empty list, at(-1) gives undefined, and
  // that switches adding off.
  const nearest = before.at(-1)
  const always = isQuestion(el) ? 'ask' : 'show'
  const word = wordFor(el)
  // Lays a partial change over the current set, so going from AND to OR keeps the conditions, and
  // editing a condition keeps the logic.
  const set = (change: Partial<RuleSet>) => onSpec(setRules(spec, el.id, { ...ruleSet, ...change }))
  // Stays undefined when no earlier question exists. The markup tests it to choose between the
  // link and the hint that asks for a question above, so a condition can't be added without a
  // source.
  const add = nearest && (() => set({ rules: [...rules, newCondition(spec, nearest.id)] }))

  // The AND or OR switch appears from two rules on, since a single condition gives the same result
  // either way. Changing and removing use with and toSpliced, which return new arrays and leave
  // the ones read from the spec untouched. Clearing the list is what makes the element show
  // without conditions again.
  return (
    <section className="kivo-inspector__section" role="group" aria-labelledby={titleId}>
      <h3 id={titleId}>
        <BranchIcon size={16} />
        Show this when…
      </h3>
      {rules.length === 0 && (
        <>
          <p>{isQuestion(el) ? 'Always asked.' : 'Always shown.'}</p>
          {add ? (
            <LinkButton onClick={add}>Show only after an answer</LinkButton>
          ) : (
            <Hint>To show this {word} only after a certain answer, add a question above it first.</Hint>
          )}
        </>
      )}
      {rules.length > 1 && (
        <SegmentedControl
          block
          aria-label="Which conditions must be true"
          options={[
            { value: 'AND', label: 'All are true' },
            { value: 'OR', label: 'Any is true' },
          ]}
          value={logic}
          onChange={(next) => set({ logic: next })}
        />
      )}
      {rules.map((condition, index) => (
        <ConditionRow
          key={index}
          number={index + 1}
          joinedBy={logic === 'OR' ? 'or' : 'and'}
          spec={spec}
          condition={condition}
          questions={before}
          word={word}
          onChange={(next) => set({ rules: rules.with(index, next) })}
          onRemove={() => set({ rules: rules.toSpliced(index, 1) })}
        />
      ))}
      {rules.length > 0 && (
        <div className="kivo-inspector__line">
          {add && (
            <LinkButton icon={<PlusIcon size={14} />} onClick={add}>
              Add a condition
            </LinkButton>
          )}
          <LinkButton onClick={() => set({ rules: [] })}>Always {always}</LinkButton>
        </div>
      )}
      {rules.length > 0 && nearest && later > 0 && (
        <Hint>Only questions above this {word} are listed: a rule can only use answers given before it.</Hint>
      )}
    </section>
  )
}
