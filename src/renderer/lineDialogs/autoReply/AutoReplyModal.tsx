/*
 * Edits a line's automatic replies under one master switch and one cooldown: an acknowledgment, an
 * after-hours reply, custom rules and, for admins, an out-of-office reply. `readRules` fills gaps
 * from `emptyRules`, LineDialog holds the record, and each section passes its whole sub-object to
 * `change`, which takes top-level fields. On Save `refusalOf` names the first problem; if there is
 * none, the time zone is saved before the rules wherever the line keeps hours of its own.
 */
import './autoReply.css'
import { Switch } from 'antd'
import type { ReactNode } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { Box, ControlRow, MasterSwitch, Row, type SwitchProps } from '#renderer/lineDialogs/FormParts.tsx'
import { autoTextNote, LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { CooldownRow, DayButtons, Moment, TimeField } from '#renderer/lineDialogs/TimeFields.tsx'
import { useLineZone } from '#renderer/lineDialogs/useLineZone.ts'
import { ZoneNote } from '#renderer/lineDialogs/ZoneNote.tsx'
import {
  DEFAULT_COOLDOWN_MINUTES,
  DEFAULT_REPLIES,
  isWordless,
  WORDLESS,
  type AutoReplyRules,
  type HourSlot,
} from '#shared/lines/lineSettings.ts'
import { DAY_KEYS } from '#shared/lines/practiceHours.ts'
import { recordOf } from '#shared/values/read.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'

import { CustomRules } from './CustomRules.tsx'
import { ReplyField } from './ReplyField.tsx'

/**
 * The first five keys, which are the working days only as long as DAY_KEYS starts with Monday.
 */
const WEEKDAYS = DAY_KEYS.slice(0, 5)

/**
 * What a line with nothing stored starts from. The out-of-office message is empty here, because
 * its default text is filled in when that section is switched on.
 */
const emptyRules: AutoReplyRules = {
  enabled: false,
  acknowledgment: { enabled: false, message: DEFAULT_REPLIES.every },
  after_hours: {
    enabled: false,
    message: DEFAULT_REPLIES.closed,
    // A line without hours of its own follows the practice's, which only the practice build has.
    schedule: kivoConfig.practiceScope ? [] : [{ days: WEEKDAYS, start_time: '09:00', end_time: '17:00' }],
  },
  out_of_office: { enabled: false, message: '', starts_at: '', ends_at: '' },
  custom_rules: [],
  cooldown_minutes: DEFAULT_COOLDOWN_MINUTES,
}

/** Fields that this dialog doesn't know go back as they came. */
async function readRules(lineId: string): Promise<AutoReplyRules> {
  const stored = Object.entries(recordOf(await window.kivo.lines.getAutoReply(lineId)))
  // Nulls are dropped first, since they would overwrite a default: a stored `cooldown_minutes` of
  // null leaves DEFAULT_COOLDOWN_MINUTES in place. The merge is one level deep, so a stored
  // `after_hours` replaces the default one whole, schedule included.
  const rules = { ...emptyRules, ...Object.fromEntries(stored.filter(([, value]) => value !== null)) }
  const away = rules.out_of_office
  // An absence that is over says nothing to anybody, so it counts as switched off.
  return { ...rules, out_of_office: { ...away, enabled: away.enabled && !isOver(away) } }
}

const NEVER_OPEN = 'Choose the days on which you’re open. Without any, the after-hours reply answers every text.'

/**
 * Comparing text works because zero-padded "HH:MM" sorts by time: "17:00" comes after "09:00".
 * Equal times count as reversed, and so do hours that run past midnight, such as 22:00 to 06:00.
 */
const slotReversed = (slot: HourSlot) => slot.end_time <= slot.start_time
type Away = AutoReplyRules['out_of_office']

/**
 * An empty date parses to NaN, and every comparison with NaN is false. A period that lacks a date
 * is therefore not reversed, and without an end it isn't over either. Equal moments do count as
 * reversed.
 */
const isReversed = ({ starts_at, ends_at }: Away) => Date.parse(ends_at) <= Date.parse(starts_at)
const isOver = ({ ends_at }: Away) => Date.parse(ends_at) <= Date.now()

/** What keeps the reply from being sent, or from making sense. */
function awayProblem(away: Away): string | null {
  if (!away.enabled) return null
  if (!away.message.trim()) return 'Write what clients read while you’re out of the office.'
  // Must come before the two checks below, which would let a missing date through.
  if (!away.starts_at || !away.ends_at) return 'Choose when you leave and when you’re back.'
  if (isReversed(away)) return 'The out-of-office period ends before it starts.'
  // `readRules` switches off an absence that is over, so this is met when one is switched on again
  // with its old dates, or when it runs out while the dialog is open.
  return isOver(away) ? 'The out-of-office period is over. Choose new dates.' : null
}

/**
 * Gives the first problem only, or null when the rules can be saved. With the master switch off
 * nothing is checked, so a half-written reply can't keep anyone from turning the whole thing off.
 */
function refusalOf(rules: AutoReplyRules, admin: boolean) {
  const { enabled, acknowledgment, after_hours: closed, out_of_office: away, custom_rules } = rules
  if (!enabled) return null
  // Only the first slot is checked for its times, as it is the one that the form lets the user
  // edit.
  const [slot] = closed.schedule ?? []
  if (closed.enabled && slot && slotReversed(slot)) return 'The business hours end before they start.'
  // Days are looked for in every slot: if the first has none but a later one has a day, the line
  // does open and this passes. The test of `slot` is needed because `every` is true for an empty
  // schedule, which would then be refused.
  if (closed.enabled && slot && closed.schedule?.every(({ days }) => days.length === 0)) return NEVER_OPEN
  // The out-of-office message isn't in this list, since `awayProblem` checks it with its own
  // wording.
  if ([acknowledgment, closed, ...custom_rules].some(isWordless)) return WORDLESS
  // Anyone but an admin doesn't see the out-of-office section and couldn't put a problem there
  // right, so it must not block their save.
  return admin ? awayProblem(away) : null
}

/** Hours of a line's own. The practice build's lines follow the practice's. */
const hasHours = ({ after_hours: closed }: AutoReplyRules) =>
  !kivoConfig.practiceScope && closed.enabled && !!closed.schedule?.length

export function AutoReplyModal({ admin, ...props }: LineModalProps & { admin: boolean }) {
  const { id } = props.line
  const zone = useLineZone(id)
  return (
    <LineDialog
      {...props}
      title="Auto-Reply"
      width={600}
      savedText="Auto-reply settings saved"
      failure="Failed to save auto-reply settings"
      read={() => readRules(id)}
      refusalOf={(rules) => refusalOf(rules, admin)}
      write={async (rules) => {
        // The zone is awaited first: if saving it throws, the rules aren't sent, so no hours are
        // stored beside a zone that didn't get through.
        if (hasHours(rules)) await zone.save()
        return window.kivo.lines.updateAutoReply(id, rules)
      }}
    >
      {(rules, change) => (
        <>
          <MasterSwitch
            title="Auto-Replies"
            note={autoTextNote(props.line, 'Automatically respond to incoming messages')}
            checked={rules.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          {rules.enabled && <Replies rules={rules} change={change} admin={admin} zone={zone.zone} />}
        </>
      )}
    </LineDialog>
  )
}

interface RepliesProps {
  rules: AutoReplyRules
  change: (fields: Partial<AutoReplyRules>) => void
  admin: boolean
  zone: string | null
}

function Replies({ rules, change, admin, zone }: RepliesProps) {
  const { acknowledgment: every, after_hours: closed, out_of_office: away } = rules
  // Later slots aren't shown, but are put back behind the first on each change of hours, so they
  // survive a save. An empty schedule leaves `slot` undefined, and then no hours are offered.
  const [slot, ...laterSlots] = closed.schedule ?? []
  // Builds on the absence as it was last rendered. Two calls in one event would both start from
  // the same `away`, and the second would bring back the old value of what the first changed. That
  // is why the switch passes `enabled` and `message` together.
  const changeAway = (fields: Partial<typeof away>) => change({ out_of_office: { ...away, ...fields } })
  return (
    <>
      <CooldownRow
        label="Don't reply more than once every"
        tip="Prevents sending multiple auto-replies to the same person in a short period"
        minutes={rules.cooldown_minutes}
        onChange={(cooldown_minutes) => change({ cooldown_minutes })}
      />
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
        {hasHours(rules) && <ZoneNote zone={zone} />}
      </ReplySection>
      {admin && (
        <ReplySection
          title="Out of Office"
          note="Time-bounded override (takes priority)"
          checked={away.enabled}
          // It goes out in place of the other replies, which name the crisis line.
          onChange={(enabled) => changeAway({ enabled, message: away.message || DEFAULT_REPLIES.away })}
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
          <ErrorLine>{isReversed(away) && 'This ends before it starts.'}</ErrorLine>
        </ReplySection>
      )}
      <CustomRules rules={rules.custom_rules} onChange={(custom_rules) => change({ custom_rules })} />
    </>
  )
}

/**
 * The fields are mounted only while the section is on. What was typed is kept in the rules, so it
 * is there again when the section is switched back on.
 */
const ReplySection = ({ title, note, checked, onChange, children }: SwitchProps & { children: ReactNode }) => (
  <Box on={checked}>
    <ControlRow title={title} note={note}>
      <Switch size="small" aria-label={title} checked={checked} onChange={(on) => onChange(on)} />
    </ControlRow>
    {checked && children}
  </Box>
)

/**
 * Each edit hands back a whole slot. A cleared time is reported as its `whenEmpty` value: clearing
 * "Opens" stores 09:00 although the field looks blank. Of the two errors, reversed hours are shown
 * before missing days.
 */
function BusinessHours({ slot, onChange }: { slot: HourSlot; onChange: (slot: HourSlot) => void }) {
  return (
    <Labelled label="Business hours (reply sent outside these times)">
      <DayButtons days={slot.days} onChange={(days) => onChange({ ...slot, days })} />
      <Row>
        <TimeField
          label="Opens"
          value={slot.start_time}
          whenEmpty="09:00"
          onChange={(start_time) => onChange({ ...slot, start_time })}
        />
        to
        <TimeField
          label="Closes"
          value={slot.end_time}
          whenEmpty="17:00"
          onChange={(end_time) => onChange({ ...slot, end_time })}
        />
      </Row>
      <ErrorLine>
        {slotReversed(slot) ? 'These hours end before they start.' : slot.days.length === 0 && NEVER_OPEN}
      </ErrorLine>
    </Labelled>
  )
}
