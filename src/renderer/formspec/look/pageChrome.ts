// What a theme says about the page around its form.
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'

import { checkedColor, checkedFont, clamped, px, setProperties } from './cssValues.ts'

type Theme = Partial<ThemeSpec>
type ShowSwitches = NonNullable<ThemeSpec['show']>

export interface HostedPageStyle {
  show?: ShowSwitches | undefined
  background?: string | undefined
  text?: string | undefined
  mutedText?: string | undefined
  fontFamily?: string | undefined
  maxWidth?: number | undefined
}

export const hasCustomLook = (theme: Theme): boolean => theme.custom_look === true
export const isTransparentBackground = (theme: Theme): boolean => theme.appearance?.background_transparent === true

/**
 * Switches that aren't booleans are dropped here, so that each `??` in `themeChrome` falls through
 * to its default for them.
 */
const themeShow = ({ show }: Theme): ShowSwitches =>
  Object.fromEntries(Object.entries(show ?? {}).filter(([, value]) => typeof value === 'boolean'))

/** The theme's switches decide before the caller's defaults, except that a caller can forbid the badge. */
export function themeChrome(
  theme: Theme,
  surface: 'link' | 'website',
  defaults: Partial<Record<'practiceBranding' | 'kivoBranding' | 'hipaaBadge', boolean | undefined>> = {},
) {
  const show = themeShow(theme)
  // Logo and name share this default. It is on at a link unless the caller passes false, so an
  // undefined default counts as on, and it is off on a website.
  const branded = surface === 'link' && defaults.practiceBranding !== false
  return {
    practiceLogo: show.practice_logo ?? branded,
    practiceName: show.practice_name ?? branded,
    formTitle: show.form_title ?? true,
    kivoBranding: show.kivo_branding ?? defaults.kivoBranding !== false,
    hipaaBadge: defaults.hipaaBadge !== false && (show.hipaa_badge ?? surface === 'website'),
    privacyNote: show.privacy_note ?? true,
  }
}

export type PageChrome = ReturnType<typeof themeChrome>

/**
 * The switches travel even without a custom look, while colours, font and width need one. A
 * `desktop_max_width` of 2000 comes out as 1600.
 */
export function hostedPageStyle(theme: Theme): HostedPageStyle {
  const show = themeShow(theme)
  // Without any switch the `show` key is left out altogether, so a plain theme gives an empty
  // object.
  const switches = Object.keys(show).length > 0 ? { show } : {}
  if (!hasCustomLook(theme)) return switches
  const { appearance, form, layout, typography } = theme
  return {
    ...switches,
    background: isTransparentBackground(theme)
      ? undefined
      : checkedColor(appearance?.background_color ?? form?.background_color),
    text: checkedColor(appearance?.text_color),
    mutedText: checkedColor(appearance?.muted_text_color),
    fontFamily: checkedFont(typography?.font_family),
    maxWidth: clamped(layout?.desktop_max_width ?? form?.max_width_desktop, 240, 1600),
  }
}

/** Replaces the style that the node had before. */
export function applyHostedPageStyle(node: HTMLElement, style: HostedPageStyle = {}): void {
  // The keys of this object also drive the clearing below, so a property added here is reset as
  // well. The muted colour feeds two of them.
  const properties = {
    '--cp-bg': style.background,
    '--cp-text': style.text,
    '--cp-text-2': style.mutedText,
    '--cp-text-3': style.mutedText,
    '--cp-font': style.fontFamily,
    '--cp-column-max': px(style.maxWidth),
  }
  // Clearing has to come first. `setProperties` skips missing values, so a colour of the previous
  // style would otherwise outlive a new style that has none.
  for (const name of Object.keys(properties)) node.style.removeProperty(name)
  setProperties(node, properties)
}
