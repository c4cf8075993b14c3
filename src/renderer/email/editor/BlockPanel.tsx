/*
 * Draws the form that stands in for a block being edited, with one form for each block type that
 * has something to edit. A form keeps its edits in its own state and, through usePanel, hands the
 * editor two functions: finish, which gives the new block or null once an error is showing, and
 * unfinished, which gives a block from whatever is typed so far. Both return the very block they
 * were given when nothing differs, and several forms rely on that identity to tell whether there
 * are changes. The Done button and the Escape key both call editor.done; no form writes to the
 * document itself.
 */
import './blockPanel.css'
import { Button, Input } from 'antd'
import { useLayoutEffect, useState, type KeyboardEvent, type ReactNode } from 'react'

import {
  BLOCK_SPEC_LIMITS,
  isSafeLinkUrl,
  LINK_ERROR,
  type BlockLink,
  type BlockLinkField,
  type BlockOf,
  type EmailBlock,
} from '#shared/email/email.ts'
import { Field } from '#ui/Field.tsx'
import { ImageIcon, ImagePlusIcon } from '#ui/icons/icons.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import type { BlockEditor, OpenPanel } from './createBlockEditor.ts'
import type { ImageLibrary } from './imageLibrary.ts'
import { parseMarks, runsOrWords, runsToMarks } from './marks.ts'
import { MarksBox, TARGET_CHOICES } from './MarksBox.tsx'

interface PanelProps<Block extends EmailBlock> {
  block: Block
  uid: string
  editor: BlockEditor
}

/**
 * Dividers have no form, so the type keeps them out and the switch in BlockPanel needs no case for
 * them.
 */
type WithPanel = Exclude<EmailBlock, { type: 'divider' }>

/** Stands in the block's place while it is edited. */
export function BlockPanel({ block, library, ...panel }: PanelProps<WithPanel> & { library: ImageLibrary }) {
  switch (block.type) {
    case 'heading':
      return <HeadingEdit block={block} {...panel} />
    case 'text':
      return <TextEdit block={block} {...panel} />
    case 'button':
      return <ButtonEdit block={block} {...panel} />
    case 'image':
      return <ImageEdit block={block} library={library} {...panel} />
  }
}

/** The editor can finish the panel at any time, so it always knows the panel's latest words. */
function usePanel(editor: BlockEditor, typed: boolean, panel: OpenPanel) {
  // There is no dependency list, so this runs after every render and replaces functions that
  // closed over older state. With a list such as [editor], finish would go on reading the words of
  // the first render. A layout effect runs before the browser paints, so the panel is current by
  // the time the new words can be seen.
  useLayoutEffect(() => editor.setPanel(panel, typed))
}

const PanelFrame = ({ editor, children }: { editor: BlockEditor; children: ReactNode }) => (
  <div className="kivo-block-panel">
    {children}
    <div>
      <Button type="primary" onClick={editor.done}>
        Done
      </Button>
    </div>
  </div>
)

const doneOnEscape = (editor: BlockEditor) => (event: KeyboardEvent) => {
  // While an input method is composing a character, Escape belongs to the composition, so it must
  // not close the panel.
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
  // Keeps key handlers on the elements around the panel from acting on the same Escape.
  event.stopPropagation()
  editor.done()
}

/** Text that is typed, with the error that it shows until it changes. */
function useTyped(first: string) {
  const [value, setValue] = useState(first)
  const [error, setError] = useState<string | null>(null)
  function onChange(next: string) {
    setValue(next)
    setError(null)
  }
  // This compares values and does not remember that typing took place: "Hi" made into "Hit" and
  // back into "Hi" counts as unchanged.
  return { value, error, setError, onChange, changed: value !== first }
}

const SIZES = [
  { value: '1', label: 'Large' },
  { value: '2', label: 'Small' },
] as const

