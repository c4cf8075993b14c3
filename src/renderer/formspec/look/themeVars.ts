/*
 * Translates a theme into the custom properties that the form's style sheets read, and sets them
 * on a root element. The accent, focus and button colours are written for every form. After them
 * comes either the classic set, which fills most gaps with defaults of its own, or, for a client
 * look with a custom theme, the set of checked choices. Both sets share the lookup of older
 * setting names and the callout properties. A setting that comes out undefined is not written,
 * which leaves that property to whatever applies already.
 */
import { LEGACY_DEFAULT_ACCENT } from '#shared/formspec/formDefaults.ts'
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'
// A form's look reaches the page only as custom properties, each set on its own: a value can never add a declaration.
import { DEFAULT_BRAND_COLOR, normalizeBrandColor } from '#shared/practice/brand.ts'

import { checkedColor, checkedFont, clamped, px, setProperties, type CssProperties } from './cssValues.ts'
import { hasCustomLook, isTransparentBackground } from './pageChrome.ts'

export type Theme = Partial<ThemeSpec>

const TEMPLATE_DEFAULT_BLUE = '#0B4AA2'
const WHITE = '#ffffff'
const BUTTON_WIDTHS = { full: '100%', half: '50%', auto: 'auto' }
/**
 * The names serve twice: they are matched against a callout's `border_sides`, and they end the
 * names of its border properties.
 */
export const SIDES = ['top', 'right', 'bottom', 'left'] as const

/** New forms and templates carry a colour that nobody chose. It gives way to the practice's brand colour. */
export function chosenColor(value: unknown): string | undefined {
  // Undefined means that nobody chose, which lets the `??` chains of the callers move on. The
  // comparison ignores outer spaces and case, so ' #0b4aa2 ' counts as the template's blue. Any
  // other string comes back just as it was given.
  if (typeof value !== 'string') return undefined
  return ['', LEGACY_DEFAULT_ACCENT, TEMPLATE_DEFAULT_BLUE].includes(value.trim().toUpperCase()) ? undefined : value
}

export const isOutlineButton = ({ button, components }: Theme): boolean =>
  (button?.style ?? components?.button?.style) === 'outline'

/**
 * The opacity scales the alpha that the colour has already. '#11223380' at 0.5 gives 0.5 * 128 /
 * 255, so about 0.25 behind 17, 34, 51. Six digits have no fourth pair, so alpha counts as 255 and
 * the opacity stands alone.
 */
function hexToRgba(hex: string, opacity: number): string {
  const [red, green, blue, alpha = 255] = (hex.match(/[\da-f]{2}/gi) ?? []).map((pair) => Number.parseInt(pair, 16))
  return `rgba(${red}, ${green}, ${blue}, ${clamped((opacity * alpha) / 255, 0, 1)})`
}

function formBackground(theme: Theme): string {
  if (isTransparentBackground(theme)) return 'transparent'
  // `||` after the trim makes a blank colour white, which `??` alone would let through as an empty
  // string.
  const color = (theme.appearance?.background_color ?? theme.form?.background_color)?.trim() || WHITE
  const opacity = theme.appearance?.background_opacity
  // The type test keeps an opacity of 0, which a truthiness test would lose.
  if (typeof opacity === 'number') return hexToRgba(color, opacity)
  // Nine characters are the hash and eight digits. Such a colour is rewritten as rgba with its own
  // alpha, since an opacity of 1 changes nothing.
  return color.length === 9 ? hexToRgba(color, 1) : color
}

/** The settings that have an older name too. */
function settingsOf({ shape, inputs, typography, components }: Theme) {
  // The newer name wins, then the component's, and both radii end at the shape's general one. `??`
  // lets a zero stand: an `input_radius` of 0 beside a shape radius of 12 stays 0.
  return {
    fontScale: typography?.font_scale ?? typography?.scale,
    inputRadius: shape?.input_radius ?? components?.input?.radius ?? shape?.radius,
    buttonRadius: shape?.button_radius ?? components?.button?.radius ?? shape?.radius,
    inputBg: inputs?.input_background ?? components?.input?.background,
    inputBorder: inputs?.input_border_color ?? components?.input?.border_color,
    inputBorderWidth: inputs?.input_border_width ?? components?.input?.border_width,
  }
}

