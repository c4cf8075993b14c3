/*
 * Draws the form as a sheet of nested blocks, and looks after focus, keyboard steps and the drop
 * line. `buildLayoutTree` turns the spec into a tree, and each node becomes a `PaperBlock`. All
 * blocks share one unchanging set of actions that looks up the page's latest handlers when called.
 * For a drag, `hitTest` turns the pointer's position into a target, which `useDropTarget` hands
 * back to be drawn as a line over the paper. The focus hooks work on the DOM after it has changed,
 * finding blocks by element id.
 */
import './paper.css'
import { useLayoutEffect, useMemo, useRef, useState, type ReactNode, type RefObject } from 'react'

import { blockIn } from '#renderer/formBuilder/canvas/bindCanvas.ts'
import { dropTargetAt, emptyFormTarget } from '#renderer/formBuilder/canvas/dropTargetAt.ts'
import { boxOf, createDragMeasure, movedBy } from '#renderer/formBuilder/canvas/frameGeometry.ts'
import { AddMenu } from '#renderer/formBuilder/page/AddMenu.tsx'
import type { HitTest } from '#renderer/formBuilder/page/dragging.ts'
import { useDropTarget } from '#renderer/formBuilder/page/useDropTarget.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { isRow } from '#shared/formspec/elementTypes.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { buildLayoutTree, type RenderTreeNode } from '#shared/formspec/layoutTree.ts'
import { cx } from '#ui/cx.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { Editable } from './Editable.tsx'
import { PaperBlock } from './PaperBlock.tsx'
import type { BlockActions, PaperCanvasProps } from './paperProps.ts'
import { shownWhen } from './shownWhen.ts'

const MAX_TITLE = 240
const MAX_INTRO = 4000

/**
 * A moved block that is drawn anew in another section loses the focus, as does a button that can't move it further. The
 * block then takes it.
 */
function useFocusAfterMove(sheet: RefObject<HTMLElement | null>) {
  const moved = useRef<{ id: string; focused: Element | null } | null>(null)
  // Without a dependency list this runs after each render of the paper, and does nothing unless a
  // move was noted. The note is cleared first, so one move sets the focus once at most.
  useLayoutEffect(() => {
    if (!moved.current) return
    const { id, focused } = moved.current
    moved.current = null
    const next =
      focused?.isConnected && !focused.matches(':disabled') ? focused : sheet.current && blockIn(sheet.current, id)
    // A button that is still there and enabled keeps the focus, so the person can press Move up
    // again and again.
    if (next instanceof HTMLElement && next !== document.activeElement) next.focus()
  })
  return (id: string) => void (moved.current = { id, focused: document.activeElement })
}

/** Closing or deleting the selected element takes its fields away. Its block then has the focus, or the one in its place. */
function useFocusAfterClosing(sheet: RefObject<HTMLElement | null>, { elements }: FormSpec, selectedId: string | null) {
  // The selected element and its index when the effect last ran. Once the element is deleted, its
  // old place can't be found in `elements` any more.
  const open = useRef<{ id: string; place: number } | null>(null)
  useLayoutEffect(() => {
    const closed = open.current
    const place = elements.findIndex(({ id }) => id === selectedId)
    open.current = selectedId !== null && place >= 0 ? { id: selectedId, place } : null
    // Acts only when a selection has ended with nothing new selected. The focus falls to the body
    // when the focused field goes away; if it is anywhere else, the person put it there and it
    // stays.
    if (!closed || open.current || !sheet.current || document.activeElement !== document.body) return
    // With four elements, deleting the one at index 1 gives the element that followed it, now at
    // 1. Deleting the one at 3 leaves three, and min(3, 2) gives the new last one. An empty form
    // gives index -1, so nothing takes the focus.
    const inPlace = elements[Math.min(closed.place, elements.length - 1)]
    const next = blockIn(sheet.current, closed.id) ?? (inPlace && blockIn(sheet.current, inPlace.id))
    next?.focus()
  }, [sheet, elements, selectedId])
}

