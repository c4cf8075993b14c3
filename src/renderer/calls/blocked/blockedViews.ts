/*
 * Turns the groups and context of the model into the words, icon names and button choices that the
 * Blocked views show. blockedRowView describes a group in the list, and blockedDetailView the same
 * group opened, with facts gathered from all of that caller's events. contactNote scans the events
 * for a saved contact who was kept away lately. They judge by the context as it stands, so an
 * unblock or a not-spam mark made on this page changes the wording without waiting for a reload.
 */
import { hasNumber, type CallItem } from '#renderer/calls/model/callItems.ts'
import { formatPhone, phoneKey } from '#shared/clients/phone.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { capitalize, dots, firstName, fmtClock } from '#shared/values/words.ts'

import { BLOCKED_COPY } from './blockedCopy.ts'
import {
  blockedRow,
  callerKey,
  contactName,
  groupKey,
  isAllowed,
  isListed,
  isMarkedNotSpam,
  wasUnblockedHere,
  type BlockedContext,
  type BlockedEvent,
  type BlockedGroup,
} from './blockedModel.ts'
import { blockedByText, blockedLinesText, callsInWindowText, dayWords, linesText } from './blockedWords.ts'

const CONTACT_NOTE_DAYS = 7

export type BlockedIcon = 'ban' | 'screening' | 'undo'

const lowerFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1)
const numberText = (phone: string) => formatPhone(phone) || 'Unknown number'

/**
 * Spam has fixed words and other categories use their own label, so "Sales pitch" becomes "sales
 * pitch". Without a label the result is '', which the callers replace or leave out.
 */
function screeningWords(item: CallItem | undefined): string {
  const screening = item?.call.screening
  return screening?.category_id === 'spam' ? 'robocall or spam' : lowerFirst(screening?.label?.trim() ?? '')
}

/**
 * A saved contact's reason gets a prefix: "On your blocked list" becomes "Saved contact · on your
 * blocked list". Reasons that no longer hold, such as an unblocked number or a call marked not
 * spam, go without it.
 */
function blockedWhy(group: BlockedGroup, context: BlockedContext): string {
  const ofCaller = (reason: string) =>
    contactName(context, group.phone) ? dots('Saved contact', lowerFirst(reason)) : reason
  if (group.source === 'list') {
    // Tested first, because isListed says false for these numbers too.
    if (wasUnblockedHere(context, group.phone)) return 'Unblocked by you just now'
    return isListed(context, group.phone) === false ? 'Was on your blocked list' : ofCaller('On your blocked list')
  }
  if (isAllowed(context, group)) return BLOCKED_COPY.notSpamDone
  const words = screeningWords(group.events[0].item)
  return ofCaller(dots(words ? `Screening: ${words}` : 'Screening', 'ended'))
}

/**
 * Both sources keep their button while the list hasn't loaded: a list row loses "unblock" only
 * when the number is known to be off the list, and a screening row loses "block" only when it is
 * known to be listed or was marked not spam.
 */
function rowAction(group: BlockedGroup, context: BlockedContext): 'unblock' | 'block' | null {
  // A saved contact's buttons are in the note and the detail, next to the warning.
  if (!context.canEdit || !hasNumber(group.phone) || contactName(context, group.phone)) return null
  const listed = isListed(context, group.phone)
  if (group.source === 'list') return listed === false ? null : 'unblock'
  return listed || isAllowed(context, group) ? null : 'block'
}

export function blockedRowView(group: BlockedGroup, context: BlockedContext) {
  const { phone, source, events } = group
  const name = contactName(context, phone)
  const listIcon: BlockedIcon = wasUnblockedHere(context, phone) ? 'undo' : 'ban'
  return {
    title: name ?? numberText(phone),
    savedContact: name !== undefined,
    subtitle: dots(
      blockedWhy(group, context),
      events.length > 1 && `${events.length} calls`,
      linesText(events, context.lineName),
    ),
    icon: source === 'list' ? listIcon : ('screening' as const),
    action: rowAction(group, context),
  }
}

/**
 * The part of the detail that depends on why the caller was stopped. `actions` names a set of
 * buttons, which blockedDetailView turns into 'none' for people who can't edit and for calls
 * without a number.
 */
interface Verdict {
  eyebrow: string
  eyebrowIcon: BlockedIcon | 'dot'
  text: string
  actions: 'list' | 'contact' | 'screening' | 'unblocked' | 'none'
}

export interface BlockedDetailModel extends Verdict {
  name: string | undefined
  title: string
  sub: string
  facts: { k: string; v: string }[]
  allowed: boolean
}

/**
 * The order of the tests matters. Screening is settled first, then an unblock from this page, then
 * a number gone from the list; what remains counts as listed, even while the list is still
 * loading.
 */
function verdictOf(group: BlockedGroup, context: BlockedContext, saved: boolean): Verdict {
  const listed = isListed(context, group.phone)
  const { unblockedText, contactText, listText, allowedText } = BLOCKED_COPY
  if (group.source === 'screening')
    return {
      eyebrow: saved ? 'Saved contact · ended by call screening' : 'Ended by call screening',
      eyebrowIcon: saved ? 'dot' : 'screening',
      text: isAllowed(context, group) ? allowedText : '',
      actions: listed ? 'none' : 'screening',
    }
  if (wasUnblockedHere(context, group.phone))
    return { eyebrow: 'Unblocked just now', eyebrowIcon: 'undo', text: unblockedText, actions: 'unblocked' }
  if (listed === false)
    return {
      eyebrow: 'Was on your blocked list',
      eyebrowIcon: saved ? 'dot' : 'ban',
      text: unblockedText,
      actions: 'none',
    }
  if (saved)
    return {
      eyebrow: 'Saved contact · on your blocked list',
      eyebrowIcon: 'dot',
      text: contactText,
      actions: 'contact',
    }
  return { eyebrow: 'On your blocked list', eyebrowIcon: 'ban', text: listText, actions: 'list' }
}

