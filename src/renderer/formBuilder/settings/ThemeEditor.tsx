/*
 * Draws the panel in which a form's own look is edited, as collapsible groups of colour, size and
 * choice rows. The theme is never held here: a row reads its value by a dotted path such as
 * "shape.input_radius", builds a whole new theme with the setters of formLook and hands it to
 * onTheme, and the parent's next render shows it. Contrast warnings are worked out again on every
 * render and shown in the group they belong to. The only state kept here is which groups are open.
 */
import { Select } from 'antd'
import { useState, type ReactNode } from 'react'

import { isTransparentBackground } from '#renderer/formspec/look/pageChrome.ts'
import { isOutlineButton, SIDES } from '#renderer/formspec/look/themeVars.ts'
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'
import { numberOrNull, textOr } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { AlertTriangleIcon } from '#ui/icons/icons.ts'
import { ColorField, ResetButton, SwitchField } from '#ui/panel/PanelFields.tsx'
import { PanelGroup } from '#ui/panel/PanelGroup.tsx'
import { SliderField } from '#ui/panel/SliderField.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import {
  buttonColorOf,
  CLIENT_LOOK as LOOK,
  contrastWarnings,
  FONT_OPTIONS,
  fontKeyOf,
  setThemeValue,
  setThemeValues,
  setTransparent,
  themeValue,
  type ContrastWarning,
} from './formLook.ts'

interface ThemeEditorProps {
  theme: ThemeSpec
  onTheme: (theme: ThemeSpec) => void
  practiceColor: string
}

/**
 * The ids 'colours', 'fields' and 'button' must stay equal to the group names in ContrastWarning,
 * because warnings are matched to their group by this string.
 */
type Group = 'colours' | 'font' | 'fields' | 'button' | 'layout' | 'notes'

/** What each group's summary counts. */
const PATHS = {
  colours: [
    'appearance.background_color',
    'appearance.background_transparent',
    'appearance.text_color',
    'appearance.muted_text_color',
    'appearance.border_color',
    'appearance.focus_color',
    'accent_color',
  ],
  fields: [
    'inputs.input_background',
    'inputs.input_border_color',
    'inputs.input_border_width',
    'shape.input_radius',
    'inputs.input_height',
    'inputs.input_font_size',
    'inputs.input_padding_x',
    'inputs.input_padding_y',
  ],
  layout: ['layout.desktop_max_width', 'layout.desktop_min_width', 'layout.gap_y', 'layout.gap_x'],
  notes: [
    'components.callout.background_color',
    'components.callout.border_color',
    'components.callout.border_sides',
    'components.callout.radius',
  ],
}

/**
 * Needs an entry for each width the theme can hold, since the Button summary looks the stored
 * width up here, with 'full' when there is none.
 */
const BUTTON_WIDTH = { full: 'full width', half: 'half width', auto: 'fits its text' }

/**
 * Counts the paths that hold a value, even one equal to the standard. A theme with only a text
 * colour and an accent colour gives "2 changed"; after both are reset the setters have removed
 * them and it reads "Practice look" again.
 */
function countText(theme: ThemeSpec, paths: readonly string[]): string {
  const count = paths.filter((path) => themeValue(theme, path) !== undefined).length
  return count > 0 ? `${count} changed` : 'Practice look'
}

