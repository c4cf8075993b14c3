/** Width and height in layout pixels. */
export const MOMENT_SIZES = {
  'all-caught-up': [370, 276],
  'forms-inbox-first': [360, 270],
  'line-live': [366, 270],
  'sign-in': [256, 288],
  'unlock-disc': [136, 136],
} as const

export type MomentName = keyof typeof MOMENT_SIZES

const files = import.meta.glob<string>('./moment-*.webp', { eager: true, import: 'default', query: '?no-inline' })

/** The address of a moment's picture; empty when the file is missing. */
export const momentImage = (name: MomentName, scheme: 'light' | 'dark', density: '2x' | '3x') =>
  files[`./moment-${name}-${scheme}@${density}.webp`] ?? ''
