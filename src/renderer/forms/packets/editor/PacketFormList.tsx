/*
 * Shows a packet's forms as a numbered list and gives admins the controls to change it. Each
 * control builds a complete new item list with the helpers from packetItems and hands it to
 * `onChange`; the order shown comes from `items`, and the only state declared here is the text for
 * screen readers. Names and problems are worked out from the loaded forms at each render, so a row
 * can be drawn before those forms arrive.
 */
import { useState } from 'react'

import './packetForms.css'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { addItem, moveItem, removeItem, setRequired } from '#renderer/forms/packets/packetItems.ts'
import { formRow, movedText } from '#renderer/forms/packets/packetWords.ts'
import type { PacketFormOption, PacketItem } from '#shared/forms/packets.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ArrowDownIcon, ArrowUpIcon, GripVerticalIcon, XIcon } from '#ui/icons/icons.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'
import { useKeepFocus, useReorder } from '#ui/useReorder.ts'

import { AddFormMenu } from './AddFormMenu.tsx'

const NEEDS = ['Required', 'Optional'] as const
/**
 * Keyed by the non-null `problem` values of formRow, so a new kind of problem there needs a label
 * here too.
 */
const PROBLEM_LABEL = { deleted: 'Form deleted', not_published: 'Not published' }

interface PacketFormListProps {
  items: PacketItem[]
  forms: Load<PacketFormOption[]>
  admin: boolean
  /**
   * Adds the problem dot, the Move up and Move down buttons and the longer text for an empty
   * packet. The drag handle depends on `admin` alone.
   */
  spine: boolean
  /** Resolves whether the new list was saved. */
  onChange: (items: PacketItem[]) => Promise<boolean>
}

export function PacketFormList({ items, forms, admin, spine, onChange }: PacketFormListProps) {
  const [announcement, setAnnouncement] = useState('')
  const keepFocus = useKeepFocus(items)
  const reorder = useReorder((from, to) => void move(from, to))

  // The drag handle and the move buttons both end here, with places counted from 0.
  async function move(from: number, to: number) {
    const item = items[from]
    // Drops a move that leads nowhere: a place past either end has no item, as with `to` = -1
    // above the first row, and an unchanged place would cost a needless save.
    if (!item || !items[to] || to === from) return
    // Has to run before `onChange`, while the row still stands at its old place.
    keepFocus()
    // Waits for the save, so a move that failed is never announced as done. Moving doesn't change
    // the number of forms, so the old `items.length` is still the right total.
    if (await onChange(moveItem(items, from, to)))
      setAnnouncement(movedText(formRow(item, forms.data).name, to, items.length))
  }

  // `form_id` is the React key as well as the id given to the drag handle, so a packet can hold
  // each form only once. `place` starts at 0 and is shown as `place + 1`.
  function row(item: PacketItem, place: number) {
    const { form_id } = item
    const { name, sub, problem } = formRow(item, forms.data)
    const need = item.required ? 'Required' : 'Optional'
    // The form's name goes into the spoken label because the same icons repeat in every row.
    const tool = (Icon: typeof XIcon, label: string, onClick: () => Promise<unknown>, disabled = false) => (
      <ActionButton
        look="icon"
        aria-label={`${label}, ${name}`}
        title={label}
        disabled={disabled}
        onClick={() => void onClick()}
      >
        <Icon size={16} />
      </ActionButton>
    )

    return (
      <li key={form_id} className="kivo-packet-forms__row" {...reorder.row(place)}>
        {admin && (
          <ActionButton
            look="icon"
            aria-label={`Drag to move ${name}. Alt and arrow keys move it up or down.`}
            title="Drag to reorder"
            {...reorder.handle(place, form_id)}
          >
            <GripVerticalIcon size={16} />
          </ActionButton>
        )}
        <span className="kivo-packet-forms__place" aria-hidden>
          {place + 1}
        </span>
        <span className="kivo-packet-forms__name" data-problem={!!problem}>
          <span>
            {spine && problem && <StatusDot tone="attention" label={PROBLEM_LABEL[problem]} />}
            {name}
          </span>
          <small>{sub}</small>
        </span>
        {admin ? (
          <span className="kivo-packet-forms__tools">
            <SegmentedControl
              aria-label={`${name}: required or optional`}
              options={NEEDS.map((value) => ({ value, label: value }))}
              value={need}
              onChange={(next) => void onChange(setRequired(items, form_id, next === 'Required'))}
            />
            {spine && tool(ArrowUpIcon, 'Move up', () => move(place, place - 1), place === 0)}
            {spine && tool(ArrowDownIcon, 'Move down', () => move(place, place + 1), place === items.length - 1)}
            {tool(XIcon, 'Remove', () => onChange(removeItem(items, form_id)))}
          </span>
        ) : (
          <small>{need}</small>
        )}
      </li>
    )
  }

  return (
    <div className="kivo-packet-forms">
      {items.length > 0 ? (
        <ol aria-label="Forms in this packet">{items.map(row)}</ol>
      ) : (
        <p className="kivo-packet-forms__empty">
          {spine ? 'No forms in this packet yet' : 'No forms yet. Add the first one.'}
          {spine && (
            <small>
              Add the forms a client fills out, in the order they should see them. Only published forms can be added.
            </small>
          )}
        </p>
      )}
      {admin && <AddFormMenu items={items} forms={forms} onAdd={(formId) => void onChange(addItem(items, formId))} />}
      <span className="kivo-spoken" role="status">
        {announcement}
      </span>
    </div>
  )
}
