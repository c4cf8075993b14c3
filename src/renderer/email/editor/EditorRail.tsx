/*
 * Draws the tools beside the e-mail: adding blocks, inserting fields, and setting the style,
 * followed by whatever the page adds. The current style comes in as props and every change goes
 * out through the controller, so no copy of the e-mail is held here. What is kept locally is only
 * what hasn't been applied yet, such as fallbacks and a typed colour, and the messages about it.
 */
import { Button, Checkbox, Input, Select } from 'antd'

import './editorRail.css'
import { useId, useState, type ReactNode } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import {
  BLOCK_FIELD_LABELS,
  BLOCK_FONTS,
  BLOCK_SPEC_LIMITS,
  DEFAULT_FALLBACK,
  type BlockContext,
  type BlockField,
  type BlockFont,
  type BlockStyle,
} from '#shared/email/email.ts'
import { PRIVACY_NOTE } from '#shared/email/emailTemplates.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'

import { BLOCK_NAMES, blockTypesFor } from './blockDocument.ts'
import { railFields } from './blockWords.ts'
import { buttonColourChoices, checkButtonColour } from './buttonColours.ts'
import { ADD_ICONS } from './EditorCanvas.tsx'
import type { EditorController } from './editorController.ts'

const FONT_NAMES: Record<BlockFont, string> = { sans: 'Sans', serif: 'Serif', verdana: 'Verdana' }
/**
 * The order follows BLOCK_FONTS, and the Record type above demands a name for each font.
 */
const FONTS = BLOCK_FONTS.map((value) => ({ value, label: FONT_NAMES[value] }))

/**
 * Keyed by what insertField returns. The null for ok also clears a note left by an earlier
 * attempt.
 */
const FIELD_NOTES = {
  ok: null,
  editing: 'Press Done on the block you’re editing first, or use Insert a field in its box.',
  full: 'That block can’t hold more.',
}

interface EditorRailProps {
  style: BlockStyle
  context: BlockContext
  controller: Pick<EditorController, 'addBlock' | 'insertField' | 'setStyle'>
  /**
   * Used to work out which swatches to offer; it isn't written into the style.
   */
  practiceColor: string
  /** The names of the fields that this e-mail may hold; without them the service is asked. */
  fields?: readonly string[] | undefined
  /**
   * Takes the place of the standard privacy note, whereas extra is added above it.
   */
  note?: ReactNode
  extra?: ReactNode
}

/** The tools that don't belong to one block. */
export function EditorRail({ style, context, controller, practiceColor, fields, note, extra }: EditorRailProps) {
  return (
    <aside className="kivo-editor-rail" aria-label="Email editor tools">
      <section>
        <h3>Add a block</h3>
        <div className="kivo-editor-rail__blocks">
          {blockTypesFor(context).map((type) => {
            const Icon = ADD_ICONS[type]
            return (
              <ActionButton key={type} onClick={() => controller.addBlock(type)}>
                <Icon size={16} />
                {BLOCK_NAMES[type]}
              </ActionButton>
            )
          })}
        </div>
      </section>
      <FieldTools given={fields} controller={controller} />
      <section>
        <h3>Style</h3>
        <ButtonColour color={style.button_color} practiceColor={practiceColor} controller={controller} />
        <label className="kivo-text-quiet kivo-editor-rail__font">
          Font
          <Select
            aria-label="Font"
            options={FONTS}
            value={style.font}
            onChange={(font) => controller.setStyle({ font })}
          />
        </label>
        <Checkbox checked={style.logo} onChange={({ target }) => controller.setStyle({ logo: target.checked })}>
          Show the logo
        </Checkbox>
      </section>
      {extra}
      <p className="kivo-text-quiet">{note ?? PRIVACY_NOTE}</p>
    </aside>
  )
}

type Tools = Pick<EditorRailProps, 'controller'>

