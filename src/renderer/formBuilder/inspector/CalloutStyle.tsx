/*
 * Edits how a note looks: colours, border, corners and text. Each control patches one property of
 * the element, and most leave the property undefined to mean the standard look, so that an
 * untouched note stores nothing extra. The buttons for sides and text marks work out their next
 * value from the current element on each render. The link at the end clears the whole style at
 * once and appears only while there is some.
 */
import { SIDES } from '#renderer/formspec/look/themeVars.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { capitalize } from '#shared/values/words.ts'
import { FieldPair, Labelled } from '#ui/Field.tsx'
import { BoldIcon, ItalicIcon, UnderlineIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ColorField, NumberField } from '#ui/panel/PanelFields.tsx'

import { patcherOf, type ElementEditorProps } from './editorProps.ts'
import { clearCalloutStyle, hasCustomCalloutStyle } from './questionLook.ts'

/** What a note looks like on paper while it has no colours of its own. */
const STANDARD = { fill: '#F2F7F7', border: '#C9D6D5' }
const BOLD = 700

export function CalloutStyle(props: ElementEditorProps<ElementOf<'callout'>>) {
  const { spec, el, onSpec } = props
  const patch = patcherOf(props)
  // A missing list means a border on all sides.
  const sides = el.border_sides ?? SIDES
  // Any weight from 600 up shows as bold, though switching it on stores 700. A stored 600 thus
  // appears pressed, and a click clears it.
  const isBold = (el.font_weight ?? 0) >= 600
  // Each mark holds the change that its next click makes. Switching off sets undefined and not
  // false or a normal weight, so the property goes back to its standard.
  const marks = [
    { label: 'Bold', Icon: BoldIcon, on: isBold, change: { font_weight: isBold ? undefined : BOLD } },
    { label: 'Italic', Icon: ItalicIcon, on: el.italic === true, change: { italic: el.italic ? undefined : true } },
    {
      label: 'Underline',
      Icon: UnderlineIcon,
      on: el.underline === true,
      change: { underline: el.underline ? undefined : true },
    },
  ]

  // Turns one side on or off and leaves the rest. For the clicked side the comparison flips what
  // includes says; for the others it keeps it. Filtering SIDES also keeps the order fixed,
  // whatever the order of clicks.
  function flip(side: (typeof SIDES)[number]) {
    const border_sides = SIDES.filter((one) => sides.includes(one) !== (one === side))
    // A full list is stored as undefined, the same as a note that never had sides chosen. The list
    // can't become empty here, since the button of the last remaining side is disabled.
    patch({ border_sides: border_sides.length === SIDES.length ? undefined : border_sides })
  }

  return (
    <>
      <ColorField
        label="Fill"
        resetWords="Standard"
        standard={STANDARD.fill}
        value={el.background_color}
        onChange={(background_color) => patch({ background_color })}
      />
      <ColorField
        label="Border"
        resetWords="Standard"
        standard={STANDARD.border}
        value={el.border_color}
        onChange={(border_color) => patch({ border_color })}
      />
      <FieldPair>
        <NumberField
          label="Border width (px)"
          placeholder="Standard"
          range={[0, 8]}
          value={el.border_width}
          onChange={(border_width) => patch({ border_width })}
        />
        <NumberField
          label="Corner radius (px)"
          placeholder="Standard"
          range={[0, 64]}
          value={el.radius}
          onChange={(radius) => patch({ radius })}
        />
      </FieldPair>
      <Labelled label="Border on">
        <div className="kivo-inspector__toggles" role="group" aria-label="Border on">
          {SIDES.map((side) => (
            <button
              key={side}
              type="button"
              className="kivo-text-quiet kivo-inspector__toggle"
              aria-pressed={sides.includes(side)}
              disabled={sides.length === 1 && sides[0] === side}
              onClick={() => flip(side)}
            >
              {capitalize(side)}
            </button>
          ))}
        </div>
      </Labelled>
      <FieldPair>
        <NumberField
          label="Text size (px)"
          placeholder="Standard"
          range={[8, 64]}
          value={el.font_size}
          onChange={(font_size) => patch({ font_size })}
        />
        <Labelled label="Text">
          <div className="kivo-inspector__toggles" role="group" aria-label="Text">
            {marks.map(({ label, Icon, on, change }) => (
              <button
                key={label}
                type="button"
                className="kivo-text-quiet kivo-inspector__toggle"
                aria-label={label}
                aria-pressed={on}
                onClick={() => patch(change)}
              >
                <Icon size={14} />
              </button>
            ))}
          </div>
        </Labelled>
      </FieldPair>
      {hasCustomCalloutStyle(el) && (
        <LinkButton onClick={() => onSpec(clearCalloutStyle(spec, el.id))}>Back to the standard look</LinkButton>
      )}
    </>
  )
}
