/*
 * Edits the length and format rules of a text question and lets the builder try an answer against
 * the pattern. The rules live in the spec: an edit becomes a patch, setRules turns it into a new
 * spec, and onSpec hands that up, after which the fields render from the new element. Local state
 * holds just two things, whether the pattern is the builder's own and the sample answer being
 * tried. The problem lines are worked out afresh on each render and do not stop an edit from being
 * stored.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { RULE_MESSAGES } from '#renderer/formspec/formCopy.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field, FieldPair } from '#ui/Field.tsx'
import { NumberField, SelectField, TextField } from '#ui/panel/PanelFields.tsx'

import {
  lengthProblem,
  PATTERN_PRESETS,
  patternChoice,
  patternProblem,
  setRules,
  type TextElement,
} from './answerRules.ts'
import type { ElementEditorProps } from './editorProps.ts'
import { usePatternTest } from './usePatternTest.ts'

const FORMATS = [
  { value: 'none', label: 'Any text' },
  ...PATTERN_PRESETS.map(({ value, label }) => ({ value, label })),
  { value: 'custom', label: 'My own pattern…' },
]
const MAX_LENGTH = 10_000

export function TextRules({ spec, el, onSpec }: ElementEditorProps<TextElement>) {
  const { min_len, max_len, pattern, messages } = el.validation ?? {}
  // The choice of an own pattern can't be derived from the spec alone. Someone typing \d+ by hand
  // would match the "digits" preset, and someone clearing the box would match "none"; either would
  // hide the pattern field mid-edit. The initial value is read on mount, later changes come from
  // choose.
  const [isOwn, setOwn] = useState(patternChoice(pattern) === 'custom')
  const format = isOwn ? 'custom' : patternChoice(pattern)
  const set = (patch: Parameters<typeof setRules>[2]) => onSpec(setRules(spec, el.id, patch))
  const length = lengthProblem(el.validation)

  function choose(value: string) {
    setOwn(value === 'custom')
    const preset = PATTERN_PRESETS.find((one) => one.value === value)
    // Switching to an own pattern writes nothing, so a preset's pattern and message stay as a
    // starting point. For "none" no preset is found, so the patch carries an undefined pattern and
    // an empty message, which setRules takes as removal.
    if (value !== 'custom') set({ pattern: preset?.pattern, patternMessage: preset?.message ?? '' })
  }

  // A shortest length of 0 is stored as no rule. While the pattern can't be parsed, TryAnswer gets
  // an empty one instead.
  return (
    <>
      <FieldPair>
        <NumberField
          label="Shortest (characters)"
          placeholder="Any"
          range={[0, MAX_LENGTH]}
          value={min_len}
          onChange={(value) => set({ min_len: value || undefined })}
        />
        <NumberField
          label="Longest (characters)"
          placeholder="Any"
          range={[1, MAX_LENGTH]}
          value={max_len}
          onChange={(value) => set({ max_len: value })}
        />
      </FieldPair>
      <ErrorLine>{length}</ErrorLine>
      <SelectField label="Format" options={FORMATS} value={format} onChange={choose} />
      {isOwn && (
        <>
          <TextField
            code
            label="Pattern (regular expression)"
            error={patternProblem(pattern)}
            hint="The whole answer must match, for example [A-Z]{2}\d{4}."
            maxLength={300}
            placeholder="[A-Z]{2}\d{4}"
            value={pattern}
            onChange={(text) => set({ pattern: text })}
          />
          <TextField
            label="Message when it doesn’t match"
            maxLength={160}
            placeholder={RULE_MESSAGES.pattern}
            disabled={!pattern}
            value={messages?.pattern}
            onChange={(patternMessage) => set({ patternMessage })}
          />
        </>
      )}
      {pattern && format !== 'none' && (
        <TryAnswer
          pattern={patternProblem(pattern) ? '' : pattern}
          message={messages?.pattern || RULE_MESSAGES.pattern}
          example={PATTERN_PRESETS.find(({ value }) => value === format)?.example ?? 'Type an example'}
        />
      )}
    </>
  )
}

function TryAnswer({ pattern, message, example }: { pattern: string; message: string; example: string }) {
  const [sample, setSample] = useState('')
  const verdict = usePatternTest(pattern, sample.trim())
  // No verdict counts as no error here, while the hint below compares the raw verdict, so
  // "Accepted." needs a real match.
  const error = {
    fails: `Not accepted: “${message}”`,
    tooSlow: 'This pattern takes too long to check.',
    matches: undefined,
  }[verdict ?? 'matches']
  return (
    <Field
      label="Try an answer"
      announce
      hint={verdict === 'matches' ? 'Accepted.' : 'See if an answer would be accepted.'}
      error={error}
    >
      {(control) => (
        <Input
          {...control}
          maxLength={300}
          placeholder={example}
          value={sample}
          onChange={({ target }) => setSample(target.value)}
        />
      )}
    </Field>
  )
}