/** The words of a heading or a text block. */
function useWords(block: BlockOf<'heading' | 'text'>) {
  // setError is taken out here so that the rest can be spread into MarksBox by the forms.
  const { setError, ...marks } = useTyped(runsToMarks(block.text))

  /** The block's own runs while nothing was typed; null after showing what is wrong. */
  function finish() {
    // Returning the same array, not an equal one, is what lets withWords recognise an untouched
    // block. Words that nobody changed are also not parsed again.
    if (!marks.changed) return block.text
    const read = parseMarks(marks.value, 'rich')
    const error = read.ok ? (read.runs.length > 0 ? null : 'Add some words.') : read.error
    setError(error)
    // Marks that parse to no runs at all are refused too: read.ok is true, but the error is "Add
    // some words.", so the result is null. On success the setError call above has cleared any
    // earlier message.
    return read.ok && !error ? read.runs : null
  }
  // Unlike finish, unfinished shows no error and has no null result, so words with broken marks
  // can still be read while the panel is open.
  return { ...marks, finish, unfinished: () => (marks.changed ? runsOrWords(marks.value, 'rich') : block.text) }
}

function HeadingEdit({ block, uid, editor }: PanelProps<BlockOf<'heading'>>) {
  const { changed, finish, unfinished, ...marks } = useWords(block)
  const [level, setLevel] = useState(block.level)
  // Gives back the same block if both the words and the level are as before, so finishing an
  // untouched panel yields no new object.
  const withWords = (text: typeof block.text): typeof block =>
    text === block.text && level === block.level ? block : { ...block, text, level }
  // The size counts as a change by itself. Going from Large to Small and back to Large leaves
  // nothing changed, provided the words are untouched.
  usePanel(editor, changed || level !== block.level, {
    finish: () => {
      const text = finish()
      // A null from finish passes straight through and means that the panel can't close yet.
      return text && withWords(text)
    },
    unfinished: () => withWords(unfinished()),
  })
  return (
    <PanelFrame editor={editor}>
      <SegmentedControl
        aria-label="Heading size"
        options={SIZES}
        value={level === 1 ? '1' : '2'}
        onChange={(size) => setLevel(size === '1' ? 1 : 2)}
      />
      <MarksBox id={`${uid}-text`} label="Heading" mode="rich" rows={2} {...marks} onLeave={editor.done} />
    </PanelFrame>
  )
}

function TextEdit({ block, uid, editor }: PanelProps<BlockOf<'text'>>) {
  const { changed, finish, unfinished, ...marks } = useWords(block)
  // Works as in HeadingEdit, with the words as the only thing that can differ.
  const withWords = (text: typeof block.text): typeof block => (text === block.text ? block : { ...block, text })
  usePanel(editor, changed, {
    finish: () => {
      const text = finish()
      return text && withWords(text)
    },
    unfinished: () => withWords(unfinished()),
  })
  return (
    <PanelFrame editor={editor}>
      <MarksBox id={`${uid}-text`} label="Text" mode="rich" rows={5} {...marks} onLeave={editor.done} />
    </PanelFrame>
  )
}

/** The same link object where the address is the same, so that nothing counts as changed. */
const webLink = (before: BlockLink | undefined, url: string): BlockLink =>
  before?.kind === 'url' && before.url === url ? before : { kind: 'url', url }

function ButtonEdit({ block, uid, editor }: PanelProps<BlockOf<'button'>>) {
  const { setError: setWordsError, changed, ...words } = useTyped(runsToMarks(block.label, 'label'))
  const own = block.href
  // Holds either 'url' or the name of a link field, so one control can choose among all the
  // targets.
  const [to, setTo] = useState<BlockLinkField | 'url'>(own.kind === 'url' ? 'url' : own.name)
  // This state lives here and not in the address box, which is removed while a field is chosen. An
  // address typed earlier is therefore still there after switching to a field and back.
  const address = useTyped(own.kind === 'url' ? own.url : 'https://')

  // Returns the block's own link object when the choice comes to the same target. The change check
  // below compares with !==, so a fresh but equal object would make the panel look changed as soon
  // as it opened.
  function target(): BlockLink {
    if (to === 'url') return webLink(own, address.value.trim())
    return own.kind === 'field' && own.name === to ? own : { kind: 'field', name: to }
  }
  const withParts = (label: typeof block.label, href: BlockLink): typeof block =>
    label === block.label && href === own ? block : { ...block, label, href }

  usePanel(editor, changed || target() !== own, {
    finish: () => {
      const href = target()
      // The address is checked before the words, and even if it wasn't touched. When both are
      // wrong, the address error shows first and the words are checked on the next try.
      if (href.kind === 'url' && !isSafeLinkUrl(href.url)) {
        address.setError(LINK_ERROR)
        return null
      }
      if (!changed) return withParts(block.label, href)
      const read = parseMarks(words.value, 'label')
      const error = read.ok ? (read.runs.length > 0 ? null : 'Add the button’s words.') : read.error
      setWordsError(error)
      return read.ok && !error ? withParts(read.runs, href) : null
    },
    // The address goes in unchecked here, so a half-typed one is kept as it stands; only finish
    // tests it.
    unfinished: () => withParts(changed ? runsOrWords(words.value, 'label') : block.label, target()),
  })

  return (
    <PanelFrame editor={editor}>
      <MarksBox id={`${uid}-label`} label="Button words" mode="label" rows={1} {...words} onLeave={editor.done} />
      <div className="kivo-block-panel__row">
        <span className="kivo-text-quiet">Goes to</span>
        <SegmentedControl aria-label="Button goes to" options={TARGET_CHOICES} value={to} onChange={setTo} />
      </div>
      {to === 'url' && (
        <Field label="Web address" error={address.error} announce>
          {(control) => (
            <Input
              {...control}
              value={address.value}
              onChange={({ target: input }) => address.onChange(input.value)}
              onKeyDown={doneOnEscape(editor)}
            />
          )}
        </Field>
      )}
    </PanelFrame>
  )
}

