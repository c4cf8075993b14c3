/*
 * Edits the weekly slots of a routing as a list of cards. The list belongs to the parent: each
 * card reports partial fields, and WeeklySchedule builds a new array from them for onChange.
 */
import { Button, Select } from 'antd'
import { useId } from 'react'

import { Box, Row } from '#renderer/lineDialogs/FormParts.tsx'
import { DayButtons } from '#renderer/lineDialogs/TimeFields.tsx'
import { UsPhone } from '#renderer/numbers/UsPhone.tsx'
import type { CallFlowMode } from '#shared/lines/lineRouting.ts'
import { DAY_KEYS } from '#shared/lines/practiceHours.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PlusIcon, TrashIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { newSlot, SLOT_REVERSED, slotReversed, type Slot } from './routingRule.ts'

/**
 * Reaching this number disables the add button. A list that is already longer is still shown whole
 * and can be edited.
 */
const MAX_SLOTS = 20
/**
 * Both slices rely on DAY_KEYS starting with Monday and ending with Sunday.
 */
const WEEKDAYS = DAY_KEYS.slice(0, 5)
const WEEKENDS = DAY_KEYS.slice(5)
/**
 * The 96 quarter hours of a day, 24 × 4. Position 37 gives hour 9 and minute 1 × 15, so "09:15";
 * the padding keeps all values five characters long.
 */
const QUARTERS = Array.from({ length: 96 }, (_, at) => {
  const [hour, minute] = [Math.floor(at / 4), (at % 4) * 15]
  return `${String(hour).padStart(2, '0')}:${String(minute).padStart(2, '0')}`
})
/**
 * An end can't be "00:00", so that entry is dropped and "24:00" is added. This lets a slot run up
 * to midnight and still end later than it starts.
 */
const TIMES = { start_time: QUARTERS, end_time: [...QUARTERS.slice(1), '24:00'] }

interface WeeklyScheduleProps {
  slots: Slot[]
  modes: { value: CallFlowMode; label: string }[]
  onChange: (slots: Slot[]) => void
}

/**
 * Slots have no id, so their index is the key; this works because a card takes its values from its
 * slot. `with` and `toSpliced` return copies and leave the parent's array unchanged.
 */
export function WeeklySchedule({ slots, modes, onChange }: WeeklyScheduleProps) {
  return (
    <>
      {slots.length === 0 && <p className="kivo-routing__none">No schedule — all calls use the default mode above</p>}
      {slots.map((slot, index) => (
        <SlotCard
          key={index}
          slot={slot}
          modes={modes}
          change={(fields) => onChange(slots.with(index, { ...slot, ...fields }))}
          onDelete={() => onChange(slots.toSpliced(index, 1))}
        />
      ))}
      <Button
        type="dashed"
        block
        icon={<PlusIcon size={14} />}
        disabled={slots.length >= MAX_SLOTS}
        onClick={() => onChange([...slots, newSlot()])}
      >
        Add time slot
      </Button>
    </>
  )
}

interface SlotCardProps {
  slot: Slot
  modes: WeeklyScheduleProps['modes']
  change: (fields: Partial<Slot>) => void
  onDelete: () => void
}

/**
 * Changing the mode leaves forward_to in the slot. The number field is only hidden, and its value
 * is there again if 'forward' is chosen once more.
 */
function SlotCard({ slot, modes, change, onDelete }: SlotCardProps) {
  // Ties both time selects to the error line below them, with an id that differs from card to
  // card.
  const problem = useId()
  // `edge` picks the list of times as well as the field that is read and written, so a start can't
  // be offered "24:00".
  const time = (edge: keyof typeof TIMES, label: string) => (
    <Select
      className="kivo-routing__time"
      aria-label={label}
      aria-describedby={slotReversed(slot) ? problem : undefined}
      showSearch
      status={slotReversed(slot) ? 'error' : ''}
      options={TIMES[edge].map((value) => ({ value, label: value }))}
      value={slot[edge]}
      onChange={(value: string) => change({ [edge]: value })}
    />
  )
  return (
    <Box>
      <div className="kivo-routing__days">
        <DayButtons days={slot.days} onChange={(days) => change({ days })} />
        <LinkButton onClick={() => change({ days: WEEKDAYS })}>Weekdays</LinkButton>
        <LinkButton onClick={() => change({ days: WEEKENDS })}>Weekends</LinkButton>
      </div>
      <Row>
        {time('start_time', 'Starts')} to {time('end_time', 'Ends')}
        <Select
          className="kivo-routing__mode"
          aria-label="What happens to calls"
          options={modes}
          value={slot.mode}
          onChange={(mode: CallFlowMode) => change({ mode })}
        />
        <ActionButton look="icon" aria-label="Delete time slot" onClick={onDelete}>
          <TrashIcon size={16} />
        </ActionButton>
      </Row>
      <ErrorLine id={problem}>{slotReversed(slot) && SLOT_REVERSED}</ErrorLine>
      {slot.mode === 'forward' && (
        <UsPhone label="Forward to" value={slot.forward_to} onChange={(forward_to) => change({ forward_to })} />
      )}
    </Box>
  )
}
