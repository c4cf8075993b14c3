/*
 * Draws one block of the paper with its grip, its notes, its body and, while it is selected, its
 * tools. Sections and rows go to `ContainerBody`, which sets the nested blocks it was given as
 * children; everything else goes to `BlockBody`. Because blocks stand inside blocks, the handlers
 * tell their own events from those of a nested block or field, by comparing targets or by stopping
 * the event.
 */
import { memo, type KeyboardEvent, type ReactNode } from 'react'

import { AddMenu } from '#renderer/formBuilder/page/AddMenu.tsx'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { startingText } from '#renderer/formspec/edit/newElements.ts'
import { ROW_MAX } from '#renderer/formspec/edit/refusal.ts'
import { isRow, isSection, KIND_LABEL } from '#shared/formspec/elementTypes.ts'
import type { FormElement, SectionElement } from '#shared/formspec/formSpec.ts'
import { cx } from '#ui/cx.ts'
import { GripVerticalIcon } from '#ui/icons/icons.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { BlockBody } from './BlockBody.tsx'
import { BlockTools } from './BlockTools.tsx'
import { Editable } from './Editable.tsx'
import type { BlockActions } from './paperProps.ts'

const MAX_TITLE = 200
/**
 * A key that isn't listed gives undefined. Both steps are truthy, so `if (step)` is enough to tell
 * them apart from that.
 */
const STEP: Partial<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowDown: 1 }

export interface PaperBlockProps {
  element: FormElement
  selected: boolean
  inRow: boolean
  /** The one block that Tab leads to. */
  isStop: boolean
  /**
   * The paper passes true only for the selected block, as no other shows its tools.
   */
  canMoveUp: boolean
  canMoveDown: boolean
  problem: string | null
  /** When the element shows, in words. */
  when: string | null
  actions: BlockActions
  /** The blocks inside a section or row. */
  children?: ReactNode[] | undefined
}

function ContainerBody({ element, selected, actions, children = [] }: PaperBlockProps & { element: SectionElement }) {
  // Asked first, because a row is a section too. The columns follow the number of children, three
  // fields giving `repeat(3, …)`; an empty row still gets one, as `repeat(0, …)` isn't valid CSS.
  if (isRow(element)) {
    return (
      <>
        {selected && (
          <p className="kivo-text-caption">
            Row · {children.length} of {ROW_MAX} fields side by side
          </p>
        )}
        {children.length === 0 && <p className="kivo-text-caption">Empty row. Drag fields into it.</p>}
        <div
          className="kivo-paper__row"
          style={{ gridTemplateColumns: `repeat(${Math.max(children.length, 1)}, minmax(0, 1fr))` }}
        >
          {children}
        </div>
      </>
    )
  }
  return (
    <>
      <Editable
        className="kivo-paper__section-title"
        value={element.title ?? ''}
        editing={selected}
        placeholder="Section"
        label="Section title"
        maxLength={MAX_TITLE}
        autoFocus
        startsAs={startingText(element)}
        onChange={(title) => actions.onSectionTitle(element.id, title)}
      />
      {children.length === 0 && (
        <p className="kivo-text-caption">Empty section. Drag questions into it, or select it and pick a type.</p>
      )}
      {children}
    </>
  )
}

/**
 * `memo` skips a block whose props are all the same as before, which works only while `actions`
 * keeps its identity. A block that gets a new `children` array is drawn again.
 */
export const PaperBlock = memo(function PaperBlock(props: PaperBlockProps) {
  const { element, selected, inRow, isStop, problem, when, actions } = props
  const { id } = element
  const title = elementTitle(element)
  const kind = isRow(element) ? 'Row' : (KIND_LABEL[element.type] ?? 'Question')

  function onKey(event: KeyboardEvent) {
    // Keys pressed in a nested block or on a button bubble up to here. Without this check, Enter
    // on the Delete button would also count as Enter on the block. `onFocus` below compares the
    // targets for the same reason: React's focus events bubble.
    if (event.target !== event.currentTarget) return
    const step = STEP[event.key]
    // ArrowUp calls `onStep(id, -1)` and leads to the block before; with Alt it calls `onMove(id,
    // -1)` and moves the block itself.
    if (step) (event.altKey ? actions.onMove : actions.onStep)(id, step)
    else if (event.key === 'Enter' || event.key === ' ') actions.onSelect(id)
    else if (event.key === 'Escape') actions.onSelect(null)
    else return
    // Reached only for a key that was handled. It keeps the arrows and Space from scrolling, and a
    // containing block or the page from acting on the same key.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div
      data-element-id={id}
      role="group"
      tabIndex={isStop ? 0 : -1}
      aria-label={`${kind}: ${title}${when ? `. ${when}` : ''}`}
      aria-current={selected}
      className={cx(
        'kivo-paper__block',
        selected && 'kivo-paper__block--is-on',
        isRow(element) && 'kivo-paper__block--row',
        isSection(element) && !isRow(element) && 'kivo-paper__block--section',
        inRow && 'kivo-paper__block--in-row',
      )}
      onClick={(event) => {
        // Otherwise the section around this block would select itself next, and the paper would
        // then close the selection.
        event.stopPropagation()
        if (!selected) actions.onSelect(id)
      }}
      onKeyDown={onKey}
      onFocus={(event) => event.target === event.currentTarget && actions.onReach(id)}
    >
      <button
        type="button"
        // Of use to the pointer only.
        tabIndex={-1}
        className="kivo-paper__grip"
        aria-label={`Drag to move ${title}`}
        title="Drag to move"
        onPointerDown={(event) => {
          // The click that ends a press on the grip is stopped as well, so taking hold of a block
          // doesn't select it.
          event.stopPropagation()
          actions.onGripDown(id, event)
        }}
        onClick={(event) => event.stopPropagation()}
      >
        <GripVerticalIcon size={14} />
      </button>
      {(problem || when) && (
        <p className="kivo-text-caption kivo-paper__meta">
          {problem && (
            <span>
              <StatusDot tone="attention" label="Needs fixing" /> {problem}
            </span>
          )}
          {when && <span>{when}</span>}
        </p>
      )}
      {isSection(element) ? <ContainerBody {...props} element={element} /> : <BlockBody {...props} />}
      {selected && (
        <>
          <BlockTools {...props} />
          <div className="kivo-paper__add-below">
            <AddMenu label="Add a question below" onPick={(item) => actions.onAddAfter(item, id)} />
          </div>
        </>
      )}
    </div>
  )
})
