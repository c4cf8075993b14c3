/*
 * Draws the form's line icons as inline SVG elements. Both exported functions look up path data by
 * name and pass it through one shared builder, which takes the colour from the surrounding text
 * and the size from its font. Every drawing is hidden from screen readers, so the meaning has to
 * stand in text beside it.
 */
import { svg } from './dom.ts'

const PATHS = {
  check: 'M5 12.5l4.5 4.5L19 7.5',
  chevron: 'M6 9l6 6 6-6',
  lock: 'M6 11h12v9H6zM8.5 11V8a3.5 3.5 0 0 1 7 0v3',
  shield: 'M12 3l7 3v6c0 4.5-3 7.5-7 9-4-1.5-7-4.5-7-9V6zM9 12l2.2 2.2L15 10',
  pen: 'M4 20l1-4L16.5 4.5a2.1 2.1 0 0 1 3 3L8 19zM14.5 6.5l3 3',
  upload: 'M12 15V4M7.5 8.5L12 4l4.5 4.5M4 15v5h16v-5',
  download: 'M12 4v11M7.5 10.5L12 15l4.5-4.5M4 20h16',
  document: 'M6 3h8l5 5v13H6zM14 3v5h5M9.5 13h6M9.5 16.5h6',
  calendar: 'M4 6h16v14H4zM4 10.5h16M8.5 3.5v4M15.5 3.5v4',
  person: 'M12 4a4 4 0 1 0 0 8 4 4 0 0 0 0-8zM4.5 20.5a7.5 5.5 0 0 1 15 0',
  video: 'M3 6.5h12.5v11H3zM15.5 10.5L21 7.5v9l-5.5-3',
}

const RINGED_PATHS = { success: 'M15 24.5l6.5 6.5L33 18', error: 'M24 14v12M24 33.5v.01' }
const RING = { cx: 24, cy: 24, r: 22 }

const drawing = (size: number, strokeWidth: number, ...shapes: SVGElement[]) =>
  svg(
    'svg',
    {
      viewBox: `0 0 ${size} ${size}`,
      width: '1em',
      height: '1em',
      fill: 'none',
      stroke: 'currentColor',
      'stroke-width': strokeWidth,
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
      'aria-hidden': 'true',
    },
    ...shapes,
  )

export type IconName = keyof typeof PATHS

export const icon = (name: IconName): SVGElement =>
  drawing(24, name === 'check' ? 2.25 : 1.75, svg('path', { d: PATHS[name] }))

/**
 * 138.23 is the ring's circumference, 2π × 22, so one dash at offset 0 covers the whole ring. A
 * change of the radius needs a new dash length.
 */
export const ringedIcon = (name: keyof typeof RINGED_PATHS): SVGElement =>
  drawing(
    48,
    2.5,
    svg('circle', { ...RING, opacity: 0.15 }),
    svg('circle', { ...RING, 'stroke-dasharray': 138.23, 'stroke-dashoffset': 0 }),
    svg('path', { d: RINGED_PATHS[name] }),
  )
