/*
 * Holds the changes a person can make to the elements of a form, whichever way they are asked for.
 * Each reads the newest document, has a pure function work out a new spec, and passes the result
 * to `edit`, which makes it a step of the history. Adding goes from `made` through a slot to
 * `insert`, while moving by drag or by step ends in `moveTo`. Refusals of the layout are shown as
 * warnings, and moves are put into `announcement` as text.
 */
import { useState } from 'react'

import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { duplicateElement, removeElementWithRules } from '#renderer/formspec/edit/elementEdits.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { newElements } from '#renderer/formspec/edit/newElements.ts'
import { insertNodes, moveNode, slotForAdd, stepSlot, type Placed } from '#renderer/formspec/edit/placement.ts'
import { childrenAt, describePlace, findNode, type LayoutSlot } from '#renderer/formspec/edit/tree.ts'
import { isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { documentOrder, treeOf } from '#shared/formspec/layoutTree.ts'
import { firstStepSettings } from '#shared/schedule/bookingStep.ts'
import { useToast } from '#ui/useToast.ts'

import type { PaletteItem } from './palette/palette.ts'
import type { BuilderBooking } from './panelProps.ts'

interface ElementActionsOptions {
  latest: () => BuilderDocument
  edit: (doc: BuilderDocument) => void
  booking: BuilderBooking
  selectedId: string | null
  select: (id: string | null) => void
  /** Shows the form itself, where the new element stands. */
  showForm: () => void
}

const BOOKING_TAKEN = 'This form already has a booking calendar.'

const bookingStepOf = ({ elements }: FormSpec) => elements.find(({ type }) => type === 'scheduling')

/** Adds, moves, copies and removes elements, and says what happened. */
export function useElementActions({ latest, edit, booking, selectedId, select, showForm }: ElementActionsOptions) {
  const toast = useToast()
  const [announcement, announce] = useState('')

  /** Whether the layout allowed the change. */
  function applied(placed: Placed): boolean {
    // A refused change leaves the document untouched, and callers stop at the false.
    if (placed.error !== null) {
      toast.warning(placed.error)
      return false
    }
    edit({ ...latest(), spec: placed.spec })
    return true
  }

  /** A form has one booking step: submissions read only the first. */
  function bookingTaken(): boolean {
    // Besides telling whether there is a booking step, this leads the person to it, so call it
    // only when a second one was really asked for.
    const taken = bookingStepOf(latest().spec)
    if (!taken) return false
    showForm()
    select(taken.id)
    toast.info(BOOKING_TAKEN)
    return true
  }

  function made(item: PaletteItem): ReturnType<typeof newElements> {
    const elements = newElements(item)
    // Calendars that haven't loaded count as none, so a booking step can still be made.
    const practice = { ...booking, calendars: booking.calendars ?? [] }
    const add = elements.add.map((element) =>
      element.type === 'scheduling'
        ? { ...element, scheduling_config: firstStepSettings(element.scheduling_config, practice) }
        : element,
    )
    // `roots` and `select` are kept as they were, since they refer to the elements by id and the
    // ids don't change here.
    return { ...elements, add }
  }

  function insert(item: PaletteItem, { add, roots, select: newId }: ReturnType<typeof made>, slot: LayoutSlot) {
    if (item.type === 'scheduling' && bookingTaken()) return
    // Selecting waits for success, because the new id isn't in the document if the slot was
    // refused.
    if (!applied(insertNodes(latest().spec, add, roots, slot))) return
    showForm()
    select(newId)
  }

  /** `afterId` null adds at the end of the form. */
  function add(item: PaletteItem, afterId: string | null = selectedId, mode: 'smart' | 'after' = 'smart') {
    // Made before the slot is chosen, as the slot depends on what is to be placed.
    const elements = made(item)
    insert(item, elements, slotForAdd(latest().spec, elements.add, elements.roots, afterId, mode))
  }

  function moveTo(id: string, slot: LayoutSlot): boolean {
    if (!applied(moveNode(latest().spec, id, slot))) return false
    // Read again after the edit, so that the announced place is the new one.
    const { spec } = latest()
    const element = elementOf(spec, id)
    if (element) announce(`Moved ${elementTitle(element)}: ${describePlace(spec, id)}`)
    return true
  }

  function moveStep(id: string, direction: -1 | 1): boolean {
    const { spec } = latest()
    const slot = stepSlot(spec, id, direction)
    // No slot means the element is already at the end of its way in that direction; this is
    // announced, not warned about.
    if (slot) return moveTo(id, slot)
    const element = elementOf(spec, id)
    announce(`${element ? elementTitle(element) : 'It'} can’t move ${direction < 0 ? 'up' : 'down'} any further.`)
    return false
  }

  function remove(id: string) {
    const { spec } = latest()
    // Looked up before the removal, since the messages below need its title and kind.
    const element = elementOf(spec, id)
    // `pruned` counts the conditions on other elements that relied on this one and went with it.
    const { spec: next, pruned } = removeElementWithRules(spec, id)
    edit({ ...latest(), spec: next })
    // Otherwise the selection would point at an element that no longer exists.
    if (selectedId === id) select(null)
    if (!element) return
    // Looks at the tree from before the removal. An empty section or row goes without this
    // message, as nothing was left behind.
    if (isSection(element) && childrenAt(treeOf(spec), id)?.length)
      toast.info(
        isRow(element)
          ? 'Row removed. Its fields stay in the form.'
          : 'Section removed. Its questions stay in the form.',
      )
    const title = elementTitle(element)
    if (pruned === 1) toast.info(`Removed the “Show this when” condition that used “${title}”.`)
    else if (pruned > 1) toast.info(`Removed ${pruned} “Show this when” conditions that used “${title}”.`)
  }

  function duplicate(id: string) {
    const { spec } = latest()
    const node = findNode(treeOf(spec), id)
    const booked = bookingStepOf(spec)
    // A section may hold the booking step somewhere inside. Copying it would make a second one, so
    // the whole subtree is searched and the existing step is shown instead.
    if (node && booked && documentOrder([node]).includes(booked.id)) return void bookingTaken()
    const copied = duplicateElement(spec, id)
    edit({ ...latest(), spec: copied.spec })
    // The copy is selected, not the original, so further edits go to the copy.
    select(copied.newId)
  }

  return {
    announcement,
    made,
    insert,
    add,
    moveTo,
    moveStep,
    // Asks the same `stepSlot` as `moveStep`, so the two agree on where the way ends.
    canMove: (id: string, direction: -1 | 1) => stepSlot(latest().spec, id, direction) !== null,
    remove,
    duplicate,
  }
}

export type ElementActionsState = ReturnType<typeof useElementActions>