function factsOf(
  { events: [newest], phone }: BlockedGroup,
  all: readonly BlockedEvent[],
  context: BlockedContext,
  now: number,
) {
  // callerKey includes the source, so a number that was both hung up on and screened has those
  // calls counted apart. A call without a number matches only itself.
  const same = all.filter((event) => callerKey(event) === callerKey(newest))
  const calls = {
    k: 'Calls',
    v: callsInWindowText(
      same.map(({ at }) => at),
      now,
    ),
  }
  if (newest.source === 'screening') {
    // Zero or missing seconds leave just "ended", with no duration.
    const seconds = newest.item?.call.screening?.seconds
    const heard = dots(
      capitalize(screeningWords(newest.item)) || 'Screened',
      seconds ? `ended after ${fmtClock(seconds)}` : 'ended',
    )
    return [{ k: 'Screening heard', v: heard }, calls, { k: 'Lines', v: linesText(same, context.lineName) || '—' }]
  }
  // Once the list has reloaded, an unblocked number has no row there, so the one kept when it was
  // unblocked still tells who blocked it and when.
  const row = blockedRow(context, phone) ?? context.unblocked.get(phoneKey(phone)) ?? null
  const lines = blockedLinesText(row, context.numbers?.line_count ?? 0, context.lineName)
  // Without a row the last two facts are empty and drop out, which leaves only Calls.
  return [calls, { k: 'Blocked', v: blockedByText(row, now) }, { k: 'Lines', v: lines }].filter(({ v }) => v)
}

export function blockedDetailView(
  group: BlockedGroup,
  events: readonly BlockedEvent[],
  context: BlockedContext,
  now: number,
): BlockedDetailModel {
  const name = contactName(context, group.phone)
  const lines = linesText(group.events, context.lineName)
  const verdict = verdictOf(group, context, name !== undefined)
  // `text` and `actions` below replace the verdict's own, so the spread has to come first.
  return {
    ...verdict,
    name,
    title: name ?? numberText(group.phone),
    sub: name ? dots(numberText(group.phone), lines) : dots(lines, 'not a saved contact'),
    text: context.canEdit ? verdict.text : BLOCKED_COPY.membersOnly,
    actions: context.canEdit && hasNumber(group.phone) ? verdict.actions : 'none',
    facts: factsOf(group, events, context, now),
    allowed: isAllowed(context, group),
  }
}

export interface BlockedContactNote {
  event: BlockedEvent
  name: string
  title: string
  text: string
  /** Null for people who can't change the list. */
  buttons: { primary: string; secondary: string } | null
}

/** By phone key, the time of the newest call that a dismissed note was about. */
export type DismissedNotes = Readonly<Record<string, unknown>>

/** Warns that a saved contact, who may be a client, couldn't get through lately. */
export function contactNote(
  events: readonly BlockedEvent[],
  context: BlockedContext,
  now: number,
  dismissed: DismissedNotes,
): BlockedContactNote | null {
  // Events come newest first, so this finds the latest call that still needs attention.
  const event = events.find((one) => {
    // A number never dismissed gives NaN here, and NaN >= at is false, so its call goes on to the
    // next test.
    if (one.at < now - CONTACT_NOTE_DAYS * DAY_MS || Number(dismissed[phoneKey(one.phone)]) >= one.at) return false
    // A listed call is settled only once the number is known to be off the list; null keeps the
    // note up.
    const settled = one.source === 'list' ? isListed(context, one.phone) === false : isMarkedNotSpam(context, one)
    return !settled && contactName(context, one.phone)
  })
  const name = event && contactName(context, event.phone)
  if (!event || !name) return null

  // groupKey covers number, source and day, so three such calls on one day read "Their 3 calls",
  // whatever came on other days.
  const count = events.filter((one) => groupKey(one) === groupKey(event)).length
  const when = dayWords(event.at, now)
  const words =
    event.source === 'list'
      ? {
          title: `${name} was blocked ${when}`,
          what: `They’re a saved contact. ${count === 1 ? 'Their call' : `Their ${count} calls`} hung up before ringing anyone.`,
          advice: 'If it was a mistake, unblock them and their next call rings as usual.',
          buttons: { primary: `Unblock ${firstName(name)}`, secondary: 'Keep blocked' },
        }
      : {
          title: `Call screening ended ${count === 1 ? `${name}’s call` : `${count} calls from ${name}`} ${when}`,
          what: 'They’re a saved contact, but call screening can’t see your contacts.',
          advice: 'If it was a mistake, mark it not spam and their next call rings as usual.',
          buttons: { primary: 'Not spam', secondary: 'Leave it' },
        }
  return {
    event,
    name,
    title: words.title,
    text: `${words.what} ${context.canEdit ? words.advice : BLOCKED_COPY.askOwner}`,
    buttons: context.canEdit ? words.buttons : null,
  }
}
