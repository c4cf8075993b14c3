/*
 * Draws the form's elements as a numbered, indented list that is reordered by the browser's own
 * drag and drop or by Alt with the arrow keys. Starting a drag keeps the line in state, each
 * dragover turns the pointer's place into a slot and asks refusal about it, and the drop hands the
 * last slot to onMoveTo. The lines are derived from spec at each render, so a move shows only once
 * the parent passes a new spec.
 */
import { useRef, useState, type DragEvent, type KeyboardEvent } from 'react'

import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { refusal } from '#renderer/formspec/edit/refusal.ts'
import type { LayoutSlot } from '#renderer/formspec/edit/tree.ts'
import { plural } from '#shared/values/words.ts'
import { cx } from '#ui/cx.ts'
import { BranchIcon, CheckIcon, GripVerticalIcon } from '#ui/icons/icons.ts'
import { useRowStops } from '#ui/list/useRowStops.ts'

import { followedNumber, lineWords, linesOf, slotFor, type OutlineLine } from './outlineLines.ts'
import type { PaletteProps } from './paletteProps.ts'

const INDENT_PX = 16
/**
 * Takes the place of an element's id for the drop area below the list.
 */
const END = '__end'

const PLACE_CLASS = {
  before: 'kivo-builder__outline-row--before',
  after: 'kivo-builder__outline-row--after',
  into: 'kivo-builder__outline-row--into',
  end: 'kivo-builder__outline-end--over',
}

/**
 * What the last dragover worked out. The drop uses this slot as it is, so the element lands where
 * the mark was drawn.
 */
interface Indicator {
  /** An element's id, or END. */
  at: string
  where: keyof typeof PLACE_CLASS
  slot: LayoutSlot
  refused: string | null
}

type OutlineProps = Pick<
  PaletteProps,
  'spec' | 'selectedId' | 'view' | 'onSelect' | 'onMoveTo' | 'onMoveStep' | 'onAfter'
>

const STEP: Partial<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowDown: 1 }

