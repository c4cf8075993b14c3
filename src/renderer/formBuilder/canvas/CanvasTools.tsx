/*
 * Floats the editing controls over the drawn form: a drag grip beside one element, and a toolbar
 * with an add menu around the selected one. Grip and selection have their own id and box, so they
 * can belong to different elements at once. Without both its id and its box, a control is not
 * rendered. Positions come in as props and every action goes back out through them, so nothing is
 * kept here.
 */
import { AddMenu } from '#renderer/formBuilder/page/AddMenu.tsx'
import type { Box } from '#renderer/formBuilder/page/dragging.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { locate } from '#renderer/formspec/edit/tree.ts'
import { isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { treeOf } from '#shared/formspec/layoutTree.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ArrowDownIcon, ArrowUpIcon, DuplicateIcon, GripVerticalIcon, TrashIcon } from '#ui/icons/icons.ts'

import type { CanvasProps } from './canvasProps.ts'

const GRIP_PX = 26

interface CanvasToolsProps extends CanvasProps {
  gripId: string | null
  gripBox: Box | null
  selectionBox: Box | null
  onGripEnter: () => void
  onGripLeave: () => void
}

/** Beside its neighbour in a row there is no room for the grip. */
function followsInRow(spec: FormSpec, id: string): boolean {
  // An element at index 0 has no neighbour to its left and keeps the normal grip position, as does
  // one whose place is not found.
  const place = locate(treeOf(spec), id)
  return place !== null && place.index > 0 && isRow(elementOf(spec, place.parent))
}

/**
 * The grip lies outside its element's box, so the pointer leaves the element on its way there;
 * `onGripEnter` and `onGripLeave` let the parent know that it arrived. A click, which Enter or
 * Space on the button also causes, selects the element and so brings up the toolbar for those who
 * cannot drag.
 */
function Grip({ spec, gripId: id, gripBox, onGripDown, onSelect, onGripEnter, onGripLeave }: CanvasToolsProps) {
  if (id === null || !gripBox) return null
  // For a box at top 40, left 200, the grip goes to top 40, left 174, or to top 14, left 200
  // beside a neighbour. The left-hand grip of an element whose top has scrolled out of view stays
  // at top 0.
  const above = followsInRow(spec, id)
  const what = isSection(elementOf(spec, id)) ? 'this section and what is inside it' : 'this question'
  return (
    <button
      type="button"
      className="kivo-canvas__grip"
      style={{ top: Math.max(gripBox.top, 0) - (above ? GRIP_PX : 0), left: gripBox.left - (above ? 0 : GRIP_PX) }}
      title="Drag to move"
      aria-label={`Drag to move ${what}. Or select it and use Move up and Move down, or Alt and arrow keys.`}
      onPointerEnter={onGripEnter}
      onPointerLeave={onGripLeave}
      onPointerDown={(event) => onGripDown(id, event)}
      onClick={() => onSelect(id)}
    >
      <GripVerticalIcon size={14} />
    </button>
  )
}

export function CanvasTools(props: CanvasToolsProps) {
  const { selectedId: id, selectionBox: box, canMove, onMove, onDuplicate, onDelete, onAddAfter } = props
  // The check on `id` also narrows it for the callbacks below, so they pass a string without
  // testing again.
  const tools = id !== null &&
    box && [
      { name: 'Move up', Icon: ArrowUpIcon, disabled: !canMove(id, -1), run: () => onMove(id, -1) },
      { name: 'Move down', Icon: ArrowDownIcon, disabled: !canMove(id, 1), run: () => onMove(id, 1) },
      { name: 'Duplicate', Icon: DuplicateIcon, disabled: false, run: () => onDuplicate(id) },
      { name: 'Delete', Icon: TrashIcon, disabled: false, run: () => onDelete(id) },
    ]
  return (
    <>
      <Grip {...props} />
      {tools && (
        <>
          <div
            role="toolbar"
            aria-label="Question actions"
            className="kivo-canvas__tools"
            style={{ top: box.top - 8, left: box.left + box.width + 6 }}
          >
            {tools.map(({ name, Icon, disabled, run }) => (
              <ActionButton key={name} look="icon" aria-label={name} title={name} disabled={disabled} onClick={run}>
                <Icon size={14} />
              </ActionButton>
            ))}
          </div>
          <div className="kivo-canvas__add" style={{ top: box.top + box.height + 6, left: box.left + box.width / 2 }}>
            <AddMenu label="Add question here" onPick={(item) => onAddAfter(item, id)} />
          </div>
        </>
      )}
    </>
  )
}
