/*
 * Types what the builder passes to the palette; the tiles and the outline each pick the part they
 * use. Form and selection stay with the builder, and changes go back through callbacks.
 */
import type { PointerEvent } from 'react'

import type { LayoutSlot } from '#renderer/formspec/edit/tree.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'

import type { PaletteItem } from './palette.ts'

export type PaletteTab = 'add' | 'outline'

export interface PaletteProps {
  tab: PaletteTab
  onTab: (tab: PaletteTab) => void
  spec: FormSpec
  selectedId: string | null
  view: 'form' | 'after'
  onAdd: (item: PaletteItem) => void
  onItemDown: (item: PaletteItem, event: PointerEvent<HTMLElement>) => void
  /** The key of the item that is being dragged. */
  draggingKey: string | null
  onSelect: (id: string) => void
  onMoveTo: (id: string, slot: LayoutSlot) => void
  onMoveStep: (id: string, direction: -1 | 1) => void
  onAfter: () => void
  /**
   * Without it there is no hide button and no tip.
   */
  onHide?: () => void
}
