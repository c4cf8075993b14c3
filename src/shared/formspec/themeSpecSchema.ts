import { z } from 'zod'

import { absoluteUrl, alignment, between, hexColor, optionalFlag, optionalString, whole } from './schemaParts.ts'

const group = <Shape extends z.ZodRawShape>(shape: Shape) => z.object(shape).partial().optional()

const radius = whole(0, 48)
const fontScale = between(0.85, 1.4)
const buttonStyle = z.enum(['solid', 'outline'])
const minWidth = whole(240, 900)
const maxWidth = whole(240, 1200)

/** `form`, `components`, `spacing` and `typography.scale` are older names, read when the newer key is absent. */
export const themeSpecSchema = z.object({
  schema_version: z.literal(1),
  logo_url: z.union([z.literal(''), absoluteUrl]).optional(),
  custom_look: optionalFlag,
  show: z
    .strictObject({
      practice_logo: optionalFlag,
      practice_name: optionalFlag,
      form_title: optionalFlag,
      kivo_branding: optionalFlag,
      hipaa_badge: optionalFlag,
      privacy_note: optionalFlag,
    })
    .optional(),
  appearance: group({
    background_color: hexColor,
    background_transparent: z.boolean(),
    background_opacity: between(0, 1),
    text_color: hexColor,
    muted_text_color: hexColor,
    border_color: hexColor,
    focus_color: hexColor,
  }),
  typography: group({ font_family: z.string(), font_scale: fontScale, scale: fontScale }),
  shape: group({ radius, input_radius: radius, button_radius: radius }),
  button: group({
    label: optionalString,
    style: buttonStyle,
    color: hexColor,
    text_color: hexColor,
    width: z.enum(['full', 'half', 'auto']),
    alignment,
    padding_x: between(0, 48),
    padding_y: between(0, 32),
  }),
  inputs: group({
    input_background: hexColor,
    input_border_color: hexColor,
    input_border_width: between(0, 6),
    input_height: between(28, 64),
    input_padding_x: between(0, 32),
    input_padding_y: between(0, 24),
    input_font_size: between(10, 24),
  }),
  layout: group({ gap_x: whole(0, 48), gap_y: whole(0, 48), desktop_min_width: minWidth, desktop_max_width: maxWidth }),
  accent_color: hexColor.optional(),
  mode: z.enum(['light', 'dark']).optional(),
  form: group({ background_color: hexColor, min_width_desktop: minWidth, max_width_desktop: maxWidth }),
  components: group({
    button: group({ style: buttonStyle, radius, color: hexColor, text_color: hexColor }),
    input: group({ radius, background: hexColor, border_color: hexColor, border_width: between(0, 6) }),
    callout: group({ radius }),
  }),
  spacing: group({ padding: whole(0, 64), gap: whole(0, 64) }),
})
