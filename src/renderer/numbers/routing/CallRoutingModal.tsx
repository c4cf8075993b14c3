/*
 * Shows and edits how calls to a line are handled: a default mode, a weekly schedule and, for
 * admins, a temporary forward. The stored rule is read through routingOf into a Routing, which the
 * controls change by partial fields, and ruleOf turns it back into a rule on saving. Banners,
 * hints and tags are derived from that same Routing, so they follow edits that aren't saved yet.
 */
import { useState, type ReactNode } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'

import './routing.css'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { useLineZone } from '#renderer/lineDialogs/useLineZone.ts'
import { ZoneNote } from '#renderer/lineDialogs/ZoneNote.tsx'
import { hasLinkedPhone } from '#renderer/lines/useThisComputer.ts'
import { Tiles } from '#renderer/numbers/Tiles.tsx'
import { UsPhone } from '#renderer/numbers/UsPhone.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import { sidesOf, type ForwardingRule, type Route } from '#shared/lines/lineRouting.ts'
import { aiSilence } from '#shared/practice/receptionist.ts'
import { apptInZone } from '#shared/time/day.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { dots, plural } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import {
  AiIcon,
  ChevronDownIcon,
  ChevronUpIcon,
  DevicesIcon,
  MonitorIcon,
  PhoneForwardedIcon,
  PhoneIcon,
  SmartphoneIcon,
  VoicemailIcon,
} from '#ui/icons/icons.ts'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { forwardState, modesOf, refusalOf, routingOf, ruleOf, type Routing } from './routingRule.ts'
import { TemporaryForwardEditor } from './TemporaryForwardEditor.tsx'
import { WeeklySchedule } from './WeeklySchedule.tsx'

const MODE_OPTIONS = [
  { value: 'ring', label: 'Ring on device', description: 'Your computer or phone will ring', icon: PhoneIcon },
  { value: 'voicemail', label: 'Voicemail', description: 'Caller leaves a message', icon: VoicemailIcon },
  { value: 'forward', label: 'Forward', description: 'Redirect to another number', icon: PhoneForwardedIcon },
  { value: 'ai', label: 'AI Receptionist', description: 'AI answers the call', icon: AiIcon },
] as const
const RING_TARGET_OPTIONS = [
  { value: 'mobile', label: 'Phone only', description: 'Your mobile phone rings', icon: SmartphoneIcon },
  { value: 'desktop', label: 'Desktop only', description: 'This computer rings', icon: MonitorIcon },
  { value: 'both', label: 'Both', description: 'Phone + desktop ring', icon: DevicesIcon },
] as const

/**
 * The schedule's select needs only value and label. Deriving them from MODE_OPTIONS keeps both
 * places offering the same modes in the same order.
 */
const modeLabels = MODE_OPTIONS.map(({ value, label }) => ({ value, label }))

export interface CallRoutingModalProps extends LineModalProps {
  admin: boolean
  /** Opens the set-up of the line's AI receptionist. */
  onSetUpAi: () => void
}

/**
 * Choosing a default mode or editing the schedule also sets practice_hours to null, which ends
 * following the practice's hours. Until then no default tile is selected, because default_mode
 * isn't what applies. Choosing any mode but 'forward' also empties default_forward_to, so no
 * number stays behind a hidden field.
 */
