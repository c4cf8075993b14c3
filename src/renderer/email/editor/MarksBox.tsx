/*
 * Edits a block's words as plain text in which marks stand for bold, italic, links and fields. The
 * text lives with the caller: typing and the toolbar both report a whole new string through
 * `onChange`, and the toolbar works out its string from the textarea's current selection. The link
 * row collects a target first and then writes through the same path. Escape in the text calls the
 * caller's leave handler, while Escape in the link row closes that row alone.
 */
import { Button, Input } from 'antd'

import './marksBox.css'
import { useEffect, useRef, useState } from 'react'

import {
  BLOCK_FIELD_LABELS,
  BLOCK_FIELDS,
  BLOCK_LINK_FIELD_LABELS,
  BLOCK_LINK_FIELDS,
  DEFAULT_FALLBACK,
  isSafeLinkUrl,
  LINK_ERROR,
  type BlockLinkField,
} from '#shared/email/email.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { BoldIcon, ItalicIcon, LinkIcon, PlusIcon } from '#ui/icons/icons.ts'
import { RowMenu } from '#ui/RowMenu.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { SAMPLE_WORDS } from './blockDocument.ts'
import { escTarget, fieldMarks, type MarksMode } from './marks.ts'

const FIELDS_HINT =
  'Fields show as {{name|fallback}}: the fallback is used when the field is empty. Esc when you’re done.'
const WEB_ADDRESS = 'Web address'

interface MarksBoxProps {
  id: string
  label: string
  mode: MarksMode
  rows?: number
  value: string
  /**
   * Null means that the words are valid. Any string marks the textarea as invalid.
   */
  error: string | null
  onChange: (marks: string) => void
  onLeave: () => void
}

/** The words of a block as plain text with marks, and the buttons that write the marks. */
export function MarksBox({ id, label, mode, rows = 3, value, error, onChange, onLeave }: MarksBoxProps) {
  const area = useRef<HTMLTextAreaElement>(null)
  const [linking, setLinking] = useState(false)
  // Runs once, at mount. Sample words are selected whole, so the first letter typed replaces them;
  // for other words the range is empty and the caret lands after the last one.
  useEffect(() => {
    const words = area.current?.value ?? ''
    // The browser puts the caret before the first word.
    const from = Object.values(SAMPLE_WORDS).includes(words) ? 0 : words.length
    area.current?.setSelectionRange(from, words.length)
  }, [])

  /** Replaces the selection, and then selects `words` within what was written. */
  function write(opening: string, placeholder: string, closing = '') {
    // Without a textarea, both ends fall back to the end of the text, so the marks are appended.
    const { selectionStart: start = value.length, selectionEnd: end = value.length } = area.current ?? {}
    // With a closing mark, the selected words are kept and wrapped, and the placeholder serves an
    // empty selection. Without one, the placeholder itself is written over the selection, as for a
    // field.
    const words = closing ? value.slice(start, end) || placeholder : placeholder
    onChange(value.slice(0, start) + opening + words + closing + value.slice(end))
    // Bold on "cat" in "a cat" (2 to 5) writes "a **cat**" and selects 4 to 7, the word without
    // its marks. Without a closing mark both ends are equal, which puts the caret after the
    // inserted field.
    const from = start + opening.length + (closing ? 0 : words.length)
    // Waits for the new value to be rendered into the textarea. Set earlier, the range would apply
    // to the old text and be lost when the value changes.
    requestAnimationFrame(() => {
      area.current?.focus()
      area.current?.setSelectionRange(from, start + opening.length + words.length)
    })
  }

  return (
    <div className="kivo-marks-box">
      <div className="kivo-marks-box__tools" role="toolbar" aria-label={`${label} formatting`}>
        {mode === 'rich' && (
          <>
            <ToolButton label="Bold" onClick={() => write('**', 'bold words', '**')}>
              <BoldIcon size={16} />
            </ToolButton>
            <ToolButton label="Italic" onClick={() => write('*', 'italic words', '*')}>
              <ItalicIcon size={16} />
            </ToolButton>
            <ToolButton label="Link" expanded={linking} onClick={() => setLinking(!linking)}>
              <LinkIcon size={16} />
            </ToolButton>
          </>
        )}
        <RowMenu
          look="link"
          label="Insert a field"
          icon={<PlusIcon size={14} />}
          items={BLOCK_FIELDS.map((name) => ({
            label: BLOCK_FIELD_LABELS[name],
            onSelect: () => write('', fieldMarks(name, DEFAULT_FALLBACK[name] ?? '')),
          }))}
        />
      </div>
      {linking && (
        <LinkRow
          onClose={() => {
            setLinking(false)
            // The focus was in the row that is now going away, so it returns to the text.
            area.current?.focus()
          }}
          onLink={(target, placeholder) => {
            setLinking(false)
            // Selected words become the link's words: "here" turns into "[here](target)". The
            // placeholder is used when nothing is selected.
            write('[', placeholder, `](${target})`)
          }}
        />
      )}
      <textarea
        ref={area}
        id={id}
        className="kivo-marks-box__text"
        rows={rows}
        aria-label={label}
        aria-describedby={error ? `${id}-hint ${id}-error` : `${id}-hint`}
        aria-invalid={error !== null}
        autoFocus
        value={value}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) => {
          // During composition with an input method, Escape belongs to that method and must not
          // leave the block.
          if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
          // Keeps handlers further out from acting on the same key press.
          event.stopPropagation()
          onLeave()
        }}
      />
      <p id={`${id}-hint`} className="kivo-text-caption">
        {mode === 'rich' ? FIELDS_HINT : 'Esc when you’re done.'}
      </p>
      <ErrorLine id={`${id}-error`}>{error}</ErrorLine>
    </div>
  )
}