function colorVars(theme: Theme, brandColor: unknown) {
  // The form's own accent goes first, then the practice's brand colour, then the default.
  // `chosenColor` keeps a preset colour from hiding the brand.
  const accent = chosenColor(theme.accent_color) ?? normalizeBrandColor(brandColor) ?? DEFAULT_BRAND_COLOR
  // Focus and button colours fall back to the accent, so one chosen accent recolours all three.
  // The button text set here is the base value that `classicVars` may write over.
  return {
    '--kivo-accent': accent,
    '--kivo-focus-color': chosenColor(theme.appearance?.focus_color) ?? accent,
    '--kivo-button-bg': chosenColor(theme.button?.color) ?? chosenColor(theme.components?.button?.color) ?? accent,
    '--kivo-button-text': theme.button?.text_color || WHITE,
  }
}

function calloutVars({ components }: Theme): CssProperties {
  const { radius, border_width, font_size, border_color, background_color, border_sides } = components?.callout ?? {}
  // A listed side gets the border width, or 2px without one, and the others get '0'. With only
  // 'left' listed and no width, left is 2px and the other three are '0'. That zero is a non-empty
  // string, so it is written too.
  const sides = SIDES.map(
    (side) => [`--kivo-callout-border-${side}`, border_sides?.includes(side) ? px(border_width ?? 2) : '0'] as const,
  )
  // Without a list of sides, or with an empty one, none of the four side properties is set.
  return {
    '--kivo-callout-radius': px(radius),
    '--kivo-callout-border-width': px(border_width),
    '--kivo-callout-font-size': px(font_size),
    '--kivo-callout-border-color': border_color,
    '--kivo-callout-bg': background_color,
    ...Object.fromEntries(border_sides?.length ? sides : []),
  }
}

/**
 * `buttonColor` is the colour that `colorVars` settled on. An outline button without a text colour
 * of its own uses it for its words, where a filled one uses white.
 */
function classicVars(theme: Theme, buttonColor: string): CssProperties {
  const { appearance, shape, inputs, button, layout, spacing } = theme
  const settings = settingsOf(theme)
  // Entries without a fallback, such as the input height, stay undefined and are skipped. The two
  // gaps share `spacing.gap`: with 20 there and a `gap_x` of 8, the rows are 20px apart and the
  // columns 8px. A button width that the table doesn't know becomes full.
  return {
    '--kivo-radius': px(shape?.radius ?? 12),
    '--kivo-input-radius': px(settings.inputRadius ?? 12),
    '--kivo-button-radius': px(settings.buttonRadius ?? 12),
    '--kivo-font-scale': settings.fontScale ?? 1,
    '--kivo-font-family': theme.typography?.font_family,
    '--kivo-input-border': settings.inputBorder ?? 'rgba(0,0,0,0.12)',
    '--kivo-input-border-width': px(settings.inputBorderWidth ?? 1),
    '--kivo-input-bg': settings.inputBg ?? WHITE,
    '--kivo-input-height': px(inputs?.input_height),
    '--kivo-input-padding-x': px(inputs?.input_padding_x),
    '--kivo-input-padding-y': px(inputs?.input_padding_y),
    '--kivo-input-font-size': px(inputs?.input_font_size),
    '--kivo-text': appearance?.text_color ?? 'rgba(0,0,0,0.88)',
    '--kivo-muted-text': appearance?.muted_text_color ?? 'rgba(0,0,0,0.56)',
    '--kivo-border-color': appearance?.border_color ?? 'rgba(0,0,0,0.08)',
    '--kivo-gap-y': px(layout?.gap_y ?? spacing?.gap ?? 16),
    '--kivo-gap-x': px(layout?.gap_x ?? spacing?.gap ?? 16),
    '--kivo-label-gap': px(8),
    '--kivo-button-text': button?.text_color ?? (isOutlineButton(theme) ? buttonColor : WHITE),
    '--kivo-button-width': button?.width && (BUTTON_WIDTHS[button.width] ?? BUTTON_WIDTHS.full),
    '--kivo-button-padding-x': px(button?.padding_x),
    '--kivo-button-padding-y': px(button?.padding_y),
    '--kivo-form-bg': formBackground(theme),
    ...calloutVars(theme),
  }
}

