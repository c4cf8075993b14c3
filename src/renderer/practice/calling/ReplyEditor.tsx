/*
 * The form for adding or editing a quick reply. It doesn't hold the words itself: typing goes to
 * the parent through `onChange` and comes back as `words`. It keeps just whether saving was tried,
 * and it holds back `onSave` while there are errors.
 */
import { Button, Input } from 'antd'
import { useState, type FormEvent } from 'react'

import type { QuickReplyWords } from '#shared/messages/quickReplies.ts'
import { Field, Fields } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { quickReplyErrors } from './replyRules.ts'

interface ReplyEditorProps {
  words: QuickReplyWords
  busy: boolean
  onChange: (words: QuickReplyWords) => void
  onCancel: () => void
  onSave: () => void
  /** For a reply that exists. */
  onDelete?: (() => void) | undefined
}

export function ReplyEditor({ words, busy, onChange, onCancel, onSave, onDelete }: ReplyEditorProps) {
  // Errors stay hidden until the first attempt to save, so an empty new form doesn't open with
  // complaints.
  const [tried, setTried] = useState(false)
  // Worked out anew on every render, so a message goes away once the words fit. The label input
  // takes 60 characters but the rule allows 40: a label of 50 can be typed and is then refused on
  // saving.
  const errors = quickReplyErrors(words)

  function submit(event: FormEvent) {
    event.preventDefault()
    setTried(true)
    // Enter in the label field submits as well, so `busy` is checked here too.
    if (!busy && !errors.label && !errors.body) onSave()
  }

  return (
    <form
      className="kivo-quick-replies__editor"
      onSubmit={submit}
      onKeyDown={(event) => event.key === 'Escape' && onCancel()}
    >
      <Fields>
        <Field label="Button label" error={tried && (errors.label ?? false)}>
          {(control) => (
            <Input
              {...control}
              autoFocus
              maxLength={60}
              value={words.label}
              onChange={({ target }) => onChange({ ...words, label: target.value })}
            />
          )}
        </Field>
        <Field label="Message" error={tried && (errors.body ?? false)}>
          {(control) => (
            <Input.TextArea
              {...control}
              autoSize={{ minRows: 2, maxRows: 6 }}
              value={words.body}
              onChange={({ target }) => onChange({ ...words, body: target.value })}
            />
          )}
        </Field>
        <div className="kivo-quick-replies__buttons">
          <Button type="primary" htmlType="submit" disabled={busy}>
            Save
          </Button>
          <Button onClick={onCancel}>Cancel</Button>
          {onDelete && (
            <LinkButton tone="urgent" onClick={onDelete}>
              Delete
            </LinkButton>
          )}
        </div>
      </Fields>
    </form>
  )
}
