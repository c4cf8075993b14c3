/*
 * Reads raw rows of automations and templates into typed values, one field at a time. A record
 * without a usable key or id is dropped whole, while a bad optional field is left out or gets a
 * default, so that the rest of the record survives. Rows go through builtinOf, which leaves the
 * template null; the caller fills it in with templateFor, which works on a separate list of
 * templates.
 */
import {
  BUILTIN_KEYS,
  SEND_STATUSES,
  type BuiltinAutomation,
  type BuiltinKey,
  type RecentSend,
} from '#shared/email/emailAutomations.ts'
import { HHMM } from '#shared/time/day.ts'
import {
  booleanOrNull,
  countOf,
  isRecordId,
  isRecordObject,
  listOf,
  numberOrNull,
  oneOf,
  recordOf,
  textOr,
  textsIn,
} from '#shared/values/read.ts'

const MAX_STOPS = 20
const MAX_SENDS = 20
const MAX_HOURS = 10

const isCode = (value: unknown): value is string => typeof value === 'string' && /^[a-z_]{1,32}$/.test(value)
const codeOr = (value: unknown, otherwise: string) => (isCode(value) ? value : otherwise)
const booleanOf = (value: unknown) => booleanOrNull(value) ?? undefined
const textUpTo = (value: unknown, length: number) =>
  typeof value === 'string' && value.length <= length ? value : undefined

/**
 * Filters before it cuts, so invalid entries don't use up the ten places: [0, 24, 24.5, 800, 48]
 * gives [24, 48]. A value that isn't an array gives undefined, but an array with nothing valid in
 * it gives an empty one.
 */
const hoursOf = (value: unknown) =>
  Array.isArray(value)
    ? value.filter((hours) => Number.isInteger(hours) && hours >= 1 && hours <= 720).slice(0, MAX_HOURS)
    : undefined

/** Leaves out what isn't valid. */
const given = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as {
    [Name in keyof Fields]: Exclude<Fields[Name], undefined>
  }

function timingOf(raw: unknown): BuiltinAutomation['timing'] {
  const row = recordOf(raw)
  const first = numberOrNull(row.first_after_hours)
  const waiting = numberOrNull(row.waiting_after_business_hours)
  const daily = textOr(row.then_daily_at, undefined)
  return given({
    kind: codeOr(row.kind, 'fixed'),
    hours_before: hoursOf(row.hours_before),
    confirmations: booleanOf(row.confirmations),
    first_after_hours: first !== null && first > 0 && first < 10_000 ? first : undefined,
    then_daily_at: daily && HHMM.test(daily) ? daily : undefined,
    waiting_after_business_hours: waiting === null ? undefined : countOf(waiting),
  })
}

function settingsOf(raw: unknown): BuiltinAutomation['settings'] {
  const row = recordOf(raw)
  const channels = recordOf(row.channels)
  // A null bundle_id is a value in its own right and stays, while one that is neither null nor an
  // id loses its key.
  return given({
    enabled: booleanOf(row.enabled),
    bundle_id: row.bundle_id === null || isRecordId(row.bundle_id) ? row.bundle_id : undefined,
    channels: isRecordObject(row.channels)
      ? given({ email: booleanOf(channels.email), sms: booleanOf(channels.sms) })
      : undefined,
    hours_before: hoursOf(row.hours_before),
    sms_text: textUpTo(row.sms_text, 2000),
    email_subject: textUpTo(row.email_subject, 500),
    email_body: textUpTo(row.email_body, 8000),
    confirmations: booleanOf(row.confirmations),
  })
}

function sendOf(raw: unknown): RecentSend | null {
  const { message_id, event, channel: sentBy, status, at } = recordOf(raw)
  const channel = oneOf(['email', 'sms'], sentBy)
  // Without an id or a known channel the send is dropped. The other fields have fallbacks: the
  // event takes the channel's name, the status becomes 'not_sent' and a time that doesn't parse
  // becomes null.
  if (!isRecordId(message_id) || !channel) return null
  const time = textUpTo(at, 40)
  return {
    message_id,
    event: codeOr(event, channel),
    channel,
    status: oneOf(SEND_STATUSES, status) ?? 'not_sent',
    at: time && !Number.isNaN(Date.parse(time)) ? time : null,
  }
}

export function builtinOf(raw: unknown): BuiltinAutomation | null {
  const row = recordOf(raw)
  const key = oneOf(BUILTIN_KEYS, row.key)
  // There is no default for `on`: showing an automation as on or off without knowing would
  // mislead, so the row goes.
  if (!key || typeof row.on !== 'boolean') return null
  // A channel counts as off here unless it is exactly true, whereas the settings leave out a
  // channel that holds no boolean.
  const channels = recordOf(row.channels)
  return {
    key,
    on: row.on,
    channels: { email: channels.email === true, sms: channels.sms === true },
    timing: timingOf(row.timing),
    stops_when: textsIn(row.stops_when).filter(isCode).slice(0, MAX_STOPS),
    sent_this_week: countOf(row.sent_this_week),
    didnt_arrive_this_week: countOf(row.didnt_arrive_this_week),
    counts_capped: row.counts_capped === true,
    needs_email_setup: row.needs_email_setup === true,
    recent_sends: listOf(row.recent_sends)
      .flatMap((send) => sendOf(send) ?? [])
      .slice(0, MAX_SENDS),
    settings: settingsOf(row.settings),
    template: null,
  }
}

/** Each once, in the order in which the screens list them. */
export function builtinsOf(rows: readonly unknown[]): BuiltinAutomation[] {
  const found = rows.flatMap((row) => builtinOf(row) ?? [])
  // Walking the keys instead of the rows fixes the order, takes the first of two rows with the
  // same key and skips keys that have no row.
  return BUILTIN_KEYS.flatMap((key) => found.find((builtin) => builtin.key === key) ?? [])
}

/** The template that a built-in sends: the one in use, else the starter that was made for it. */
export function templateFor(key: BuiltinKey, rows: unknown): BuiltinAutomation['template'] {
  if (key === 'client_journey') return null
  const templates = listOf(rows)
    .map(recordOf)
    .flatMap(({ id, name, origin, used_in, archived }) =>
      isRecordId(id) && typeof name === 'string' && name.length <= 200 && archived !== true
        ? { id, name, origin, usedIn: textsIn(used_in) }
        : [],
    )
  // The whole list is searched for a template in use before any starter is considered, so their
  // order in the list doesn't decide between the two kinds.
  const found =
    templates.find(({ usedIn }) => usedIn.includes(key)) ?? templates.find(({ origin }) => origin === `starter:${key}`)
  return found ? { id: found.id, name: found.name } : null
}
