import type { ElementActions } from '#renderer/formBuilder/canvas/canvasProps.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'

/** What the practice writes on the paper. */
export interface PaperEdits {
  onLabel: (id: string, text: string) => void
  /** An empty text removes the help line. */
  onHelp: (id: string, text: string) => void
  onText: (id: string, text: string) => void
  onSectionTitle: (id: string, text: string) => void
  onRequired: (id: string, required: boolean) => void
  onOptionRename: (id: string, index: number, label: string) => void
  onOptionAdd: (id: string) => void
}

export interface PaperCanvasProps extends ElementActions, PaperEdits {
  spec: FormSpec
  title: string
  intro: string
  practiceName: string
  logoUrl: string | null
  submitLabel: string
  selectedId: string | null
  onTitle: (title: string) => void
  onIntro: (intro: string) => void
  /** What keeps the element from being published. */
  problemOf: (id: string) => string | null
}

/** Keeps its identity between drawings, so that a block is drawn again only when it changed itself. */
export interface BlockActions
  extends
    PaperEdits,
    Pick<PaperCanvasProps, 'onSelect' | 'onMove' | 'onDuplicate' | 'onDelete' | 'onAddAfter' | 'onGripDown'> {
  /** The block has the focus. */
  onReach: (id: string) => void
  /** Takes the focus to the next block, or to the one before. */
  onStep: (id: string, direction: -1 | 1) => void
}
