import type { PointerEvent, RefObject } from 'react'

import type { BuilderDrag, DropTarget, HitTest } from '#renderer/formBuilder/page/dragging.ts'
import type { PaletteItem } from '#renderer/formBuilder/page/palette/palette.ts'
import type { FormSpec, ThemeSpec } from '#shared/formspec/formSpec.ts'
import type { Device } from '#shared/formspec/spans.ts'
import type { BookingCalendar } from '#shared/schedule/bookingStep.ts'

import type { CanvasLook, CanvasView } from './drawCanvas.ts'

/** What both canvases do with an element. */
export interface ElementActions {
  onSelect: (id: string | null) => void
  onMove: (id: string, direction: -1 | 1) => void
  canMove: (id: string, direction: -1 | 1) => boolean
  onDuplicate: (id: string) => void
  onDelete: (id: string) => void
  /** Null adds at the end of the form. */
  onAddAfter: (item: PaletteItem, id: string | null) => void
  onGripDown: (id: string, event: PointerEvent<HTMLElement>) => void
  drag: BuilderDrag | null
  /** The canvas on screen puts its hit test here. */
  hitRef: RefObject<HitTest | null>
  onTarget: (target: DropTarget | null) => void
}

export interface CanvasProps extends ElementActions {
  spec: FormSpec
  theme: ThemeSpec
  title: string
  intro: string
  look: CanvasLook
  calendars: BookingCalendar[] | null
  view: CanvasView
  device: Device
  selectedId: string | null
  headerSelected: boolean
  /** Off where selecting an element leads away from the view, so that Tab can pass through it. */
  selectOnFocus: boolean
  onSelectHeader: () => void
  /** Returns whether the element moved. */
  onMoveKey: (id: string, direction: -1 | 1) => boolean
}
