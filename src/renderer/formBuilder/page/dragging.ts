import type { DragSubject } from '#renderer/formspec/edit/refusal.ts'
import type { LayoutSlot } from '#renderer/formspec/edit/tree.ts'

import type { PaletteIcon } from './palette/palette.ts'

export interface Box {
  top: number
  left: number
  width: number
  height: number
}

export interface DropTarget {
  slot: LayoutSlot
  /** Where the indicator is drawn. A "box" surrounds the whole container. */
  line: Box & { orientation: 'horizontal' | 'vertical' | 'box' }
  /** The section or row that receives the drop; null is the form's top level. */
  container: string | null
  /** Why the layout refuses the drop, or null. */
  error: string | null
}

export interface BuilderDrag {
  subject: DragSubject
  label: string
  /** The pointer, in the window. */
  x: number
  y: number
  /** For a drag from the palette: the item's icon and key. */
  icon?: PaletteIcon
  from?: string
}

/** The canvas on screen says what lies under a point of the window. */
export type HitTest = (x: number, y: number, subject: DragSubject) => DropTarget | null
