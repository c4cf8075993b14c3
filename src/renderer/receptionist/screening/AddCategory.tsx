/*
 * Shows the form for one new screening category and hands the finished category to its parent. The
 * name, description and action live in local state until Add or Enter, so cancelling leaves
 * `config` untouched. `config` is only read here: for the room left under the limit, for the
 * duplicate-free wording of the hints and for the whisper setting. Checking and building are left
 * to `canAdd` and `newCategory`, and saving to whoever supplies `onAdd`.
 */
import { Button, Input, Select } from 'antd'
import { useState, type ReactNode } from 'react'

import { Sheet } from '#renderer/lines/sheets/Sheet.tsx'
import { DESCRIPTION_MAX, NAME_MAX, type ScreeningCategory, type ScreeningConfig } from '#shared/calls/callScreening.ts'
import { Field, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

import { ACTION_OPTIONS, actionHint, canAdd, limitLine, newCategory } from './screeningRules.ts'

interface AddCategoryProps {
  lineName: string
  config: ScreeningConfig
  /**
   * Comes from the parent's saving, not from this form: an earlier change can fail while the form
   * is open.
   */
  error: string | undefined
  back: ReactNode
  onAdd: (category: ScreeningCategory) => void
  /**
   * Leaves only the form, while `onClose` is for the sheet as a whole.
   */
  onCancel: () => void
  onClose: () => void
}

export function AddCategory({ lineName, config, error, back, onAdd, onCancel, onClose }: AddCategoryProps) {
  const [name, setName] = useState('')
  const [who, setWho] = useState('')
  const [action, setAction] = useState<ScreeningCategory['action']>('ring')
  // Worked out again on each render, so the button follows both the typing and a `config` whose
  // last free place gets taken meanwhile.
  const isReady = canAdd(config, name, who)
  // The check is repeated here because Enter in the second input calls `add` directly, past the
  // disabled button. With a name but an empty description, Enter does nothing.
  const add = () => isReady && onAdd(newCategory(name, who, action))
  return (
    <Sheet
      title="Add a category"
      onClose={onClose}
      error={error}
      footerActions={
        <>
          <Button onClick={onCancel}>Cancel</Button>
          <Button type="primary" disabled={!isReady} onClick={add}>
            Add category
          </Button>
        </>
      }
    >
      <div>{back}</div>
      <p>Tell the AI who this caller is and what to do.</p>
      <Fields>
        <Field label="Name">
          {(control) => (
            <Input
              {...control}
              autoFocus
              maxLength={NAME_MAX}
              placeholder="e.g. Cedarview lab results"
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
          )}
        </Field>
        <Field label="Who is it?" hint="One line. The AI uses it to recognise the caller.">
          {(control) => (
            <Input
              {...control}
              maxLength={DESCRIPTION_MAX}
              placeholder="e.g. Cedarview calling with a client’s lab results"
              value={who}
              onChange={({ target }) => setWho(target.value)}
              onPressEnter={add}
            />
          )}
        </Field>
        <Field label="Action" hint={actionHint(action, lineName, config.whisper)}>
          {({ id, 'aria-describedby': describedBy }) => (
            <Select
              id={id}
              aria-describedby={describedBy}
              options={ACTION_OPTIONS}
              value={action}
              onChange={(next) => setAction(next)}
            />
          )}
        </Field>
      </Fields>
      <div>
        <strong>Examples</strong>
        <Hint>Cedarview lab results → Let through</Hint>
        <Hint>Our landlord → Voicemail</Hint>
      </div>
      <Hint>{limitLine(config, { adding: true })}</Hint>
    </Sheet>
  )
}