/** The colours, font and sizes of a form with its own look. */
export function ThemeEditor(editor: ThemeEditorProps) {
  const { theme, practiceColor } = editor
  // Several groups can be open at once, so this is a list and not a single id.
  const [open, setOpen] = useState<readonly Group[]>(['colours'])
  const warnings = contrastWarnings(theme, practiceColor)
  const size = theme.typography?.font_scale ?? 1
  // Undefined when the stored font is none of the options (fontKeyOf then gives 'other'); the Font
  // summary falls back to "Your font".
  const font = FONT_OPTIONS.find(({ value }) => value === fontKeyOf(theme.typography?.font_family))

  // Called as a plain function, not used as a component. A component defined inside ThemeEditor
  // would be a new type on every render, and React would mount all its rows again with each change
  // of the theme, losing focus and any state in them.
  const group = (id: Group, title: string, summary: string, fields: ReactNode) => {
    // A group with a warning shows "Check readability" in place of its summary, so the problem is
    // noticed while the group is closed.
    const own = warnings.filter((warning) => warning.group === id)
    return (
      <PanelGroup
        title={title}
        summary={own.length > 0 ? 'Check readability' : summary}
        open={open.includes(id)}
        onToggle={() => setOpen(open.includes(id) ? open.filter((one) => one !== id) : [...open, id])}
      >
        {fields}
        <Warnings warnings={own} />
      </PanelGroup>
    )
  }

  return (
    <div>
      {group('colours', 'Colours', countText(theme, PATHS.colours), <ColourRows {...editor} />)}
      {group(
        'font',
        'Font',
        dots(font?.label ?? 'Your font', size !== 1 && `${Math.round(size * 100)}%`),
        <FontRows {...editor} />,
      )}
      {group('fields', 'Fields', countText(theme, PATHS.fields), <FieldRows {...editor} />)}
      {group(
        'button',
        'Button',
        dots(isOutlineButton(theme) ? 'Outline' : 'Filled', BUTTON_WIDTH[theme.button?.width ?? 'full']),
        <ButtonRows {...editor} />,
      )}
      {group('layout', 'Layout', countText(theme, PATHS.layout), <LayoutRows {...editor} />)}
      {group('notes', 'Notes', countText(theme, PATHS.notes), <NoteRows {...editor} />)}
    </div>
  )
}

/**
 * Sits below the rows of its group and only informs. The text serves as the key, which works
 * because contrastWarnings gives each message at most once.
 */
function Warnings({ warnings }: { warnings: ContrastWarning[] }) {
  if (warnings.length === 0) return null
  return (
    <ul className="kivo-form-settings__warnings" aria-live="polite">
      {warnings.map(({ text, ratio }) => (
        <li key={text}>
          <AlertTriangleIcon size={14} />
          <span>
            {text} ({ratio}:1; clients need at least 4.5:1). You can still publish.
          </span>
        </li>
      ))}
    </ul>
  )
}

/**
 * What the rows share: path says where in the theme the value lives, and onTheme must receive the
 * complete theme, not just the changed part.
 */
interface RowProps extends Pick<ThemeEditorProps, 'theme' | 'onTheme'> {
  label: string
  path: string
  hint?: string
}

/**
 * The standard colour travels to ColorField inside field, while theme, onTheme and path are taken
 * out. An unset colour is passed as undefined, which keeps "nothing chosen" apart from a chosen
 * colour that happens to equal the standard. A colour that comes back empty or undefined removes
 * the path from the theme.
 */
function ColourRow({ theme, onTheme, path, ...field }: RowProps & { standard: string }) {
  return (
    <ColorField
      {...field}
      value={textOr(themeValue(theme, path), undefined)}
      onChange={(color) => onTheme(setThemeValue(theme, path, color))}
    />
  )
}

/**
 * The range is the slider's lowest and highest value; standard is what it shows while the theme
 * holds no number, and is not written to the theme by being shown.
 */
interface SizeRowProps extends RowProps {
  range: readonly [number, number]
  standard: number
  step?: number
  /** Changed along with it. */
  also?: (size: number) => Record<string, unknown>
}

/**
 * One drag may change more than one path. Both go through a single setThemeValues call, because
 * two onTheme calls would each start from the same old theme and the second would undo the first.
 */
function SizeRow({ theme, onTheme, path, standard, also, ...field }: SizeRowProps) {
  // Null means unset, and 0 is a real size. That is why the code tests with ?? and !== null: a
  // border or gap stored as 0 stays 0 and can still be reset, where a truthiness test would show
  // the standard instead.
  const stored = numberOrNull(themeValue(theme, path))
  return (
    <SliderField
      {...field}
      value={stored ?? standard}
      onChange={(size) => onTheme(setThemeValues(theme, { [path]: size, ...also?.(size) }))}
      onReset={stored !== null && (() => onTheme(setThemeValue(theme, path, undefined)))}
    />
  )
}

/**
 * The order of the options matters, as the first one is shown as selected while the path is empty.
 * It has to match what the rest of the code assumes for a missing value, such as 'full' for
 * button.width.
 */
interface ChoiceRowProps extends RowProps {
  /** The first is the standard. */
  options: readonly { value: string; label: string }[]
}

