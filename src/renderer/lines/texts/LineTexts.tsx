/*
 * Shows whether a line can text and lists its automatic replies, with a switch and editable words
 * where a reply has them. Two stored sets of rules, one for missed calls and one for incoming
 * texts, are each turned into plain `Reply` rows, which are then drawn alike. Switches and the
 * message editor call the `change` function of the set the row came from. Rows without a simple
 * message open the full editor instead, and the text rules are reloaded when that reports a
 * change.
 */
import { Select, Switch } from 'antd'
import { useState } from 'react'

import './lineTexts.css'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { navigateTo, TEXTING_PATH } from '#renderer/frame/shell/navigation.ts'
import { AutoReplyModal } from '#renderer/lineDialogs/autoReply/AutoReplyModal.tsx'
import { isTextingHeldUp, TEXTING_HELD_UP } from '#renderer/porting/portStages.ts'
import { useTransfers } from '#renderer/porting/useTransfers.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { canTextFrom, type ServerLine } from '#shared/lines/lines.ts'
import {
  DEFAULT_AFTER_HOURS_TEXT,
  DEFAULT_COOLDOWN_MINUTES,
  DEFAULT_REPLIES,
  type AutoReplyRules,
  withQuietWords,
  type MissedCallText,
} from '#shared/lines/lineSettings.ts'
import { dayOf, formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { CheckCircleIcon, ClockIcon, MessageOffIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import { MessageEditor, type EditedMessage } from './MessageEditor.tsx'
import { useAutoReply, useMissedCallText } from './useReplies.ts'

/**
 * Keyed by minutes, with labels that finish the sentence "at most one automatic reply every …".
 * That is why 1440, which is 24 × 60, reads "day" and not "1 day". A stored value outside the
 * list, such as 30, is shown as "30 minutes".
 */
const COOLDOWNS = new Map([
  [15, '15 minutes'],
  [60, '1 hour'],
  [240, '4 hours'],
  [1440, 'day'],
])

export interface LineTextsProps {
  line: ServerLine
  /** The practice has saved no hours. */
  hoursNotSet: boolean
  admin: boolean
}

/**
 * One row, ready to draw. `title` is also the React key, so it must differ between rows.
 */
interface Reply {
  title: string
  text: string
  /** Names the row's button, where the title alone would be unclear. */
  name?: string
  /** Without one, the row opens the full editor. */
  message?: EditedMessage
  /**
   * Without one, the row has no switch. `disabled` adds to the rule that only admins can use the
   * switches and can't lift it.
   */
  toggle?: { checked: boolean; disabled?: boolean; onChange: (on: boolean) => void }
}

/**
 * Gives one or two rows. `change` takes only the fields to alter, so saving words leaves the
 * switch as it is.
 */
function missedCallReplies(missed: MissedCallText, change: (fields: Partial<MissedCallText>) => void): Reply[] {
  const message = missed.message || DEFAULT_REPLIES.missed
  // Trimmed before the fallback, so a stored message of only spaces also shows the default words.
  const quiet = missed.after_hours_message?.trim() || DEFAULT_AFTER_HOURS_TEXT
  const textBack: Reply = {
    title: 'Text back missed calls',
    text: `“${message}”`,
    message: { text: message, save: (text) => change({ message: text }) },
    toggle: {
      checked: missed.enabled,
      // Passes the whole set on with `message` filled in, so that turning the reply on uses the
      // words the row shows, even when they were only the default.
      onChange: (enabled) => change(withQuietWords({ ...missed, enabled, message })),
    },
  }
  const duringQuietHours: Reply = {
    title: 'During quiet hours',
    name: 'Missed calls during quiet hours',
    text: `Sent instead, right away · “${quiet}”`,
    message: {
      text: quiet,
      note: '{practice} becomes your practice’s name.',
      // Stores '' when the text equals the default. The fallback above turns '' back into the
      // default words, so the row looks the same.
      save: (text) => change({ after_hours_message: text === DEFAULT_AFTER_HOURS_TEXT ? '' : text }),
    },
  }
  // The quiet hours row is tied to the first switch: with missed call texts off, it isn't listed.
  return missed.enabled ? [textBack, duringQuietHours] : [textBack]
}

interface Away {
  /** "Dec 24, 2026–Jan 2" on the practice's clock. */
  dates: string
  /** Nobody gets the message any more, although it is turned on. */
  isOver: boolean
}

/**
 * Puts the away dates into words and tells whether they have passed, both measured against `now`.
 */
function awayOf({ starts_at, ends_at }: AutoReplyRules['out_of_office'], now: number, zone: string | null): Away {
  const thisYear = dayOf(now, zone ?? undefined).slice(0, 4)
  // Each end gets a year only if it isn't the current one. Seen in 2026, a trip from Dec 24 to Jan
  // 2 names 2027 at its end only; seen in 2027, it names 2026 at its start only.
  const [start, end] = [starts_at, ends_at].map((iso) => {
    const at = Date.parse(iso)
    const isOtherYear = !dayOf(at, zone ?? undefined).startsWith(thisYear)
    return formatDate(at, isOtherYear ? 'date' : 'monthDay', zone ?? undefined)
  })
  // An end equal to `now` already counts as over. An end that can't be parsed gives NaN, and since
  // NaN <= `now` is false, it doesn't count as over.
  return { dates: end ? `${start}–${end}` : `from ${start}`, isOver: Date.parse(ends_at) <= now }
}

/**
 * Builds the four rows for incoming texts from rules that may be partly missing. `onEditDates` is
 * called in place of a save when the away dates have passed.
 */
function textReplies(
  rules: Partial<AutoReplyRules>,
  change: (fields: Partial<AutoReplyRules>) => void,
  hoursNotSet: boolean,
  awayDates: Away | null,
  onEditDates: () => void,
): Reply[] {
  const { after_hours, acknowledgment, out_of_office: away } = rules
  // Nothing is sent while the master switch is off, so nothing shows as on. Any switch here turns it on.
  const master = rules.enabled === true
  // Filled in completely because a save sends the whole `after_hours` object. Sending only the new
  // message would leave out the switch and the schedule.
  const closed = {
    enabled: !!after_hours?.enabled,
    message: after_hours?.message || DEFAULT_REPLIES.closed,
    schedule: after_hours?.schedule ?? [],
  }
  const every = { enabled: !!acknowledgment?.enabled, message: acknowledgment?.message || DEFAULT_REPLIES.every }
  const practiceHours = hoursNotSet ? 'Set your practice’s hours first' : 'Uses your practice’s hours'
  const isOver = awayDates?.isOver === true
  // On needs three things: the master switch, the message's own switch and dates that aren't over.
  // A message still enabled after its end therefore shows as off.
  const isAway = master && !!away?.enabled && !isOver
  // Undefined when there are no custom rules. The row treats that like 0 and says "none yet".
  const keywords = rules.custom_rules?.filter(({ trigger }) => trigger === 'keyword').length
  return [
    {
      title: 'Reply when you’re closed',
      text: dots(closed.schedule.length > 0 ? 'Uses this line’s own hours' : practiceHours, `“${closed.message}”`),
      message: { text: closed.message, save: (message) => change({ after_hours: { ...closed, message } }) },
      toggle: {
        checked: master && closed.enabled,
        // Sends the master switch along, since this one can't show as on without it. When turning
        // off, the master is already on, so `enabled: true` changes nothing there.
        onChange: (enabled) => change({ enabled: true, after_hours: { ...closed, enabled } }),
      },
    },
    {
      title: 'Reply to every new text',
      text: `“${every.message}”`,
      message: { text: every.message, save: (message) => change({ acknowledgment: { ...every, message } }) },
      toggle: {
        checked: master && every.enabled,
        onChange: (enabled) => change({ enabled: true, acknowledgment: { ...every, enabled } }),
      },
    },
    {
      title: 'Away message',
      text: dots(
        'For set dates, like a vacation',
        (isAway || isOver) && awayDates ? awayDates.dates : 'not set up',
        isOver && 'these dates are over',
      ),
      toggle: {
        checked: isAway,
        disabled: !away?.starts_at && !isAway,
        // Once the dates are over, flipping the switch saves nothing and opens the full editor,
        // where new dates can be set. Otherwise the stored dates and words are kept and only the
        // switch changes. Without a start date the switch is disabled, unless the message is
        // already on.
        onChange: (enabled) =>
          isOver ? onEditDates() : away && change({ enabled: true, out_of_office: { ...away, enabled } }),
      },
    },
    {
      title: 'Replies to keywords',
      text: dots(
        'Example: someone texts “hours” and gets your hours',
        keywords ? `${keywords} set up` : 'none yet',
        !!keywords && !master && 'turned off',
      ),
    },
  ]
}

/**
 * Joins both rule sets into one list and decides which editor is open.
 */
export function LineTexts({ line, hoursNotSet, admin }: LineTextsProps) {
  const rules = useAutoReply(line.id)
  const missed = useMissedCallText(line.id)
  // Null is closed, 'all' is the full editor, and an object is the single message being edited.
  // The object brings its own `save`, so the editor needn't know which rule it belongs to.
  const [editing, setEditing] = useState<EditedMessage | 'all' | null>(null)
  const now = useNow().getTime()
  const zone = usePracticeZone()
  // Only admins may read the transfers.
  const transfer = useTransfers(admin).data?.find(({ line_id }) => line_id === line.id)
  const onClose = () => setEditing(null)
  const away = rules.value?.out_of_office
  // Null without a start date, in which case the away row says "not set up".
  const awayDates = away?.starts_at ? awayOf(away, now, zone) : null
  // Stays empty until both sets have loaded, so the list never appears half filled. Meanwhile a
  // failure of either shows the error, whose retry reloads both, and otherwise the skeleton shows.
  const replies = rules.value &&
    missed.value && [
      ...missedCallReplies(missed.value, missed.change),
      ...textReplies(rules.value, rules.change, hoursNotSet, awayDates, () => setEditing('all')),
    ]

  return (
    <>
      <SettingsSection>
        {!canTextFrom(line) ? (
          <SettingsRow
            icon={<MessageOffIcon size={20} />}
            label="Texting isn’t on yet"
            description="Texting needs the phone company’s approval first, so no text below goes out yet. Calls work now."
            control={<LinkButton onClick={() => navigateTo(TEXTING_PATH)}>Texting registration</LinkButton>}
          />
        ) : transfer && isTextingHeldUp(transfer) ? (
          <SettingsRow icon={<MessageOffIcon size={20} />} label="Texting isn’t on yet" description={TEXTING_HELD_UP} />
        ) : (
          <SettingsRow
            icon={<CheckCircleIcon size={20} />}
            label="Texting is on for this number"
            description={`Clients can text ${formatPhone(line.telnyx_number)} and you can text them back.`}
          />
        )}
      </SettingsSection>
      <SettingsSection
        title="Automatic replies"
        description={`Sent from this number for you.${admin ? ' Click one to change its message.' : ''}`}
      >
        {replies ? (
          <>
            {replies.map(({ title, name = title, text, message, toggle }) => (
              <div key={title} className="kivo-text-quiet kivo-line-texts__row">
                <div className="kivo-line-texts__words">
                  <button
                    type="button"
                    className="kivo-line-texts__open"
                    aria-label={message && `${name}. Change its message`}
                    disabled={!admin}
                    onClick={() => setEditing(message ?? 'all')}
                  >
                    {title}
                  </button>
                  <p>{text}</p>
                </div>
                {toggle && <Switch {...toggle} aria-label={title} disabled={!admin || !!toggle.disabled} />}
              </div>
            ))}
            <div className="kivo-text-quiet kivo-line-texts__cooldown">
              <ClockIcon size={16} />
              The same person gets at most one automatic reply every
              <Select
                aria-label="How often"
                disabled={!admin}
                popupMatchSelectWidth={false}
                options={[...COOLDOWNS].map(([value, label]) => ({ value, label }))}
                labelRender={({ value }) => COOLDOWNS.get(Number(value)) ?? `${value} minutes`}
                value={rules.value?.cooldown_minutes ?? DEFAULT_COOLDOWN_MINUTES}
                onChange={(cooldown_minutes) => rules.change({ cooldown_minutes })}
              />
            </div>
          </>
        ) : rules.load.failed || missed.load.failed ? (
          <LoadError
            what="automatic replies"
            onRetry={() => Promise.all([rules.load.reload(), missed.load.reload()])}
          />
        ) : (
          <SkeletonList rows={4} label="Loading automatic replies" />
        )}
      </SettingsSection>
      {editing === 'all' ? (
        <AutoReplyModal line={line} admin={admin} onClose={onClose} onChanged={() => void rules.load.reload()} />
      ) : (
        editing && <MessageEditor message={editing} onClose={onClose} />
      )}
    </>
  )
}
