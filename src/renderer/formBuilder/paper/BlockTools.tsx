/*
 * Draws the toolbar of the selected block and turns each button into a call on `actions` with the
 * element's id. It keeps no state: what the buttons show comes from the element and the two move
 * flags. Clicks stop at the toolbar, after the button's own handler has run, so the block around
 * it doesn't hear them.
 */
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { ArrowDownIcon, ArrowUpIcon, CheckIcon, DuplicateIcon, TrashIcon } from '#ui/icons/icons.ts'

import { canRequire, isRequired } from './fieldLook.ts'
import type { BlockActions } from './paperProps.ts'

interface BlockToolsProps {
  element: FormElement
  canMoveUp: boolean
  canMoveDown: boolean
  actions: BlockActions
}

/** What can be done with the selected block. */
export function BlockTools({ element, canMoveUp, canMoveDown, actions }: BlockToolsProps) {
  const { id } = element
  // The pressed state, the tick and the value sent all come from this one reading. A click on a
  // ticked button thus calls `onRequired(id, false)`.
  const required = isRequired(element)
  return (
    <div
      role="toolbar"
      aria-label={`${elementTitle(element)}: actions`}
      className="kivo-paper__tools"
      onClick={(event) => event.stopPropagation()}
    >
      {canRequire(element) && (
        <button
          type="button"
          className="kivo-paper__required"
          aria-pressed={required}
          onClick={() => actions.onRequired(id, !required)}
        >
          <span className="kivo-paper__mark">{required && <CheckIcon size={12} />}</span>
          Required
        </button>
      )}
      <span className="kivo-paper__gap" />
      <button type="button" disabled={!canMoveUp} onClick={() => actions.onMove(id, -1)}>
        <ArrowUpIcon size={14} />
        Move up
      </button>
      <button type="button" disabled={!canMoveDown} onClick={() => actions.onMove(id, 1)}>
        <ArrowDownIcon size={14} />
        Move down
      </button>
      <button type="button" onClick={() => actions.onDuplicate(id)}>
        <DuplicateIcon size={14} />
        Duplicate
      </button>
      <button type="button" className="kivo-paper__delete" onClick={() => actions.onDelete(id)}>
        <TrashIcon size={14} />
        Delete
      </button>
    </div>
  )
}