/** What the practice chose for its own client look, checked and clamped. The style sheet supplies the rest. */
function chosenVars(theme: Theme): CssProperties {
  const { appearance, shape, inputs, button, layout } = theme
  const settings = settingsOf(theme)
  // Clamps before adding the unit: a radius of 70 between 0 and 48 becomes '48px'. What isn't a
  // number stays undefined, so no property is written for it.
  const size = (value: unknown, min: number, max: number) => px(clamped(value, min, max))
  // No defaults are filled in here, unlike in `classicVars`. The input background is also used for
  // the focused state, so that a chosen colour doesn't change when the box gets the focus. The
  // button's text colour goes to a property for the outline style.
  return {
    '--kivo-text': checkedColor(appearance?.text_color),
    '--kivo-muted-text': checkedColor(appearance?.muted_text_color),
    '--kivo-border-color': checkedColor(appearance?.border_color),
    '--kivo-font-family': checkedFont(theme.typography?.font_family),
    '--kivo-font-scale': clamped(settings.fontScale, 0.8, 1.6),
    '--kivo-radius': size(shape?.radius, 0, 48),
    '--kivo-input-radius': size(settings.inputRadius, 0, 48),
    '--kivo-button-radius': size(settings.buttonRadius, 0, 48),
    '--kivo-input-bg': checkedColor(settings.inputBg),
    '--kivo-input-focus-bg': checkedColor(settings.inputBg),
    '--kivo-input-border': checkedColor(settings.inputBorder),
    '--kivo-input-border-width': size(settings.inputBorderWidth, 0, 12),
    '--kivo-input-height': size(inputs?.input_height, 28, 64),
    '--kivo-input-padding-x': size(inputs?.input_padding_x, 0, 32),
    '--kivo-input-padding-y': size(inputs?.input_padding_y, 0, 24),
    '--kivo-input-font-size': size(inputs?.input_font_size, 10, 24),
    '--kivo-gap-x': size(layout?.gap_x, 0, 64),
    '--kivo-gap-y': size(layout?.gap_y, 0, 64),
    '--kivo-button-width': button?.width && BUTTON_WIDTHS[button.width],
    '--kivo-button-padding-x': size(button?.padding_x, 0, 48),
    '--kivo-button-padding-y': size(button?.padding_y, 0, 32),
    '--kivo-button-outline-text': checkedColor(button?.text_color),
    ...calloutVars(theme),
  }
}

/** The classic look takes everything from the theme. With `colorsOnly`, the client look takes more only from a custom one. */
export function applyThemeVars(
  theme: Theme,
  root: HTMLElement,
  { brandColor, colorsOnly }: { brandColor?: unknown; colorsOnly?: boolean } = {},
): void {
  // These go first, because `classicVars` needs the settled button colour and writes
  // `--kivo-button-text` a second time. In the other order the outline button's text colour would
  // be lost.
  const colors = colorVars(theme, brandColor)
  setProperties(root, colors)
  if (!colorsOnly) setProperties(root, classicVars(theme, colors['--kivo-button-bg']))
  else if (hasCustomLook(theme)) setProperties(root, chosenVars(theme))
}

/** Only the classic look on a desktop has widths of its own. */
export const desktopWidthVars = ({ layout, form }: Theme): CssProperties => ({
  '--kivo-form-min-width': px(layout?.desktop_min_width ?? form?.min_width_desktop),
  '--kivo-form-max-width': px(layout?.desktop_max_width ?? form?.max_width_desktop),
})
