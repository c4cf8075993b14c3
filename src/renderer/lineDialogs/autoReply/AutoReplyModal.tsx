import './autoReply.css'
import { Input, Select, Switch, Tooltip } from 'antd'
import type { ReactNode } from 'react'

import {
  Box,
  ControlRow,
  Group,
  MasterSwitch,
  Problem,
  Row,
  type SwitchProps,
} from '#renderer/lineDialogs/FormParts.tsx'
import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { dayOf, formatDate } from '#shared/day.ts'
import { DEFAULT_COOLDOWN_MINUTES, DEFAULT_REPLIES, type AutoReplyRules, type HourSlot } from '#shared/lineSettings.ts'
import { DAY_KEYS } from '#shared/practiceHours.ts'
import { recordOf } from '#shared/read.ts'
import { capitalize } from '#shared/words.ts'
import { InfoIcon } from '#ui/icons/icons.ts'

import { CustomRules } from './CustomRules.tsx'
import { ReplyField } from './ReplyField.tsx'

const WEEKDAYS = DAY_KEYS.slice(0, 5)
const COOLDOWNS = [
  { value: 15, label: '15 min' },
  { value: 30, label: '30 min' },
  { value: 60, label: '1 hour' },
  { value: 120, label: '2 hours' },
  { value: 240, label: '4 hours' },
  { value: 1440, label: '24 hours' },
]
const COOLDOWN_LABEL = "Don't reply more than once every"
const COOLDOWN_TIP = 'Prevents sending multiple auto-replies to the same person in a short period'

const emptyRules: AutoReplyRules = {
  enabled: false,
  acknowledgment: { enabled: false, message: DEFAULT_REPLIES.every },
  after_hours: {
    enabled: false,
    message: DEFAULT_REPLIES.closed,
    schedule: [{ days: WEEKDAYS, start_time: '09:00', end_time: '17:00' }],
  },
  out_of_office: { enabled: false, message: '', starts_at: '', ends_at: '' },
  custom_rules: [],
  cooldown_minutes: DEFAULT_COOLDOWN_MINUTES,
}

/** Fields that this dialog doesn't know go back as they came. */
async function readRules(lineId: string): Promise<AutoReplyRules> {
  const stored = Object.entries(recordOf(await window.kivo.lines.getAutoReply(lineId)))
  return { ...emptyRules, ...Object.fromEntries(stored.filter(([, value]) => value !== null)) }
}

const slotReversed = (slot: HourSlot) => slot.end_time <= slot.start_time
const awayReversed = (away: AutoReplyRules['out_of_office']) => Date.parse(away.ends_at) <= Date.parse(away.starts_at)

function refusalOf({ enabled, after_hours: closed, out_of_office: away }: AutoReplyRules, admin: boolean) {
  if (!enabled) return null
  const [slot] = closed.schedule ?? []
  if (closed.enabled && slot && slotReversed(slot)) return 'The business hours end before they start.'
  return admin && away.enabled && awayReversed(away) ? 'The out-of-office period ends before it starts.' : null
}