export function Outline({ spec, selectedId, view, onSelect, onMoveTo, onMoveStep, onAfter }: OutlineProps) {
  const [dragged, setDragged] = useState<OutlineLine | null>(null)
  const [indicator, setIndicator] = useState<Indicator | null>(null)
  const lines = linesOf(spec)
  const list = useRef<HTMLOListElement>(null)
  const stops = useRowStops(list, '.kivo-builder__outline-row')

  // Runs after a drop and also from onDragEnd, so a drag that was cancelled or released elsewhere
  // leaves no mark behind.
  function end() {
    setDragged(null)
    setIndicator(null)
  }

  function hover(event: DragEvent, at: string, where: Indicator['where'], slot: LayoutSlot) {
    if (!dragged) return
    // The browser accepts a drop only where dragover was cancelled. A refused slot still gets the
    // effect "none", which keeps the drop event from firing, so onMoveTo isn't called for it.
    event.preventDefault()
    const refused = refusal(spec, { move: dragged.el.id }, slot)
    event.dataTransfer.dropEffect = refused ? 'none' : 'move'
    // Dragover repeats even while the pointer rests, so an unchanged mark sets no state. The slot
    // needs no comparing: for one dragged line and one spec it follows from the place and the
    // side.
    if (indicator?.at === at && indicator.where === where && indicator.refused === refused) return
    setIndicator({ at, where, slot, refused })
  }

  function over(event: DragEvent, line: OutlineLine) {
    // The dragged line itself is no target: dragover stays uncancelled there and the browser takes
    // no drop.
    if (!dragged || dragged.el.id === line.el.id) return
    const { top, height } = event.currentTarget.getBoundingClientRect()
    const { where, slot } = slotFor(line, dragged, event.clientY < top + height / 2)
    hover(event, line.el.id, where, slot)
  }

  function leave(event: DragEvent, at: string) {
    // Dragleave also fires when the pointer moves onto a child of the row. Without this check the
    // mark would flicker between the row's icon, number and text.
    if (event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget)) return
    // Clears only the mark of the place being left; one that already belongs to another place
    // stays.
    setIndicator((current) => (current?.at === at ? null : current))
  }

  function drop(event: DragEvent) {
    // Keeps the browser from acting on the dropped text itself.
    event.preventDefault()
    if (dragged && indicator) onMoveTo(dragged.el.id, indicator.slot)
    end()
  }

  function step(event: KeyboardEvent, id: string) {
    // Without Alt, or with another key, this is false or undefined and the event goes on
    // untouched. Alt with ArrowUp gives -1, with ArrowDown 1.
    const direction = event.altKey && STEP[event.key]
    if (!direction) return
    event.preventDefault()
    event.stopPropagation()
    onMoveStep(id, direction)
  }

  const topLevel = lines.filter(({ parent }) => parent === null).length
  // Slots count places as if the dragged element had been taken out already. With 5 elements at
  // the top level, dragging one of them ends at index 4, while one from inside a section ends at
  // 5.
  const endSlot = { parent: null, index: topLevel - (dragged?.parent === null ? 1 : 0) }
  const refusedAt = (at: string) => (indicator?.at === at ? indicator.refused : null)

  return (
    <>
      <p className="kivo-text-quiet">{plural(lines.length, 'item')} · drag to move, or Alt and arrow keys</p>
      <ol ref={list} className="kivo-builder__outline" {...stops}>
        {lines.map((line, place) => {
          const { el } = line
          const { text, label } = lineWords(line, place + 1)
          const follows = followedNumber(lines, el)
          const refused = refusedAt(el.id)
          return (
            <li
              key={el.id}
              style={{ marginLeft: line.depth * INDENT_PX }}
              className={cx(
                'kivo-builder__outline-row',
                line.container && 'kivo-text-strong',
                view === 'form' && el.id === selectedId && 'kivo-builder__outline-row--selected',
                indicator?.at === el.id && PLACE_CLASS[indicator.where],
                refused && 'kivo-builder__outline-row--no',
              )}
              onDragOver={(event) => over(event, line)}
              onDragLeave={(event) => leave(event, el.id)}
              onDrop={drop}
            >
              <button
                type="button"
                className="kivo-builder__outline-line"
                aria-label={label}
                aria-current={view === 'form' && el.id === selectedId}
                draggable
                onDragStart={({ dataTransfer }) => {
                  dataTransfer.effectAllowed = 'move'
                  // Some browsers start a drag only once it carries data. The drop takes the
                  // element from state, not from this text.
                  dataTransfer.setData('text/plain', elementTitle(el))
                  setDragged(line)
                }}
                onDragEnd={end}
                onClick={() => onSelect(el.id)}
                onKeyDown={(event) => step(event, el.id)}
              >
                <GripVerticalIcon size={14} />
                <span className="kivo-builder__outline-number" aria-hidden>
                  {place + 1}
                </span>
                <span className="kivo-builder__outline-text" aria-hidden>
                  {text}
                  {follows && (
                    <span className="kivo-text-caption kivo-builder__outline-follows">
                      <BranchIcon size={12} /> Follow-up to question {follows}
                    </span>
                  )}
                </span>
              </button>
              {refused && (
                <p className="kivo-builder__outline-refusal" role="status">
                  {refused}
                </p>
              )}
            </li>
          )
        })}
      </ol>
      {dragged && (
        <div
          className={cx('kivo-text-quiet kivo-builder__outline-end', indicator?.at === END && PLACE_CLASS.end)}
          onDragOver={(event) => hover(event, END, 'end', endSlot)}
          onDragLeave={(event) => leave(event, END)}
          onDrop={drop}
        >
          {refusedAt(END) ?? 'End of the form'}
        </div>
      )}
      <button
        type="button"
        className={cx('kivo-builder__outline-after', view === 'after' && 'kivo-builder__outline-after--selected')}
        aria-current={view === 'after'}
        onClick={onAfter}
      >
        <CheckIcon size={14} /> After sending: thank-you message
      </button>
    </>
  )
}