function FieldTools({ given, controller }: Tools & { given: readonly string[] | undefined }) {
  // Starts from the shared defaults, and each edit makes a new object, so the defaults themselves
  // stay as they are. A fallback is handed over at the moment of inserting, so changing it here
  // later affects only the next insertion.
  const [fallbacks, setFallbacks] = useState<Partial<Record<BlockField, string>>>(DEFAULT_FALLBACK)
  const [note, setNote] = useState<string | null>(null)
  // Asks only when no list was given. An empty list counts as given: nothing is loaded, and
  // neither the loading line nor any field shows.
  const load = useLoad({
    key: ['email', 'fields'],
    load: () => window.kivo.emailTemplates.fields(),
    enabled: !given,
  })
  const fields = given ?? load.data
  return (
    <section>
      <h3>Fields</h3>
      <p className="kivo-text-quiet">
        Goes into the selected block. The fallback shows when a client has no value on file.
      </p>
      {!fields && <p role="status">{load.failed ? 'Fields aren’t available right now.' : 'Loading fields…'}</p>}
      {railFields(fields ?? []).map((name) => (
        <div key={name} className="kivo-editor-rail__field">
          <ActionButton
            aria-label={`Insert ${BLOCK_FIELD_LABELS[name]}`}
            onClick={() => setNote(FIELD_NOTES[controller.insertField(name, fallbacks[name] ?? '')])}
          >
            <PlusIcon size={14} />
            {BLOCK_FIELD_LABELS[name]}
          </ActionButton>
          <Input
            aria-label={`Fallback for ${BLOCK_FIELD_LABELS[name]}`}
            placeholder="Fallback"
            maxLength={BLOCK_SPEC_LIMITS.fallbackChars}
            value={fallbacks[name] ?? ''}
            onChange={({ target }) => setFallbacks({ ...fallbacks, [name]: target.value })}
          />
        </div>
      ))}
      {note && <p role="status">{note}</p>}
    </section>
  )
}

interface ButtonColourProps extends Tools {
  /**
   * Missing or empty means the practice's colour. It is put in upper case before it is compared
   * with the swatches, so "#2f6db5" ticks "#2F6DB5", but only as long as the choices themselves
   * are in upper case. A colour that is not among them leaves every radio unticked.
   */
  color: string | undefined
  practiceColor: string
}

function ButtonColour({ color, practiceColor, controller }: ButtonColourProps) {
  // Radios that share a name form one group in the browser. An id made for this instance ties
  // "Practice" to the swatches without joining them to another group on the page.
  const group = useId()
  const [typed, setTyped] = useState('')
  const [problem, setProblem] = useState<string | null>(null)

  // null stands for the practice's colour, which the canvas then fills in. Any choice also clears
  // the message about a typed colour.
  function choose(next: string | null) {
    setProblem(null)
    controller.setStyle({ button_color: next })
  }
  function applyTyped() {
    // The value that the check returns is stored, not the text as typed. A refused colour only
    // shows its message, and the style stays as it was.
    const checked = checkButtonColour(typed)
    if (checked.ok) choose(checked.value)
    else setProblem(checked.message)
  }

  return (
    <fieldset className="kivo-editor-rail__colours">
      <legend>Button colour</legend>
      <label>
        <input type="radio" name={group} checked={!color} onChange={() => choose(null)} />
        Practice
      </label>
      <div className="kivo-editor-rail__swatches">
        {buttonColourChoices(practiceColor).map((choice) => (
          <input
            key={choice}
            type="radio"
            name={group}
            className="kivo-editor-rail__swatch"
            aria-label={choice}
            title={choice}
            data-colour={choice}
            style={{ background: choice }}
            checked={color?.toUpperCase() === choice}
            onChange={() => choose(choice)}
          />
        ))}
      </div>
      <div className="kivo-editor-rail__hex">
        <Input
          aria-label="Button colour hex"
          placeholder="2F6DB5"
          maxLength={7}
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value)
            // The message was about the earlier text, so it goes at the first keystroke; the new
            // text isn't checked until Enter or Use.
            setProblem(null)
          }}
          onPressEnter={applyTyped}
        />
        <Button onClick={applyTyped}>Use</Button>
      </div>
      <ErrorLine>{problem}</ErrorLine>
    </fieldset>
  )
}