function ChoiceRow({ theme, onTheme, path, options, ...field }: ChoiceRowProps) {
  const stored = themeValue(theme, path)
  const [standard] = options
  return (
    <Labelled {...field}>
      <SegmentedControl
        block
        aria-label={field.label}
        options={options}
        value={textOr(stored, standard?.value ?? '')}
        onChange={(next) => {
          // Picking the standard while nothing is stored leaves the theme untouched, so the form
          // isn't marked as changed for no reason. Once a value is stored, going back to the
          // standard writes it out: 'outline' then 'solid' ends with 'solid' stored, not with an
          // empty path.
          if (stored !== undefined || next !== standard?.value) onTheme(setThemeValue(theme, path, next))
        }}
      />
    </Labelled>
  )
}

/**
 * Two defaults here depend on other values. The accent falls back to the practice colour, and the
 * focus outline follows the form's accent before it follows the practice, so changing the accent
 * also moves an outline that was never chosen.
 */
function ColourRows({ theme, onTheme, practiceColor }: ThemeEditorProps) {
  const row = { theme, onTheme }
  // A transparent page has no colour to pick, so the background row is hidden. setTransparent also
  // removes the stored colour, and the row comes back with the standard one when the switch is
  // turned off.
  const isTransparent = isTransparentBackground(theme)
  return (
    <>
      {!isTransparent && (
        <ColourRow {...row} label="Page background" path="appearance.background_color" standard={LOOK.background} />
      )}
      <SwitchField
        label={isTransparent ? 'Page background: transparent' : 'Transparent background'}
        hint="Website forms show your site’s background through it. Your link keeps the normal background, as shown here."
        checked={isTransparent}
        onChange={(on) => onTheme(setTransparent(theme, on))}
      />
      <ColourRow {...row} label="Text" path="appearance.text_color" standard={LOOK.text} />
      <ColourRow
        {...row}
        label="Hint text"
        hint="Descriptions and help under questions."
        path="appearance.muted_text_color"
        standard={LOOK.muted}
      />
      <ColourRow {...row} label="Lines" path="appearance.border_color" standard={LOOK.border} />
      <ColourRow
        {...row}
        label="Choices and highlights"
        hint="Ticked boxes, chosen options and links. Default: your practice colour."
        path="accent_color"
        standard={practiceColor}
      />
      <ColourRow
        {...row}
        label="Field outline when typing"
        path="appearance.focus_color"
        standard={theme.accent_color ?? practiceColor}
      />
    </>
  )
}

/**
 * The values are strings because the control compares them with String(font_scale). They must be
 * written as JavaScript prints the number: '1.0' would never match a scale of 1.
 */
const TEXT_SIZES = [
  { value: '0.9', label: 'Smaller' },
  { value: '1', label: 'Default' },
  { value: '1.1', label: 'Larger' },
  { value: '1.2', label: 'Largest' },
]

/**
 * The stored value is a whole CSS font stack, while the select works with short keys; fontKeyOf
 * turns the stack into a key, and setFont stores the stack of the key that was picked. Picking a
 * text size also clears 'typography.scale' in the same update, and the size '1' is stored as no
 * value at all.
 */
function FontRows({ theme, onTheme }: ThemeEditorProps) {
  const key = fontKeyOf(theme.typography?.font_family)
  // Undefined removes the font from the theme. Both the reset button and the 'kivo' option, which
  // has no stack, end up here.
  const setFont = (stack: string | undefined) => onTheme(setThemeValue(theme, 'typography.font_family', stack))
  const options = FONT_OPTIONS.map(({ value, label, hint, stack }) => ({
    value,
    label: (
      <span title={hint} style={{ fontFamily: stack ?? 'Inter, system-ui, sans-serif' }}>
        {label}
      </span>
    ),
  }))
  // Without this entry a stored font outside the list would have no label in the select. It is
  // offered only while such a font is in use and is gone after another one is picked.
  if (key === 'other') options.push({ value: key, label: <span>Your font (from an older version)</span> })
  return (
    <>
      <Labelled
        label="Font"
        hint="Uses fonts already on your clients’ devices, so nothing is downloaded from another company."
        action={key !== 'kivo' && <ResetButton label="Font" onClick={() => setFont(undefined)} />}
      >
        <Select
          aria-label="Font"
          options={options}
          value={key}
          onChange={(next) => {
            // 'other' has no stack in FONT_OPTIONS, so setting it would find undefined and wipe
            // the very font it stands for.
            if (next !== 'other') setFont(FONT_OPTIONS.find(({ value }) => value === next)?.stack)
          }}
        />
      </Labelled>
      <Labelled label="Text size">
        <div className="kivo-form-settings__sizes">
          <SegmentedControl
            block
            aria-label="Text size"
            options={TEXT_SIZES}
            value={String(theme.typography?.font_scale ?? 1)}
            onChange={(size) =>
              onTheme(
                setThemeValues(theme, {
                  'typography.font_scale': size === '1' ? undefined : Number(size),
                  'typography.scale': undefined,
                }),
              )
            }
          />
        </div>
      </Labelled>
    </>
  )
}