interface ToolButtonProps {
  label: string
  /**
   * Left out for buttons that open nothing; React then omits the attribute.
   */
  expanded?: boolean
  onClick: () => void
  children: React.ReactNode
}

const ToolButton = ({ label, expanded, onClick, children }: ToolButtonProps) => (
  <ActionButton look="icon" aria-label={label} title={label} aria-expanded={expanded} onClick={onClick}>
    {children}
  </ActionButton>
)

interface LinkRowProps {
  /**
   * Gets the target as it goes between the parentheses, already escaped if it is an address, and
   * words for when nothing is selected.
   */
  onLink: (target: string, placeholder: string) => void
  onClose: () => void
}

/**
 * Mounted anew each time it opens, so an abandoned address or error doesn't come back.
 */
function LinkRow({ onLink, onClose }: LinkRowProps) {
  const [to, setTo] = useState<BlockLinkField | 'url'>('url')
  const [address, setAddress] = useState('https://')
  const [error, setError] = useState<string | null>(null)

  function add() {
    // A field needs no address check: its name is the target and its label the placeholder.
    if (to !== 'url') return onLink(to, BLOCK_LINK_FIELD_LABELS[to])
    const url = address.trim()
    // Checks the trimmed address as typed and escapes it afterwards, so the check never sees
    // characters added for the marks. On failure the row stays open with the address intact.
    if (isSafeLinkUrl(url)) onLink(escTarget(url), 'link')
    else setError(LINK_ERROR)
  }

  return (
    <div
      className="kivo-marks-box__link"
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        onClose()
      }}
    >
      <SegmentedControl aria-label="Link to" options={LINK_CHOICES} value={to} onChange={setTo} />
      {to === 'url' && (
        <Input
          aria-label="Link address"
          aria-invalid={error !== null}
          status={error ? 'error' : ''}
          value={address}
          onChange={({ target }) => {
            setAddress(target.value)
            // The message was about the address last tried, so it goes with the next change.
            setError(null)
          }}
          onPressEnter={add}
        />
      )}
      <Button onClick={add}>Add link</Button>
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}

const FIELD_CHOICES = BLOCK_LINK_FIELDS.map((value) => ({ value, label: BLOCK_LINK_FIELD_LABELS[value] }))
/**
 * Puts the web address first, matching the row's initial choice; the exported list below has the
 * same choices with it last.
 */
const LINK_CHOICES = [{ value: 'url' as const, label: WEB_ADDRESS }, ...FIELD_CHOICES]
export const TARGET_CHOICES = [...FIELD_CHOICES, { value: 'url' as const, label: WEB_ADDRESS }]
