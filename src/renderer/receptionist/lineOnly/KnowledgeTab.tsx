/*
 * Edits what the receptionist knows of the practice. An edit rebuilds the whole `knowledge_base`
 * and hands it to `change`. The hours live twice: as the picker's days and times, which the parent
 * holds and this tab shows, and as text in the record, which is written anew from the picker each
 * time it changes.
 */
import './assistant.css'
import { Input, Select } from 'antd'

import { formatHoursString, type DayHours } from '#renderer/receptionist/hoursString.ts'
import type { LineKnowledge } from '#shared/practice/receptionist.ts'
import { Field, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { TextField } from '#ui/panel/PanelFields.tsx'

import { knowledgeOf, type TabProps } from './assistantRecord.ts'
import { INSURERS, SERVICES } from './suggestions.ts'

const TEXT_MAX = 5000

/**
 * Two days share the label T and two share S, so the buttons need the full name as their
 * `aria-label`. `day` is the value that the picked hours hold.
 */
const DAYS: readonly { day: string; label: string; name: string }[] = [
  { day: 'mon', label: 'M', name: 'Monday' },
  { day: 'tue', label: 'T', name: 'Tuesday' },
  { day: 'wed', label: 'W', name: 'Wednesday' },
  { day: 'thu', label: 'T', name: 'Thursday' },
  { day: 'fri', label: 'F', name: 'Friday' },
  { day: 'sat', label: 'S', name: 'Saturday' },
  { day: 'sun', label: 'S', name: 'Sunday' },
]

interface KnowledgeTabProps extends TabProps {
  hours: DayHours
  onHours: (hours: DayHours) => void
}

export function KnowledgeTab({ record, change, hours, onHours }: KnowledgeTabProps) {
  const knowledge = knowledgeOf(record)
  // `knowledge` is spread first, so that the fields not being edited, among them unknown ones that
  // `knowledgeOf` passes on, aren't lost.
  const set = (fields: Partial<LineKnowledge>) => change({ knowledge_base: { ...knowledge, ...fields } })

  // From empty hours, a click on M gives the day 'mon' with 09:00 and 17:00. If a start of 08:00
  // was typed before, the end stays empty, since the usual times come in only while both are
  // empty. Clearing a time doesn't bring them back, as `fields.days` is absent then.
  function pick(fields: Partial<DayHours>) {
    const picked = { ...hours, ...fields }
    // The first day brings the usual times, in sight and ready to be changed.
    if (fields.days && !picked.start && !picked.end) Object.assign(picked, { start: '09:00', end: '17:00' })
    // Both calls are needed: the first moves the picker, the second writes the text that gets
    // saved.
    onHours(picked)
    set({ hours: formatHoursString(picked) })
  }
  // A new day goes to the end, so the days stand in the order of clicking, not of the week.
  const toggle = (day: string) =>
    pick({ days: hours.days.includes(day) ? hours.days.filter((one) => one !== day) : [...hours.days, day] })

  // The `tags` mode also takes words that aren't among the options, so the lists are suggestions
  // and not a limit.
  const list = (label: string, field: 'services' | 'insurance_accepted', options: typeof SERVICES) => (
    <Field label={label}>
      {(control) => (
        <Select
          {...control}
          mode="tags"
          placeholder="Select or type..."
          options={options}
          value={knowledge[field]}
          onChange={(chosen) => set({ [field]: chosen })}
        />
      )}
    </Field>
  )

  return (
    <>
      <TextField
        label="Practice name"
        maxLength={TEXT_MAX}
        value={knowledge.practice_name}
        onChange={(practice_name) => set({ practice_name })}
      />
      <Labelled label="Hours">
        <div className="kivo-assistant__hours">
          {DAYS.map(({ day, label, name }) => (
            <button
              key={day}
              type="button"
              className="kivo-assistant__chip"
              aria-label={name}
              aria-pressed={hours.days.includes(day)}
              onClick={() => toggle(day)}
            >
              {label}
            </button>
          ))}
          <Input
            aria-label="From"
            placeholder="09:00"
            value={hours.start}
            onChange={({ target }) => pick({ start: target.value })}
          />
          to
          <Input
            aria-label="To"
            placeholder="17:00"
            value={hours.end}
            onChange={({ target }) => pick({ end: target.value })}
          />
        </div>
        <Hint>The AI tells callers these hours. Call routing and the after-hours reply don’t follow them.</Hint>
      </Labelled>
      {list('Services', 'services', SERVICES)}
      {list('Insurance accepted', 'insurance_accepted', INSURERS)}
      <TextField
        label="Additional info"
        lines={[2, 6]}
        maxLength={TEXT_MAX}
        placeholder="Anything else the AI should know..."
        value={knowledge.custom_info}
        onChange={(custom_info) => set({ custom_info })}
      />
    </>
  )
}