/**
 * Border width and border colour work together. Raising the width above 0 while no colour is
 * stored also stores the standard border colour: a slide from 0 to 2 writes both the width 2 and
 * LOOK.inputBorder. A colour that was already chosen is left alone.
 */
function FieldRows({ theme, onTheme }: ThemeEditorProps) {
  const row = { theme, onTheme }
  // The standard width is 0, so the colour row stays hidden until a border has been given a width.
  const { input_border_width: width = LOOK.inputBorderWidth, input_border_color: color } = theme.inputs ?? {}
  return (
    <>
      <ColourRow {...row} label="Background" path="inputs.input_background" standard={LOOK.inputBg} />
      <SizeRow
        {...row}
        label="Border"
        hint="The client look has no border until a field is in use."
        path="inputs.input_border_width"
        range={[0, 4]}
        standard={LOOK.inputBorderWidth}
        also={(size) => (size > 0 && !color ? { 'inputs.input_border_color': LOOK.inputBorder } : {})}
      />
      {width > 0 && (
        <ColourRow {...row} label="Border colour" path="inputs.input_border_color" standard={LOOK.inputBorder} />
      )}
      <SizeRow {...row} label="Corners" path="shape.input_radius" range={[0, 24]} standard={LOOK.inputRadius} />
      <SizeRow {...row} label="Height" path="inputs.input_height" range={[28, 64]} standard={LOOK.inputHeight} />
      <SizeRow
        {...row}
        label="Text size"
        hint="16 px or more stops phones zooming in when clients type."
        path="inputs.input_font_size"
        range={[12, 24]}
        standard={LOOK.inputFontSize}
      />
      <SizeRow
        {...row}
        label="Space at the sides"
        path="inputs.input_padding_x"
        range={[0, 32]}
        standard={LOOK.inputPadX}
      />
      <SizeRow
        {...row}
        label="Space above and below"
        path="inputs.input_padding_y"
        range={[0, 24]}
        standard={LOOK.inputPadY}
      />
    </>
  )
}

/**
 * The rows react to each other: the text colour's default depends on the style, and the position
 * is only offered when the button is narrower than the form. A position stored earlier stays in
 * the theme while its row is hidden.
 */
function ButtonRows({ theme, onTheme, practiceColor }: ThemeEditorProps) {
  const row = { theme, onTheme }
  // The colour the button really gets: its own, else the form's accent, else the practice colour.
  // An outline button uses it for its text as well, where a filled one defaults to white.
  const color = buttonColorOf(theme, practiceColor)
  return (
    <>
      <ChoiceRow
        {...row}
        label="Style"
        path="button.style"
        options={[
          { value: 'solid', label: 'Filled' },
          { value: 'outline', label: 'Outline' },
        ]}
      />
      <ColourRow {...row} label="Colour" hint="Default: your practice colour." path="button.color" standard={color} />
      <ColourRow
        {...row}
        label="Text colour"
        path="button.text_color"
        standard={isOutlineButton(theme) ? color : '#FFFFFF'}
      />
      <SizeRow
        {...row}
        label="Corners"
        hint="24 px makes a pill-shaped button."
        path="shape.button_radius"
        range={[0, 24]}
        standard={LOOK.buttonRadius}
      />
      <ChoiceRow
        {...row}
        label="Width"
        path="button.width"
        options={[
          { value: 'full', label: 'Full' },
          { value: 'half', label: 'Half' },
          { value: 'auto', label: 'Fits text' },
        ]}
      />
      {(theme.button?.width ?? 'full') !== 'full' && (
        <ChoiceRow
          {...row}
          label="Position"
          path="button.alignment"
          options={[
            { value: 'left', label: 'Left' },
            { value: 'center', label: 'Centre' },
            { value: 'right', label: 'Right' },
          ]}
        />
      )}
      <SizeRow {...row} label="Space at the sides" path="button.padding_x" range={[0, 48]} standard={LOOK.buttonPadX} />
      <SizeRow
        {...row}
        label="Space above and below"
        path="button.padding_y"
        range={[0, 32]}
        standard={LOOK.buttonPadY}
      />
    </>
  )
}

