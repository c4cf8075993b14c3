/*
 * Edits the text of a secure message beside a preview of the page. The parent owns the text and
 * its parsed form: typing and the field buttons both go out through `onChange` and come back as
 * new props. `SecurePreview` keeps the last content that could be parsed, so the page doesn't
 * vanish while a field is half typed.
 */
import { useMemo, useRef, useState } from 'react'

import './secureEditor.css'
import { LivePreview } from '#renderer/email/editor/LivePreview.tsx'
import { fieldMarks } from '#renderer/email/editor/marks.ts'
import { BLOCK_FIELD_LABELS, DEFAULT_FALLBACK, type BlockField } from '#shared/email/email.ts'
import { PRIVACY_NOTE, TEMPLATE_LIMITS, type SecureContent } from '#shared/email/emailTemplates.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'

import type { ParsedSecure } from './templateDraft.ts'

/**
 * Shown until something can be parsed for the first time. Its title also fills in for an empty one
 * later.
 */
const EMPTY: SecureContent = {
  page_title: 'Secure message',
  body: [{ t: 'text', value: 'Your message shows here.' }],
}

interface SecureEditorProps {
  /**
   * `parsed` has to be made from this same `text`, or the error line and the preview would speak
   * of other words than the box holds.
   */
  text: string
  parsed: ParsedSecure
  /** The fields that a secure message may hold. */
  fields: readonly BlockField[]
  onChange: (text: string) => void
}

/** The words that a client reads on the secure page, beside the page itself. */
export function SecureEditor({ text, parsed, fields, onChange }: SecureEditorProps) {
  const area = useRef<HTMLTextAreaElement>(null)

  // Puts the field at the caret, or in place of the selected words. Without the box it goes to the
  // end of the text. With the caret at 6 and marks of 20 characters, such as
  // `{{first_name|there}}`, the caret ends up at 26, right after the field.
  function insert(field: BlockField) {
    const { selectionStart: start = text.length, selectionEnd: end = text.length } = area.current ?? {}
    const marks = fieldMarks(field, DEFAULT_FALLBACK[field] ?? '')
    onChange(text.slice(0, start) + marks + text.slice(end))
    const caret = start + marks.length
    // The box gets its new value from the parent's next render. Setting the caret at once would
    // act on the old text, where the position may not exist yet; the button has also taken the
    // focus, which goes back to the box here.
    requestAnimationFrame(() => {
      area.current?.focus()
      area.current?.setSelectionRange(caret, caret)
    })
  }

  return (
    <div className="kivo-secure-editor">
      <div className="kivo-card kivo-secure-editor__words">
        <label htmlFor="secure-words">Message</label>
        <textarea
          ref={area}
          id="secure-words"
          rows={10}
          maxLength={2 * TEMPLATE_LIMITS.secureBodyChars}
          aria-describedby="secure-words-help"
          aria-invalid={!!text.trim() && !parsed.ok}
          value={text}
          onChange={({ target }) => onChange(target.value)}
        />
        <p id="secure-words-help" className="kivo-text-quiet">
          {'The client reads this on your practice’s secure page after a code. Fields look like {{first_name|there}}: ' +
            'the word after | is used when it’s empty.'}
        </p>
        {text.trim() && !parsed.ok && <ErrorLine>{parsed.error}</ErrorLine>}
        {fields.length > 0 && (
          <div className="kivo-secure-editor__fields" role="group" aria-label="Insert a field">
            {fields.map((field) => (
              <ActionButton
                key={field}
                aria-label={`Insert ${BLOCK_FIELD_LABELS[field]}`}
                onClick={() => insert(field)}
              >
                <PlusIcon size={14} />
                {BLOCK_FIELD_LABELS[field]}
              </ActionButton>
            ))}
          </div>
        )}
        <p className="kivo-text-quiet">{PRIVACY_NOTE}</p>
      </div>
      <SecurePreview parsed={parsed} />
    </div>
  )
}

/** Shows the last words that could be read. */
function SecurePreview({ parsed }: Pick<SecureEditorProps, 'parsed'>) {
  // State and not a plain value, because it has to outlast renders in which the text can't be
  // parsed.
  const [shown, setShown] = useState<SecureContent>(EMPTY)
  // Setting state while rendering makes React run this component again at once, before the old
  // preview is painted. The comparison is by identity: the second run sees the same `content`
  // object and stops.
  if (parsed.ok && shown !== parsed.content) setShown(parsed.content)
  // Keeps the object the same until `shown` changes, so `LivePreview` isn't handed new content at
  // each key press that couldn't be parsed. An empty title, not just an absent one, is replaced.
  const content = useMemo(() => ({ secure: { ...shown, page_title: shown.page_title || EMPTY.page_title } }), [shown])
  return <LivePreview content={content} />
}
