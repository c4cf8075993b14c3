// A form follows the practice's look, or has one of its own.
import { formButtonColor } from '#renderer/formspec/edit/formSharing.ts'
import { hasCustomLook } from '#renderer/formspec/look/pageChrome.ts'
import { isOutlineButton } from '#renderer/formspec/look/themeVars.ts'
import { LEGACY_DEFAULT_ACCENT } from '#shared/formspec/formDefaults.ts'
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'
import { contrastOf, MIN_CONTRAST, normalizeBrandColor } from '#shared/practice/brand.ts'
import { recordOf } from '#shared/values/read.ts'

/** What the clients' page shows where the theme says nothing. */
export const CLIENT_LOOK = {
  background: '#F4F6F5',
  text: '#0A3330',
  muted: '#4A6260',
  border: '#DCE4E3',
  inputBg: '#EEF2F1',
  inputBorder: '#7C908E',
  inputBorderWidth: 0,
  inputRadius: 7,
  inputHeight: 47,
  inputFontSize: 17,
  inputPadX: 14,
  inputPadY: 13,
  buttonRadius: 7,
  buttonPadX: 16,
  buttonPadY: 16,
  gapY: 20,
  gapX: 12,
  maxWidth: 560,
  minWidth: 360,
}

/** "appearance.text_color" */
export const themeValue = (theme: ThemeSpec, path: string): unknown =>
  path.split('.').reduce<unknown>((value, key) => recordOf(value)[key], theme)

/**
 * Sets one value at the end of a path by copying each group on the way down, so the theme passed
 * in is never changed. Returns undefined when no member is left, which tells the caller to drop
 * the group too: clearing 'button.color' from { button: { color } } removes button itself.
 */
function withMember(record: unknown, [key = '', ...deeper]: string[], value: unknown): object | undefined {
  const members = { ...recordOf(record) }
  const next = deeper.length > 0 ? withMember(members[key], deeper, value) : value
  // Only undefined and '' count as empty. 0 and false are real choices and are stored.
  if (next === undefined || next === '') delete members[key]
  else members[key] = next
  return Object.keys(members).length > 0 ? members : undefined
}

/** An empty value is removed, and so is a group that this leaves empty. */
export const setThemeValue = (theme: ThemeSpec, path: string, value: unknown): ThemeSpec => ({
  ...withMember(theme, path.split('.'), value),
  schema_version: 1,
})

/**
 * Applies the entries in order, each on the result of the one before, so a later path wins over an
 * earlier one that it overlaps.
 */
export const setThemeValues = (theme: ThemeSpec, values: Record<string, unknown>): ThemeSpec =>
  Object.entries(values).reduce((next, [path, value]) => setThemeValue(next, path, value), theme)

/** What a form keeps when its look changes. */
const keptOf = ({ logo_url, show }: ThemeSpec) => ({
  ...(logo_url && { logo_url }),
  ...(show && { show: { ...show } }),
})

/**
 * Fonts, sizes and colours from before are left out, so the form starts from the client look. The
 * button keeps its label and its chosen colour; without one, '' makes setThemeValue leave the
 * colour out.
 */
export function startOwnLook(theme: ThemeSpec): ThemeSpec {
  const start: ThemeSpec = { schema_version: 1, custom_look: true, ...keptOf(theme) }
  return setThemeValues(start, { 'button.color': formButtonColor(theme) ?? '', 'button.label': theme.button?.label })
}

export function endOwnLook(theme: ThemeSpec): ThemeSpec {
  // Without an own look only the button colour goes, and the rest of the theme stays as stored.
  if (!hasCustomLook(theme)) return setThemeValue(theme, 'button.color', undefined)
  // Rebuilt from the kept parts instead of deleting the others, so a theme value added later is
  // dropped by default unless keptOf names it.
  return setThemeValue({ schema_version: 1, ...keptOf(theme) }, 'button.label', theme.button?.label)
}

/**
 * Removes the page colour in the same step, so a colour and transparency are not stored together.
 * Turning it off doesn't bring the old colour back.
 */
export const setTransparent = (theme: ThemeSpec, on: boolean): ThemeSpec =>
  on
    ? setThemeValues(theme, { 'appearance.background_color': undefined, 'appearance.background_transparent': true })
    : setThemeValue(theme, 'appearance.background_transparent', undefined)

/**
 * A theme stores the stack, not the key, and fontKeyOf compares the full text. Changing even a
 * space in a stack makes forms that already use it show as 'other'. Only 'kivo' may have no stack,
 * as that is what an unset font matches.
 */