function ImageEdit({ block, editor, library }: PanelProps<BlockOf<'image'>> & { library: ImageLibrary }) {
  // Changes only when library.pick gives an id. A null answer leaves the current picture in place.
  const [imageId, setImageId] = useState(block.image_id)
  const [alt, setAlt] = useState(block.alt)
  const own = block.link
  const address = useTyped(own?.kind === 'url' ? own.url : '')
  const picture = library.images.get(imageId)
  // This only marks the description box and shows the hint; finish does not refuse a blank
  // description.
  const undescribed = alt.trim() === ''

  function target(): BlockLink | undefined {
    const url = address.value.trim()
    // A link to a field has no input in this form, so it is passed on untouched and the address is
    // ignored.
    if (own?.kind === 'field') return own
    // Emptying the box removes the link. For a block without one, undefined equals own, so nothing
    // counts as changed.
    return url ? webLink(own, url) : undefined
  }
  function next(): typeof block {
    const link = target()
    if (imageId === block.image_id && alt === block.alt && link === own) return block
    // The old link is dropped first, then added back only if there is one. Spreading the old block
    // whole would bring back a link that the person had just cleared.
    const { link: _before, ...rest } = block
    return { ...rest, image_id: imageId, alt, ...(link && { link }) }
  }
  usePanel(editor, next() !== block, {
    finish: () => {
      const link = target()
      // Having no link, or a link to a field, needs no check; an unsafe web address is all that
      // stops this panel from finishing.
      if (link?.kind !== 'url' || isSafeLinkUrl(link.url)) return next()
      address.setError(LINK_ERROR)
      return null
    },
    unfinished: next,
  })

  return (
    <PanelFrame editor={editor}>
      {picture ? (
        <img className="kivo-block-panel__picture" src={picture.url} alt="" draggable={false} />
      ) : (
        <p className="kivo-block-panel__none">
          <ImageIcon size={20} />
          No image yet
        </p>
      )}
      <div>
        <Button
          autoFocus
          icon={<ImagePlusIcon size={16} />}
          onClick={() => void library.pick(imageId).then((chosen) => chosen !== null && setImageId(chosen))}
        >
          {imageId ? 'Replace image' : 'Choose image'}
        </Button>
      </div>
      <Field
        label="Description for people who can’t see images (required)"
        hint={undescribed ? 'The email can’t be saved until the image has a description.' : ''}
      >
        {(control) => (
          <Input
            {...control}
            aria-required
            aria-invalid={undescribed}
            maxLength={BLOCK_SPEC_LIMITS.altMaxChars}
            placeholder="For example: The front door of our office"
            value={alt}
            onChange={({ target: input }) => setAlt(input.value)}
            onKeyDown={doneOnEscape(editor)}
          />
        )}
      </Field>
      {own?.kind !== 'field' && (
        <Field label="Link when someone clicks the image (optional)" error={address.error} announce>
          {(control) => (
            <Input
              {...control}
              placeholder="https://"
              value={address.value}
              onChange={({ target: input }) => address.onChange(input.value)}
              onKeyDown={doneOnEscape(editor)}
            />
          )}
        </Field>
      )}
    </PanelFrame>
  )
}