/**
 * The two width sliders move in steps of 10; the gaps leave the step to SliderField. The ranges of
 * the widths overlap from 360 to 720 and neither slider limits the other.
 */
function LayoutRows({ theme, onTheme }: ThemeEditorProps) {
  const row = { theme, onTheme }
  return (
    <>
      <SizeRow
        {...row}
        label="Widest on a computer"
        path="layout.desktop_max_width"
        range={[360, 1200]}
        step={10}
        standard={LOOK.maxWidth}
      />
      <SizeRow
        {...row}
        label="Narrowest on a website"
        hint="Website forms only; your link always fits the screen."
        path="layout.desktop_min_width"
        range={[240, 720]}
        step={10}
        standard={LOOK.minWidth}
      />
      <SizeRow {...row} label="Space between questions" path="layout.gap_y" range={[0, 48]} standard={LOOK.gapY} />
      <SizeRow
        {...row}
        label="Space between side-by-side questions"
        path="layout.gap_x"
        range={[0, 48]}
        standard={LOOK.gapX}
      />
    </>
  )
}

/**
 * Must match the prefix of the notes paths in PATHS, or the group's summary would count other
 * values than these rows write.
 */
const NOTE = 'components.callout'
const NOTE_BORDERS = [
  { value: 'none', label: 'None' },
  { value: 'left', label: 'Left bar' },
  { value: 'all', label: 'All round' },
] as const

/**
 * The three border values are changed as one choice, and the colour and width rows appear only
 * while there is a border.
 */
function NoteRows({ theme, onTheme, practiceColor }: ThemeEditorProps) {
  const row = { theme, onTheme }
  const { border_sides: sides = [], border_width, border_color } = theme.components?.callout ?? {}
  // Turns the list of sides into one of the three choices. A list as long as SIDES is 'all',
  // ['left', 'top'] counts as 'left', and ['top'] alone or no list reads as 'none'.
  const border = sides.length === SIDES.length ? 'all' : sides.includes('left') ? 'left' : 'none'

  // Writes sides, width and colour in one update. From 'none', a left bar starts at width 3 and a
  // full border at 1, in the practice colour. Later switches keep what is stored, so left to all
  // stays at 3. 'none' clears all three, and the next border starts from these defaults again.
  function setBorder(next: typeof border) {
    const isNone = next === 'none'
    onTheme(
      setThemeValues(theme, {
        [`${NOTE}.border_sides`]: isNone ? undefined : next === 'all' ? SIDES : ['left'],
        [`${NOTE}.border_width`]: isNone ? undefined : (border_width ?? (next === 'left' ? 3 : 1)),
        [`${NOTE}.border_color`]: isNone ? undefined : (border_color ?? practiceColor),
      }),
    )
  }

  return (
    <>
      <Hint>The default look of every Note on this form. A Note’s own colours still win.</Hint>
      <ColourRow {...row} label="Background" path={`${NOTE}.background_color`} standard="#FFFFFF" />
      <Labelled label="Border">
        <SegmentedControl block aria-label="Border" options={NOTE_BORDERS} value={border} onChange={setBorder} />
      </Labelled>
      {border !== 'none' && (
        <>
          <ColourRow {...row} label="Border colour" path={`${NOTE}.border_color`} standard={practiceColor} />
          <SizeRow {...row} label="Border width" path={`${NOTE}.border_width`} range={[1, 6]} standard={2} />
        </>
      )}
      <SizeRow {...row} label="Corners" path={`${NOTE}.radius`} range={[0, 24]} standard={LOOK.inputRadius} />
    </>
  )
}
