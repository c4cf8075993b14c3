import { Button, Input } from 'antd'

import './richText.css'
import {
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
} from 'react'

import { NEW_WINDOW } from '#renderer/formspec/page/dom.ts'
import { safeHref } from '#shared/values/links.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { BoldIcon, ItalicIcon, LinkIcon, ListBulletIcon, ListNumberedIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { cleanRichText, editorNodes } from './cleanRichText.ts'

const COMMANDS = [
  { label: 'Bold', Icon: BoldIcon, command: 'bold' },
  { label: 'Italic', Icon: ItalicIcon, command: 'italic' },
  { label: 'Link', Icon: LinkIcon, command: null },
  { label: 'Bulleted list', Icon: ListBulletIcon, command: 'insertUnorderedList' },
  { label: 'Numbered list', Icon: ListNumberedIcon, command: 'insertOrderedList' },
]
const NEW_LINK = 'https://'

interface RichTextFieldProps {
  /** Markup, or plain lines. */
  value: string
  onChange: (markup: string) => void
  error?: string | null
}

/** The page's own editing, of which only a few kinds of formatting are kept. */
export function RichTextField({ value, onChange, error }: RichTextFieldProps) {
  const errorId = useId()
  const box = useRef<HTMLDivElement>(null)
  const shown = useRef<string | null>(null)
  const [linkRange, setLinkRange] = useState<Range | 'end' | null>(null)

  useLayoutEffect(() => {
    // Its own changes come back as the value. Loading those would move the caret.
    if (value === shown.current) return
    shown.current = value
    box.current?.replaceChildren(...editorNodes(value))
  }, [value])

  function emit() {
    if (!box.current) return
    shown.current = cleanRichText(box.current)
    onChange(shown.current)
  }
  function run(command: string, argument?: string) {
    box.current?.focus()
    document.execCommand(command, false, argument)
  }
  function selectedRange(): Range | null {
    const selection = getSelection()
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null
    return range && box.current?.contains(range.commonAncestorContainer) ? range.cloneRange() : null
  }
  function insertPlain(event: ClipboardEvent | DragEvent, data: DataTransfer) {
    event.preventDefault()
    run('insertText', data.getData('text/plain'))
  }
  function drop(event: DragEvent) {
    const range = document.caretRangeFromPoint(event.clientX, event.clientY)
    if (range)
      getSelection()?.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset)
    insertPlain(event, event.dataTransfer)
  }
  function onKeyDown(event: KeyboardEvent) {
    // Underlining isn't kept, so it mustn't show either.
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'u') event.preventDefault()
  }

  function addLink(address: string) {
    const href = safeHref(address)
    const range = linkRange
    setLinkRange(null)
    if (!href || !range || !box.current) return
    box.current.focus()
    if (range !== 'end') {
      getSelection()?.removeAllRanges()
      getSelection()?.addRange(range)
      if (!range.collapsed) return run('createLink', href)
    }
    const link = Object.assign(document.createElement('a'), { href, ...NEW_WINDOW, textContent: href })
    if (range === 'end') box.current.append(link)
    else {
      const around = range.startContainer.parentElement?.closest('a')
      if (around) range.setStartAfter(around)
      range.collapse(true)
      range.insertNode(link)
    }
    getSelection()?.setPosition(link.parentNode, [...(link.parentNode?.childNodes ?? [])].indexOf(link) + 1)
    emit()
  }

  return (
    <div className="kivo-rich-text">
      <div className="kivo-rich-text__tools" role="toolbar" aria-label="Formatting">
        {COMMANDS.map(({ label, Icon, command }) => (
          <ActionButton
            key={label}
            look="icon"
            aria-label={label}
            title={label}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => (command ? run(command) : setLinkRange(selectedRange() ?? 'end'))}
          >
            <Icon size={16} />
          </ActionButton>
        ))}
      </div>
      <div
        ref={box}
        className="kivo-rich-text__box"
        contentEditable
        suppressContentEditableWarning
        role="textbox"
        aria-multiline
        aria-label="Text"
        aria-invalid={!!error}
        aria-describedby={error ? errorId : undefined}
        tabIndex={0}
        onInput={emit}
        onKeyDown={onKeyDown}
        onPaste={(event) => insertPlain(event, event.clipboardData)}
        onDrop={drop}
      />
      {linkRange && <LinkRow onAdd={addLink} onCancel={() => setLinkRange(null)} />}
      <ErrorLine id={errorId}>{error}</ErrorLine>
    </div>
  )
}

function LinkRow({ onAdd, onCancel }: { onAdd: (address: string) => void; onCancel: () => void }) {
  const [address, setAddress] = useState(NEW_LINK)
  const isRefused = !safeHref(address)
  return (
    <div className="kivo-rich-text__link">
      <Input
        autoFocus
        aria-label="Link address"
        maxLength={500}
        spellCheck={false}
        status={isRefused && address && address !== NEW_LINK ? 'error' : ''}
        value={address}
        onChange={({ target }) => setAddress(target.value)}
        onPressEnter={(event) => {
          // The focus moves to the text, where the same key would replace the selected words.
          event.preventDefault()
          onAdd(address)
        }}
      />
      <Button size="small" disabled={isRefused} onClick={() => onAdd(address)}>
        Add link
      </Button>
      <LinkButton onClick={onCancel}>Cancel</LinkButton>
    </div>
  )
}