export const FONT_OPTIONS = [
  { value: 'kivo', label: 'Kivo default', hint: 'Inter where installed, else the device’s own font', stack: undefined },
  {
    value: 'system',
    label: 'System',
    hint: 'The device’s own interface font',
    stack: 'system-ui, -apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif',
  },
  {
    value: 'neo-grotesque',
    label: 'Classic sans',
    hint: 'Helvetica, Arial',
    stack: '"Helvetica Neue", Helvetica, Arial, "Nimbus Sans", sans-serif',
  },
  {
    value: 'humanist',
    label: 'Friendly sans',
    hint: 'Seravek, Gill Sans, Segoe UI',
    stack: 'Seravek, "Gill Sans Nova", Ubuntu, Calibri, "DejaVu Sans", source-sans-pro, sans-serif',
  },
  {
    value: 'rounded',
    label: 'Rounded',
    hint: 'SF Pro Rounded, Arial Rounded',
    stack:
      'ui-rounded, "Hiragino Maru Gothic ProN", Quicksand, Comfortaa, Manjari, "Arial Rounded MT", "Arial Rounded MT Bold", Calibri, source-sans-pro, sans-serif',
  },
  {
    value: 'transitional',
    label: 'Serif',
    hint: 'Charter, Cambria, Georgia',
    stack: 'Charter, "Bitstream Charter", "Sitka Text", Cambria, Georgia, serif',
  },
  {
    value: 'old-style',
    label: 'Book serif',
    hint: 'Iowan, Palatino',
    stack: '"Iowan Old Style", "Palatino Linotype", "URW Palladio L", P052, Palatino, serif',
  },
]

/** "other" is a font that an older version stored. */
export const fontKeyOf = (stack: string | undefined): string =>
  FONT_OPTIONS.find((font) => font.stack === (stack || undefined))?.value ?? 'other'

/**
 * Names the areas that differ, in a fixed order. A theme with a serif stack and a text colour
 * gives "Own look: Serif, colours"; a font outside the list is called "own font".
 */
export function ownLookSummary({ typography, appearance, inputs, shape, button, layout }: ThemeSpec): string {
  const font = FONT_OPTIONS.find(({ value }) => value === fontKeyOf(typography?.font_family))
  // The label and colour of the button can be there without any further styling, so they don't
  // count as a changed button.
  const { label: _label, color: _color, ...buttonLook } = button ?? {}
  const parts = [
    font?.value !== 'kivo' && (font?.label ?? 'own font'),
    Object.keys(appearance ?? {}).length > 0 && 'colours',
    (inputs ?? shape?.input_radius) !== undefined && 'fields',
    Object.keys(buttonLook).length > 0 && 'button',
    layout && 'layout',
  ].filter(Boolean)
  return parts.length > 0 ? `Own look: ${parts.join(', ')}` : 'Own look'
}

export interface ContrastWarning {
  group: 'colours' | 'fields' | 'button'
  text: string
  ratio: number
}

/**
 * The old default accent counts as not chosen, so such forms follow the practice colour. The
 * stored value is put in capitals first, which makes the case it was saved in irrelevant.
 */
const accentOf = ({ accent_color }: ThemeSpec) =>
  accent_color?.toUpperCase() === LEGACY_DEFAULT_ACCENT ? undefined : normalizeBrandColor(accent_color)

export const buttonColorOf = (theme: ThemeSpec, practiceColor: string): string =>
  formButtonColor(theme) ?? accentOf(theme) ?? practiceColor

/** The words that some clients can't read. They never keep a form from being published. */
export function contrastWarnings(theme: ThemeSpec, practiceColor: string): ContrastWarning[] {
  // Colours may still be stored in a theme whose own look is off. They aren't used then, so they
  // bring no warning.
  if (!hasCustomLook(theme)) return []
  const { appearance, inputs, button } = theme
  // A transparent page has no stored colour once setTransparent has run, so its text is judged
  // against the standard background and not against the website behind it.
  const background = appearance?.background_color ?? CLIENT_LOOK.background
  const text = appearance?.text_color ?? CLIENT_LOOK.text
  const muted = appearance?.muted_text_color ?? CLIENT_LOOK.muted
  const buttonColor = buttonColorOf(theme, practiceColor)
  const isOutline = isOutlineButton(theme)
  // Text on an outline button takes the button's colour and stands on the page, so it is compared
  // with the background below. #AADDCC on the standard background gives 1.39 and a warning.
  const buttonText = button?.text_color ?? (isOutline ? buttonColor : '#FFFFFF')
  const pairs: [ContrastWarning['group'], string, string, string][] = [
    ['colours', text, background, 'Text is hard to read on the background'],
    ['colours', muted, background, 'Hint text is hard to read on the background'],
    ['fields', text, inputs?.input_background ?? CLIENT_LOOK.inputBg, 'Answers are hard to read in the fields'],
    isOutline
      ? ['button', buttonText, background, 'The button text is hard to read on the background']
      : ['button', buttonText, buttonColor, 'The button text is hard to read on the button colour'],
  ]
  return pairs.flatMap(([group, words, ground, message]) => {
    // A value that can't be read as a colour has no ratio, so the pair is skipped.
    if (!normalizeBrandColor(words) || !normalizeBrandColor(ground)) return []
    // Rounded before the comparison, so the number shown and the decision agree: with a minimum of
    // 4.5, a ratio of 4.496 becomes 4.5 and passes.
    const ratio = Math.round(contrastOf(words, ground) * 100) / 100
    return ratio < MIN_CONTRAST ? [{ group, text: message, ratio }] : []
  })
}