export function CallRoutingModal({ admin, onSetUpAi, ...props }: CallRoutingModalProps) {
  const { id } = props.line
  const zone = useLineZone(id)
  const phone = useLoad({ key: ['numbers', 'phoneLinked', id], load: () => hasLinkedPhone(id) })
  // Null means that it isn't known whether a phone is linked, and is kept apart from false. Only a
  // definite false replaces the "Ring on" tiles with the hint about linking a phone; while the
  // answer is loading, the tiles are shown.
  const phoneLinked = phone.data ?? null
  return (
    <LineDialog
      {...props}
      title="Call Routing"
      width={600}
      savedText="Call routing updated"
      failure="Failed to update call routing"
      read={async () => routingOf(await window.kivo.lines.getForwarding(id))}
      refusalOf={(routing) => refusalOf(routing, Date.now())}
      write={async (routing) => {
        // The times of the slots need a time zone to mean anything, so the zone is saved before
        // the rule that depends on it. If this save throws, the rule isn't sent. Without slots the
        // line's zone is left alone.
        if (routing.schedule.length > 0) await zone.save()
        const rule = mapNewest(routing, (newest) => ruleOf(newest, phoneLinked))
        return window.kivo.lines.updateForwarding(id, rule)
      }}
    >
      {(routing, change) => (
        <>
          <ActiveForward routing={routing} />
          {routing.practice_hours && <PracticeHoursNote rule={routing.practice_hours} />}
          <Labelled label="Default Mode">
            <Hint>How calls are handled when no schedule rule applies.</Hint>
            <Tiles
              aria-label="Default mode"
              tiles={MODE_OPTIONS}
              value={routing.practice_hours ? null : routing.default_mode}
              onChange={(mode) =>
                change({
                  default_mode: mode,
                  practice_hours: null,
                  ...(mode !== 'forward' && { default_forward_to: '' }),
                })
              }
            />
          </Labelled>
          <AiWarning lineId={id} routing={routing} admin={admin} onSetUp={onSetUpAi} />
          {rings(routing) && phoneLinked === false && (
            <Hint>
              Calls ring on your computer. Link a phone to this line (Lines → Phone) to choose where calls ring.
            </Hint>
          )}
          {rings(routing) && phoneLinked !== false && (
            <Labelled label="Ring on">
              <Tiles
                aria-label="Ring on"
                columns={3}
                tiles={RING_TARGET_OPTIONS}
                value={routing.ring_targets}
                onChange={(ring_targets) => change({ ring_targets })}
              />
            </Labelled>
          )}
          {!routing.practice_hours && routing.default_mode === 'forward' && (
            <UsPhone
              label="Forward to"
              value={routing.default_forward_to}
              onChange={(default_forward_to) => change({ default_forward_to })}
            />
          )}
          <Section
            title="Weekly Schedule"
            tag={routing.schedule.length > 0 && <StatusTag>{plural(routing.schedule.length, 'rule')}</StatusTag>}
            startsOpen={routing.schedule.length > 0}
          >
            <ZoneNote zone={zone.zone} />
            {routing.schedule.length > 0 && (
              <Hint>
                The after-hours reply, online booking and the hours that the AI receptionist tells callers don’t follow
                this schedule.
              </Hint>
            )}
            <WeeklySchedule
              slots={routing.schedule}
              modes={modeLabels}
              onChange={(schedule) => change({ schedule, practice_hours: null })}
            />
          </Section>
          {admin && (
            <Section
              title="Temporary Forward"
              tag={routing.temporary_forward && <ForwardTag routing={routing} />}
              startsOpen={routing.temporary_forward !== null}
            >
              <TemporaryForwardEditor
                forward={routing.temporary_forward}
                onChange={(temporary_forward) => change({ temporary_forward })}
              />
            </Section>
          )}
        </>
      )}
    </LineDialog>
  )
}

/**
 * Asks modesOf instead of looking at default_mode alone, since a slot can ring while the default
 * is voicemail.
 */
const rings = (routing: Routing) => modesOf(routing).includes('ring')

/**
 * Gives the verb part of a sentence that begins with "calls" or "they", so each result has to read
 * on from there, as in "they go to voicemail". A mode that isn't 'ring', 'forward' or 'ai' reads
 * as voicemail.
 */
function callsGo({ mode, forwardTo }: Route): string {
  if (mode === 'ring') return 'ring'
  if (mode === 'forward') return `are forwarded to ${formatPhone(forwardTo)}`
  return mode === 'ai' ? 'go to the AI Receptionist' : 'go to voicemail'
}

/** Colleagues with the practice build can choose this; here it can only be left. */
function PracticeHoursNote({ rule }: { rule: ForwardingRule }) {
  // With 'ring' for the open side and 'voicemail' for the closed one, the note reads "While you’re
  // open, calls ring. While you’re closed, they go to voicemail."
  const { open, closed } = sidesOf(rule)
  return (
    <Banner tone="info" title="This line follows your practice’s hours">
      While you’re open, calls {callsGo(open)}. While you’re closed, they {callsGo(closed)}. A mode or time slot that
      you choose below replaces this.
    </Banner>
  )
}

