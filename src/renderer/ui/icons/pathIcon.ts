import { createKivoIcon, type IconMotion } from './createKivoIcon.tsx'
import type { IconNode } from './iconNode.ts'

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
