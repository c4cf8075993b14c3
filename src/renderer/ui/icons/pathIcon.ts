import { createKivoIcon, type IconMotion } from './createKivoIcon.tsx'
import type { IconNode } from './iconNode.ts'

// The family's measures, in units of the grid. Circles have a radius of 9; boxes are 18 by 14 or 14 by 18, with corners
// of 2.75. A badge sits at the bottom right around (18, 18), and a stroke that switches off runs from (3.5, 3.5) to
// (20.5, 20.5): the lines behind them stop 3 units before theirs, so that a gap stays open at 16 px.
interface PathIcon {
  /** Lines, drawn in the stroke of the icon's size. */
  outline: string
  /** What is filled in the outline drawing too. */
  solid?: string
  /** Shapes, with their inner marks cut out. The stroke goes round them, so they are half of it thinner. */
  filled: string
  animated?: IconMotion
  mirrorRtl?: true
}

const nameOf = (id: string) => `${id.replace(/(?:^|-)(\w)/g, (_, letter: string) => letter.toUpperCase())}Icon`

const line = (d: string): IconNode => ['path', { d }]

/** An icon whose still drawings are one path each. */
/* @__NO_SIDE_EFFECTS__ */
export const pathIcon = (id: string, label: string, { outline, solid, filled, ...rest }: PathIcon) =>
  createKivoIcon({
    id,
    name: nameOf(id),
    label,
    outline: solid ? [line(outline), ['path', { d: solid, fill: 'currentColor', stroke: 'none' }]] : [line(outline)],
    filled: [['path', { d: filled, 'fill-rule': 'evenodd' }]],
    ...rest,
  })