/**
 * Shown only while the forward has a number and its state is 'active' at the current time, so a
 * scheduled or expired one gives no banner.
 */
function ActiveForward({ routing: { temporary_forward: away } }: { routing: Routing }) {
  // The end is told on the practice's clock, while the weekly schedule goes by the line's own zone
  // from useLineZone.
  const zone = usePracticeZone()
  const now = useNow().getTime()
  if (!away?.forward_to || forwardState(away, now) !== 'active') return null
  const { forward_to, forward_to_name, ends_at } = away
  // An empty name makes the inner expression an empty string, so the brackets disappear with it;
  // "Dr. Rivera" adds " (Dr. Rivera)" after the number.
  const to = `${formatPhone(forward_to)}${forward_to_name && ` (${forward_to_name})`}`
  const end = Date.parse(ends_at)
  return (
    <Banner title="Temporary forward active">
      {dots(`Calls forwarded to ${to}`, `ends ${apptInZone(end, zone)}`)}
    </Banner>
  )
}

/**
 * Has to hold a label for each state that forwardState can return, since ForwardTag looks the
 * state up here.
 */
const FORWARD_TAGS = { active: 'Active', scheduled: 'Scheduled', expired: 'Expired' }

function ForwardTag({ routing: { temporary_forward: away } }: { routing: Routing }) {
  const now = useNow().getTime()
  // Stays null without a forward, and then no tag is rendered. Unlike the banner, the tag doesn't
  // ask for a number, so a forward that is still being filled in can already show its state.
  const state = away && forwardState(away, now)
  return state && <StatusTag tone={state === 'active' ? 'attention' : 'neutral'}>{FORWARD_TAGS[state]}</StatusTag>
}

interface AiWarningProps {
  lineId: string
  routing: Routing
  admin: boolean
  onSetUp: () => void
}

/** An AI receptionist that was never set up, or is turned off, answers nobody. */
function AiWarning({ lineId, routing, admin, onSetUp }: AiWarningProps) {
  const usesAi = modesOf(routing).includes('ai')
  // The AI settings are requested only if some mode in use is 'ai'. As `routing` holds the current
  // edits, choosing the AI tile is enough to start the load.
  const { data: silence } = useLoad({
    key: ['numbers', 'aiSilence', lineId],
    enabled: usesAi,
    load: async () => aiSilence(await window.kivo.lines.getAiAssistant(lineId)),
  })
  // An undefined `silence` covers a load that is still running, so the warning waits for a
  // definite answer instead of flashing up first.
  if (!usesAi || !silence) return null
  // 'off' has its own text; any other reason is told as a receptionist that isn't set up yet.
  if (silence === 'off') {
    // For somebody who isn't an admin `action` is false, and the text says whom to ask instead.
    return (
      <Banner action={admin && 'Open the AI Receptionist'} onAction={onSetUp}>
        The AI Receptionist is turned off for this line, so these calls go to voicemail.
        {!admin && ' Ask your practice owner or an admin to turn it on.'}
      </Banner>
    )
  }
  return (
    <Banner action={admin && 'Set up the AI Receptionist'} onAction={onSetUp}>
      The AI Receptionist isn't set up for this line yet, so these calls go to voicemail.{' '}
      {admin
        ? 'Setting it up takes a minute: its greeting and what it can tell callers.'
        : 'Ask your practice owner or an admin to set it up.'}
    </Banner>
  )
}

interface SectionProps {
  title: string
  tag: ReactNode
  startsOpen: boolean
  children: ReactNode
}

function Section({ title, tag, startsOpen, children }: SectionProps) {
  // startsOpen sets only the first state. Adding the first slot or deleting the last one later
  // neither opens nor closes the section. Closing it unmounts the children, but the edits are
  // kept, because they live in the Routing and not in the fields.
  const [open, setOpen] = useState(startsOpen)
  return (
    <>
      <button type="button" className="kivo-routing__section" aria-expanded={open} onClick={() => setOpen(!open)}>
        <ControlRow title={title}>
          {tag}
          {open ? <ChevronUpIcon size={16} /> : <ChevronDownIcon size={16} />}
        </ControlRow>
      </button>
      {open && children}
    </>
  )
}
