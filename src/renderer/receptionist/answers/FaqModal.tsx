/*
 * A dialog for writing a new question and answer or changing an existing pair. The caller owns
 * whether it is open, the saving, and the error; only the text being typed lives here. That text
 * starts from `value` on opening and goes back through `onSave`.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

/**
 * Both limits apply to the text as typed, before trimming, so spaces at the ends count too.
 */
const QUESTION_MAX = 200
const ANSWER_MAX = 1000

interface Answer {
  question: string
  answer: string
}

export interface FaqModalProps {
  /** Null while the dialog is closed. */
  value: Answer | 'new' | null
  /**
   * Both describe the caller's save; the dialog doesn't follow what `onSave` returns.
   */
  busy?: boolean
  error?: string | null | undefined
  onCancel: () => void
  /** Gets both trimmed. The dialog closes when its user sets `value` to null. */
  onSave: (question: string, answer: string) => unknown
}

/** A question that people ask, and what the AI answers. */
export function FaqModal({ value, ...props }: FaqModalProps) {
  // While `value` is null the inner component isn't mounted. Each opening therefore starts with
  // fresh state, and text from a cancelled edit doesn't come back.
  return value && <OpenFaqModal {...props} value={value} />
}

function OpenFaqModal({ value, busy = false, error, onCancel, onSave }: FaqModalProps & { value: Answer | 'new' }) {
  const isNew = value === 'new'
  // Read only on mount: a `value` that changes while the dialog is open doesn't replace what was
  // typed.
  const [question, setQuestion] = useState(isNew ? '' : value.question)
  const [answer, setAnswer] = useState(isNew ? '' : value.answer)
  // Both are needed, and spaces alone don't count. Save trims in the same way, so it can't send an
  // empty text.
  const isBlank = !question.trim() || !answer.trim()
  return (
    <Dialog
      title={isNew ? 'Add an answer' : 'Change answer'}
      busy={busy}
      error={error}
      onClose={onCancel}
      action={{ label: 'Save', disabled: isBlank, onClick: () => onSave(question.trim(), answer.trim()) }}
    >
      <Fields>
        <Field label="When someone asks">
          {(control) => (
            <Input
              {...control}
              autoFocus
              maxLength={QUESTION_MAX}
              placeholder="e.g. Is there parking?"
              value={question}
              onChange={({ target }) => setQuestion(target.value)}
            />
          )}
        </Field>
        <Field label="It answers">
          {(control) => (
            <Input.TextArea
              {...control}
              autoSize={{ minRows: 2, maxRows: 6 }}
              maxLength={ANSWER_MAX}
              placeholder="e.g. Free parking behind the building."
              value={answer}
              onChange={({ target }) => setAnswer(target.value)}
            />
          )}
        </Field>
      </Fields>
    </Dialog>
  )
}
