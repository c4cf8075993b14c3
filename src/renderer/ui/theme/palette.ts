/**
 * Holds the colours of both schemes in one table and hands out one side of it at a time. Each role
 * is a row with its light value first and its dark one second; the role names and the flat record
 * from `colorsOf` are both derived from those rows, so a new row needs no other change here.
 */
export type ColorScheme = 'light' | 'dark'

/** Every colour role, light then dark. tokens.css is written from this table, and the framework's theme reads it. */
const PALETTE = {
  ink: ['#0A3330', '#E6EFED'],
  ink2: ['#4A6260', '#A7B8B5'],
  'ink3-text': ['#536F6C', '#93A6A3'],
  ink3: ['#7C908E', '#5E706D'],
  'on-ink': ['#FFFFFF', '#0A3330'],
  tint: ['#1E7A71', '#4CC2B4'],
  'tint-soft': ['#E3F4F1', '#16332F'],
  coral: ['#B4462E', '#F28B73'],
  'coral-soft': ['#FCEDE8', '#3A1F19'],
  'on-coral': ['#FFFFFF', '#2A0E08'],
  amber: ['#A8561F', '#E2A464'],
  'amber-soft': ['#FBF0E4', '#382816'],
  violet: ['#5B4FB0', '#ABA2F7'],
  'ai-strong-from': ['#6D6AF7', '#7C79F8'],
  'ai-strong-to': ['#F08BE6', '#F29BE9'],
  'ai-soft-from': ['#ECEBFF', '#25224A'],
  'ai-soft-to': ['#FDE6FA', '#3A2238'],
  surface: ['#FFFFFF', '#162120'],
  page: ['#F6F8F8', '#0E1716'],
  sidebar: ['#EEF3F2', '#121C1B'],
  field: ['#EEF2F1', '#1E2B29'],
  hairline: ['#E3E9E8', '#23312F'],
  separator: ['#DCE4E3', '#2C3B39'],
  // In the dark, menus and dialogs have the colour of the cards beneath them, and a shadow doesn't show.
  'overlay-edge': ['#00000000', '#3A4A48'],
  'control-outline': ['#7C908E', '#5C6E6B'],
  'switch-off': ['#C9D3D2', '#3A4A48'],
  'spine-marker': ['#1E7A71', '#52BDB1'],
  'spine-line': ['#D3DDDB', '#2E3D3B'],
  'spine-time': ['#536F6C', '#94AAA7'],
  'spine-edge-urgent': ['#B4462E', '#EF8169'],
  'spine-edge-attention': ['#A8561F', '#E2A365'],
  'spine-ring': ['#7C908E', '#748C89'],
  'spine-ring-fill': ['#1E7A71', '#52BDB1'],
  'spine-on-ring-fill': ['#FFFFFF', '#06201D'],
  'spine-ring-hover': ['#E4F0EE', '#16302D'],
  'spine-row-hover': ['#F4F7F6', '#172120'],
  'spine-now': ['#1E7A71', '#52BDB1'],
  'spine-ai-from': ['#6C63FF', '#6C63FF'],
  'spine-ai-to': ['#E77FD6', '#E77FD6'],
  'spine-ai-text': ['#5248E0', '#B2ABFF'],
  'spine-toast': ['#10201F', '#E8F0EE'],
  'spine-on-toast': ['#FFFFFF', '#10201F'],
  'spine-toast-action': ['#7FD3C9', '#1C756C'],
} as const satisfies Record<string, readonly [light: string, dark: string]>

/**
 * The keys are literal types because the table is checked with `satisfies` and not annotated as a
 * plain record. A misspelt role therefore fails to compile.
 */
export type ColorRole = keyof typeof PALETTE

/**
 * Builds a new record on each call: for "dark", the row `ink` gives '#E6EFED', for "light"
 * '#0A3330'. `tint` must keep six digits, as the theme appends two more for its opacity.
 */
export function colorsOf(scheme: ColorScheme): Record<ColorRole, string> {
  const side = scheme === 'dark' ? 1 : 0
  // `Object.fromEntries` forgets which keys it was given, so the cast restores them.
  return Object.fromEntries(Object.entries(PALETTE).map(([role, pair]) => [role, pair[side]])) as Record<
    ColorRole,
    string
  >
}
