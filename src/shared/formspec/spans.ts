import type { FormElement, FormLayout, FormSpec, ThemeSpec } from './formSpec.ts'

export type Device = 'desktop' | 'tablet' | 'mobile'

export const FULL_SPAN = 12

const SPAN_KEY = { mobile: 'sm', tablet: 'md', desktop: 'lg' } as const

/** What each of `count` fields in a row takes. On a phone they stack. */
function rowShareSpan(count: number) {
  const share = FULL_SPAN / Math.min(Math.max(count, 1), 3)
  return { sm: FULL_SPAN, md: share, lg: share }
}

/** `rowSize` is the number of fields in the element's row, 0 outside one. */
export const getElementSpan = (element: FormElement, device: Device, rowSize = 0): number =>
  element.layout?.span?.[SPAN_KEY[device]] ?? rowShareSpan(rowSize)[SPAN_KEY[device]]

export function gridStyleVars(layout: FormLayout, theme?: ThemeSpec | null): Record<string, string> {
  const { gap, gaps }: Partial<FormLayout['grid']> = layout.grid ?? {}
  return {
    '--kivo-gap-y': `${theme?.layout?.gap_y ?? gaps?.row ?? gap ?? 16}px`,
    '--kivo-gap-x': `${theme?.layout?.gap_x ?? gaps?.column ?? gap ?? 16}px`,
  }
}

export function resolveDevice(width: number, spec: Pick<FormSpec, 'layout'>): Device {
  const breakpoints = spec.layout.grid?.breakpoints
  if (width < Math.min(breakpoints?.md ?? 480, 480)) return 'mobile'
  return width < Math.min(breakpoints?.lg ?? 640, 640) ? 'tablet' : 'desktop'
}