/**
 * However many blocks there are, they are one stop on the way to the selected element's settings: the block that was
 * selected or reached last. The arrow keys lead from block to block.
 */
function useBlockStop({ spec, selectedId }: PaperCanvasProps, sheet: RefObject<HTMLElement | null>) {
  // Keeps the selection it was made under next to the block's id, so that a change of selection
  // shows. If the element with that id is gone, `stop` below falls back to the first element.
  const [reached, setReached] = useState({ selectedId, id: selectedId })
  // React renders again at once when state is set during rendering, and the comparison ends the
  // loop. A new selection becomes the stop; closing one keeps the block reached last.
  if (reached.selectedId !== selectedId) setReached({ selectedId, id: selectedId ?? reached.id })

  function step(from: string, direction: -1 | 1) {
    // Document order takes in the blocks inside sections and rows, so the arrows go through them
    // too. From the first block, index 0 - 1 finds nothing and the focus stays.
    const blocks = [...(sheet.current?.querySelectorAll<HTMLElement>('[data-element-id]') ?? [])]
    blocks[blocks.findIndex(({ dataset }) => dataset.elementId === from) + direction]?.focus()
  }
  return {
    stop: (elementOf(spec, reached.id) ?? spec.elements[0])?.id,
    onReach: (id: string) => setReached({ selectedId, id }),
    onStep: step,
  }
}

type FocusActions = Pick<BlockActions, 'onReach' | 'onStep'> & { onMoving: (id: string) => void }

/** The same functions for as long as the paper shows. Each calls the page's latest. */
function useBlockActions(props: PaperCanvasProps, focus: FocusActions): BlockActions {
  // Read at the time of the call, so a function made on the first render still reaches the
  // handlers and props of the latest one.
  const latest = useStableCallback(() => ({ ...props, ...focus }))
  // The initialiser runs once, which keeps `actions` the same object. New ones on each render
  // would defeat the blocks' `memo` and the `useMemo` that draws them.
  const [actions] = useState<BlockActions>(() => ({
    onSelect: (id) => latest().onSelect(id),
    onLabel: (id, text) => latest().onLabel(id, text),
    onHelp: (id, text) => latest().onHelp(id, text),
    onText: (id, text) => latest().onText(id, text),
    onSectionTitle: (id, text) => latest().onSectionTitle(id, text),
    onRequired: (id, required) => latest().onRequired(id, required),
    onOptionRename: (id, index, label) => latest().onOptionRename(id, index, label),
    onOptionAdd: (id) => latest().onOptionAdd(id),
    onMove(id, direction) {
      // Must come before `onMove`: it notes which element has the focus, and the move may take
      // that element away.
      latest().onMoving(id)
      latest().onMove(id, direction)
    },
    onReach: (id) => latest().onReach(id),
    onStep: (id, direction) => latest().onStep(id, direction),
    onDuplicate: (id) => latest().onDuplicate(id),
    onDelete: (id) => latest().onDelete(id),
    onAddAfter: (item, id) => latest().onAddAfter(item, id),
    onGripDown: (id, event) => latest().onGripDown(id, event),
  }))
  return actions
}

