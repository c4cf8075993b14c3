/*
 * Turns a line's record into the words, tone and possible actions that the 911 parts of the
 * interface show. `e911State` is the centre: it maps the reported status to one state, and the
 * reminders are built from that state. The address wording is worked out separately from the line
 * and the practice's list. The functions only read their arguments, and `now` can be passed in to
 * fix the time.
 */
import { formatLineNumber as phoneWords } from '#shared/clients/phone.ts'
import type { EmergencyAddresses, ServerLine } from '#shared/lines/lines.ts'
// A line's 911 state is never stored: it follows from the line's record and the time.
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { andList, dots } from '#shared/values/words.ts'

/**
 * The wait must be longer than this, so a change made exactly 30 minutes ago isn't stuck yet.
 */
const STUCK_AFTER_MS = 30 * MINUTE_MS
const SAY_ADDRESS = 'If someone calls 911 from this line before it’s fixed, they should say the address out loud.'

export interface LineE911State {
  kind: 'active' | 'via_local' | 'turning_on' | 'unconfirmed' | 'off' | 'no_address' | 'not_working'
  label: string
  tone: 'tint' | 'attention' | 'urgent'
  title: string
  body: string
  /** The tag on the lines list; empty when all is well. */
  flag: string
  canRetry: boolean
  retryLabel: string
}

/**
 * The shared part of the states that need nobody. The tint tone is what hides the banner and the
 * reminder.
 */
const IN_ORDER = { tone: 'tint', flag: '', canRetry: false, retryLabel: 'Try again' } as const

/**
 * The reason goes before the advice to say the address, so `why` has to be whole sentences.
 */
const notWorking = (why: string): LineE911State => ({
  kind: 'not_working',
  label: 'Not working',
  tone: 'urgent',
  title: '911 isn’t working on this line',
  body: `${why} ${SAY_ADDRESS}`,
  flag: '911 not working',
  canRetry: true,
  retryLabel: 'Try again',
})

function viaLocalLine(line: ServerLine): LineE911State {
  const { line_id, number, display_name } = recordOf(line.emergency_via)
  // Both the id and the number are needed to name the line that carries the calls. Without them
  // this is urgent, but there is no retry, because trying again wouldn't supply a local number.
  if (typeof line_id !== 'string' || typeof number !== 'string') {
    return {
      kind: 'not_working',
      label: 'No local number',
      tone: 'urgent',
      title: 'Emergency calls from this line have no local number',
      body: 'Toll-free numbers send 911 calls from your local number. Add a local number with a 911 address, or call 911 from another phone.',
      flag: '911 needs a local number',
      canRetry: false,
      retryLabel: 'Try again',
    }
  }
  const name = textOf(display_name).trim()
  // Reads like (512) 555-0100 (Front desk), or the number alone if the name is blank.
  const carrier = name ? `${phoneWords(number)} (${name})` : phoneWords(number)
  const title = `Emergency calls use ${carrier}`
  const body = `${title} and its 911 address. Toll-free numbers are a second line.`
  return { ...IN_ORDER, kind: 'via_local', label: `Uses ${carrier}`, title, body }
}

function turningOn(line: ServerLine, now: number): LineE911State {
  // A missing or unreadable time gives NaN, and a comparison with NaN is false, so such a line
  // goes on waiting and is never offered a retry here.
  const stuck = now - Date.parse(textOf(line.emergency_updated_at)) > STUCK_AFTER_MS
  const wait = stuck
    ? 'This is taking longer than it should. Try again.'
    : 'This usually takes a few minutes after a line is added.'
  // The retry appears only once the line is stuck; before that the setup is still expected to
  // finish by itself.
  return {
    kind: 'turning_on',
    label: 'Turning on',
    tone: 'attention',
    title: '911 is turning on for this line',
    body: `${wait} ${SAY_ADDRESS}`,
    flag: '911 turning on',
    canRetry: stuck,
    retryLabel: 'Try again',
  }
}