export function AutoReplyModal({ admin, ...props }: LineModalProps & { admin: boolean }) {
  return (
    <LineDialog
      {...props}
      title="Auto-Reply"
      width={600}
      savedText="Auto-reply settings saved"
      failure="Failed to save auto-reply settings"
      read={() => readRules(props.line.id)}
      refusalOf={(rules) => refusalOf(rules, admin)}
      write={(rules) => window.kivo.lines.updateAutoReply(props.line.id, rules)}
    >
      {(rules, change) => (
        <>
          <MasterSwitch
            title="Auto-Replies"
            note="Automatically respond to incoming messages"
            checked={rules.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          {rules.enabled && <Replies rules={rules} change={change} admin={admin} />}
        </>
      )}
    </LineDialog>
  )
}

interface RepliesProps {
  rules: AutoReplyRules
  change: (fields: Partial<AutoReplyRules>) => void
  admin: boolean
}

function Replies({ rules, change, admin }: RepliesProps) {
  const { acknowledgment: every, after_hours: closed, out_of_office: away } = rules
  const [slot, ...laterSlots] = closed.schedule ?? []
  const changeAway = (fields: Partial<typeof away>) => change({ out_of_office: { ...away, ...fields } })
  return (
    <>
      <Row>
        {COOLDOWN_LABEL}
        <Select
          aria-label={COOLDOWN_LABEL}
          popupMatchSelectWidth={false}
          options={COOLDOWNS}
          value={rules.cooldown_minutes}
          onChange={(cooldown_minutes) => change({ cooldown_minutes })}
        />
        <Tooltip title={COOLDOWN_TIP} trigger={['hover', 'focus']}>
          <button type="button" className="kivo-btn-icon" aria-label={COOLDOWN_TIP}>
            <InfoIcon size={16} />
          </button>
        </Tooltip>
      </Row>
      <ReplySection
        title="Instant Acknowledgment"
        note="Replies to every new message"
        checked={every.enabled}
        onChange={(enabled) => change({ acknowledgment: { ...every, enabled } })}
      >
        <ReplyField
          label="Acknowledgment message"
          placeholder="Thank you for your message..."
          value={every.message}
          onChange={(message) => change({ acknowledgment: { ...every, message } })}
        />
      </ReplySection>
      <ReplySection
        title="After-Hours Reply"
        note="Sent outside business hours"
        checked={closed.enabled}
        onChange={(enabled) => change({ after_hours: { ...closed, enabled } })}
      >
        <ReplyField
          label="After-hours message"
          placeholder="Our office is currently closed..."
          value={closed.message}
          onChange={(message) => change({ after_hours: { ...closed, message } })}
        />
        {slot && (
          <BusinessHours
            slot={slot}
            onChange={(next) => change({ after_hours: { ...closed, schedule: [next, ...laterSlots] } })}
          />
        )}
      </ReplySection>
      {admin && (
        <ReplySection
          title="Out of Office"
          note="Time-bounded override (takes priority)"
          checked={away.enabled}
          onChange={(enabled) => changeAway({ enabled })}
        >
          <ReplyField
            label="Out-of-office message"
            placeholder="Dr. Rivera is out of the office until March 9..."
            value={away.message}
            onChange={(message) => changeAway({ message })}
          />
          <Row>
            <Moment label="Starts" value={away.starts_at} onChange={(starts_at) => changeAway({ starts_at })} />
            <Moment label="Ends" value={away.ends_at} onChange={(ends_at) => changeAway({ ends_at })} />
          </Row>
          <Problem>{awayReversed(away) && 'This ends before it starts.'}</Problem>
        </ReplySection>
      )}
      <CustomRules rules={rules.custom_rules} onChange={(custom_rules) => change({ custom_rules })} />
    </>
  )
}

const ReplySection = ({ title, note, checked, onChange, children }: SwitchProps & { children: ReactNode }) => (
  <Box on={checked}>
    <ControlRow title={title} note={note}>
      <Switch size="small" aria-label={title} checked={checked} onChange={(on) => onChange(on)} />
    </ControlRow>
    {checked && children}
  </Box>
)

function BusinessHours({ slot, onChange }: { slot: HourSlot; onChange: (slot: HourSlot) => void }) {
  const toggled = (day: string) =>
    slot.days.includes(day) ? slot.days.filter((one) => one !== day) : [...slot.days, day]
  // Uncontrolled, because a time that is half typed reads as empty.
  const timeField = (field: 'start_time' | 'end_time', label: string, whenEmpty: string) => (
    <Input
      type="time"
      step={15 * 60}
      className="kivo-auto-reply__time"
      aria-label={label}
      defaultValue={slot[field]}
      onChange={({ target }) => onChange({ ...slot, [field]: target.value || whenEmpty })}
    />
  )
  return (
    <Group label="Business hours (reply sent outside these times)">
      <Row>
        {DAY_KEYS.map((day) => (
          <button
            key={day}
            type="button"
            className="kivo-auto-reply__day"
            aria-label={capitalize(day)}
            aria-pressed={slot.days.includes(day)}
            onClick={() => onChange({ ...slot, days: toggled(day) })}
          >
            {day.charAt(0).toUpperCase()}
          </button>
        ))}
      </Row>
      <Row>
        {timeField('start_time', 'Opens', '09:00')} to {timeField('end_time', 'Closes', '17:00')}
      </Row>
      <Problem>{slotReversed(slot) && 'These hours end before they start.'}</Problem>
    </Group>
  )
}

/** A date and time on this computer's clock, stored as ISO 8601 or empty. */
function Moment({ label, value, onChange }: { label: string; value: string; onChange: (iso: string) => void }) {
  const at = Date.parse(value)
  return (
    <Group label={label}>
      <Input
        type="datetime-local"
        aria-label={label}
        defaultValue={at ? `${dayOf(at)}T${formatDate(at, 'clock24')}` : ''}
        onChange={({ target }) => onChange(new Date(target.value).toJSON() ?? '')}
      />
    </Group>
  )
}