/** The form as a plain sheet, on which every text is edited where it stands. */
export function PaperCanvas(props: PaperCanvasProps) {
  // `canMove` and `problemOf` are dependencies of `blocks` below. If the page passed new ones on
  // each render, all blocks would be built again for each move of the pointer.
  const { spec, title, intro, selectedId, drag, hitRef, onTarget, canMove, problemOf, onAddAfter } = props
  const sheet = useRef<HTMLDivElement>(null)
  const head = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const { stop, ...steps } = useBlockStop(props, sheet)
  const actions = useBlockActions(props, { ...steps, onMoving: useFocusAfterMove(sheet) })
  // Handed over uncalled, so React calls it once and the same measuring function serves for as
  // long as the paper shows.
  const [measureElements] = useState(createDragMeasure)
  useFocusAfterClosing(sheet, spec, selectedId)

  // Takes the pointer in the same coordinates as `boxOf` and works from the sheet's corner. With
  // the sheet at left 200 and top 100, a pointer at 500, 300 becomes the point 300, 200. Outside
  // the sheet there is no target; its very edge still counts.
  const hitTest: HitTest = (x, y, subject) => {
    if (!sheet.current) return null
    const { top, left, width, height } = boxOf(sheet.current)
    const point = { x: x - left, y: y - top }
    if (point.x < 0 || point.y < 0 || point.x > width || point.y > height) return null
    const elements = measureElements(sheet.current, subject)
    // Without measured boxes there is nothing to drop beside, so the target comes from the empty
    // body and the head instead.
    if (elements.boxes.size > 0) return movedBy(dropTargetAt(spec, elements.boxes, point, subject), elements)
    return emptyFormTarget(body.current && boxOf(body.current), head.current && boxOf(head.current), { width })
  }
  const target = useDropTarget({ drag, hitTest, hitRef, onTarget })

  // A drag draws the paper anew for each move of the pointer.
  const blocks = useMemo(() => {
    // Calls itself for the children, so the nesting of the tree becomes the nesting of the blocks.
    // `inRow` is true only for the direct children of a row.
    function blockOf({ element, children }: RenderTreeNode, inRow = false): ReactNode {
      const selected = element.id === selectedId
      return (
        <PaperBlock
          key={element.id}
          element={element}
          selected={selected}
          inRow={inRow}
          isStop={element.id === stop}
          canMoveUp={selected && canMove(element.id, -1)}
          canMoveDown={selected && canMove(element.id, 1)}
          problem={problemOf(element.id)}
          when={shownWhen(spec, element)}
          actions={actions}
        >
          {children?.map((child) => blockOf(child, isRow(element)))}
        </PaperBlock>
      )
    }
    // Passing `blockOf` straight to `map` would hand it the index as `inRow`, and the second block
    // would count as standing in a row.
    return buildLayoutTree(spec).map((node) => blockOf(node))
  }, [spec, selectedId, stop, canMove, problemOf, actions])

  // A click that no block or field has stopped arrives at the outer element and closes the
  // selection. Title and intro are always open for editing, as they belong to no block. The drop
  // line is left out for a target with an error.
  return (
    <div className="kivo-paper" onClick={() => props.onSelect(null)}>
      <div
        ref={sheet}
        role="region"
        aria-label="The form, as your clients fill it in"
        className={cx('kivo-paper__sheet', drag && 'kivo-paper__sheet--is-dragging')}
      >
        <header ref={head} className="kivo-paper__head">
          <p className="kivo-text-quiet kivo-paper__practice">
            {props.logoUrl ? <img src={props.logoUrl} alt="" /> : <span className="kivo-paper__logo" />}
            {props.practiceName}
          </p>
          <Editable
            className="kivo-paper__title"
            value={title}
            editing
            placeholder="Form title"
            label="Form title"
            maxLength={MAX_TITLE}
            onChange={props.onTitle}
          />
          <Editable
            className="kivo-paper__intro"
            value={intro}
            editing
            placeholder="Add an intro under the title (optional)"
            label="Intro under the title"
            maxLength={MAX_INTRO}
            multiline
            onChange={props.onIntro}
          />
        </header>
        <div ref={body} className="kivo-paper__body">
          {blocks}
          {blocks.length === 0 && (
            <div className="kivo-text-quiet kivo-paper__empty">
              <p className="kivo-paper__empty-title">No questions yet</p>
              <AddMenu label="Add a question" onPick={(item) => onAddAfter(item, null)} />
            </div>
          )}
        </div>
        {blocks.length > 0 && (
          <footer className="kivo-paper__foot">
            <AddMenu label="Add a question" onPick={(item) => onAddAfter(item, null)} />
            <span className="kivo-paper__send" aria-hidden>
              {props.submitLabel}
            </span>
          </footer>
        )}
      </div>
      {target && !target.error && (
        <div
          className="kivo-paper__drop"
          data-orientation={target.line.orientation}
          aria-hidden
          style={{
            top: target.line.top,
            left: target.line.left,
            width: target.line.width,
            height: target.line.height,
          }}
        />
      )}
    </div>
  )
}