/** Null for a line of which the service reports no 911 state. */
export function e911State(line: ServerLine | null | undefined, now = Date.now()): LineE911State | null {
  // Only undefined means that nothing is reported. Null goes on to the switch and ends up as
  // unconfirmed.
  if (line?.emergency_status === undefined) return null
  // Upper and lower case count as the same, so ACTIVE is active.
  switch (textOf(line.emergency_status).toLowerCase()) {
    case 'via_local_line':
      return viaLocalLine(line)
    case 'active':
      return {
        ...IN_ORDER,
        kind: 'active',
        label: 'Active',
        title: '911 is on',
        body: '911 services have this line’s address.',
      }
    case 'provisioning':
    case 'pending':
      return turningOn(line, now)
    // Where a null status arrives: the service knows the field but has no value for it.
    case '':
      return {
        kind: 'unconfirmed',
        label: 'Not confirmed',
        tone: 'attention',
        title: '911 isn’t confirmed on this line',
        body: `Kivo hasn’t turned on 911 for this number yet, so 911 services may not have its address. Turn it on now. ${SAY_ADDRESS}`,
        flag: '911 not confirmed',
        canRetry: true,
        retryLabel: 'Turn on 911',
      }
    case 'disabled':
    case 'deprovisioning':
      return {
        kind: 'off',
        label: 'Off',
        tone: 'urgent',
        title: '911 is off for this line',
        body: `911 services don’t have this number’s address. Turn it back on. ${SAY_ADDRESS}`,
        flag: '911 off',
        canRetry: true,
        retryLabel: 'Turn on 911',
      }
    // Takes over the wording and the retry of `notWorking`. The kind has to come after the spread
    // to replace its own, and the banner relies on it to offer choosing an address.
    case 'no_address':
      return {
        ...notWorking('There’s no 911 address for it yet. Choose or add one.'),
        kind: 'no_address',
      }
    case 'number_unknown':
      return notWorking(
        'Kivo couldn’t find this number with the phone company to turn on 911. Try again. If it keeps failing, contact Kivo support.',
      )
    // Catches 'rejected' as well as any status not listed above, so an unfamiliar value is shown
    // as a problem and not passed over.
    default:
      return notWorking(
        'The phone company didn’t accept the 911 setup for this number, so 911 services may not have its address. Try again. If it keeps failing, contact Kivo support.',
      )
  }
}

function e911NeedsAction(line: ServerLine, now = Date.now()): boolean {
  const state = e911State(line, now)
  // A line that is turning on asks for nobody during the first 30 minutes, though its banner
  // already shows.
  return state !== null && state.tone !== 'tint' && (state.kind !== 'turning_on' || state.canRetry)
}

function e911Address(line: ServerLine, list: EmergencyAddresses | null | undefined) {
  // The line's own address wins over the default. An empty id counts as none.
  const id = line.emergency_address_id || list?.default_id || null
  // Null when the list isn't there or no longer holds the id; the id is still returned, so callers
  // can tell this from no address at all.
  const text = list?.addresses.find((address) => address.id === id)?.text ?? null
  return { own: !!line.emergency_address_id, id, text }
}

/** `list` is undefined while it loads. */
export function e911AddressWords(line: ServerLine, list: EmergencyAddresses | null | undefined): string {
  if (list === undefined) return 'Loading…'
  const { own, id, text } = e911Address(line, list)
  // A null list ends here too if the line has no address of its own, so callers that know the read
  // failed need their own words for that case.
  if (!id) return 'Not set'
  return own ? (text ?? 'This line’s own address') : dots('Practice default', text)
}

export interface E911Row {
  key: string
  lineId: string
  lineName: string
  title: string
  detail: string
  tone: LineE911State['tone']
}

/**
 * The name may be only spaces, so it is trimmed before falling back to the number and then to 'a
 * line'.
 */
export const e911LineName = (line: ServerLine): string =>
  line.display_name.trim() || phoneWords(line.telnyx_number) || 'a line'

/** What giving up a line does to the numbers whose 911 calls go through it; null if there are none. */
export function e911LossText({ id }: Pick<ServerLine, 'id'>, lines: readonly ServerLine[]): string | null {
  // Looks at the line that each record names as its carrier. If two toll-free lines name this one,
  // both are listed in the warning.
  const dependent = lines.filter(({ emergency_via }) => recordOf(emergency_via).line_id === id).map(e911LineName)
  if (dependent.length === 0) return null
  return `911 calls from ${andList(dependent)} go through this line. They will need another local number.`
}

/** One reminder for each active line whose 911 setup needs someone. */
export const e911Rows = (lines: readonly ServerLine[], now = Date.now()): E911Row[] =>
  lines.flatMap((line) => {
    const state = e911State(line, now)
    // A missing status counts as active. Released lines get no reminder, even when their 911 is
    // off.
    if (!state || (line.status ?? 'active') !== 'active' || !e911NeedsAction(line, now)) return []
    const lineName = e911LineName(line)
    // The status is part of the key, so a line that goes from disabled to pending gets a new key.
    // The title puts the name in through a function, because in a plain replacement string a name
    // containing `$&` would be read as a pattern.
    return {
      key: `e911:${line.id}:${line.emergency_status ?? 'none'}`,
      lineId: line.id,
      lineName,
      title: state.title.replace('this line', () => lineName),
      detail:
        state.kind === 'turning_on'
          ? 'It’s taking longer than it should. Open the line to try again.'
          : '911 services may not have this line’s address. Open the line to fix it.',
      tone: state.tone,
    }
  })
