/*
 * Words and draws one row of what waits for an answer, whatever its kind. The exported helpers
 * work out title, detail, contact and reachable number from the row and the context, and the list
 * calls them before it renders NeedRow. NeedRow then gets plain strings instead of the context,
 * which lets its memo compare them cheaply. Names are looked up as of the time of the event, since
 * a phone may have changed hands.
 */
import { memo, type ReactNode } from 'react'

import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { usePermitElsewhere } from '#renderer/data/clients/useChannelPref.ts'
import {
  appointmentPath,
  conversationPath,
  openDialer,
  playPath,
  submissionPath,
  textsPath,
} from '#renderer/frame/shell/navigation.ts'
import { secureChatTitle } from '#renderer/messages/secure/secureChatWords.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import { doneActionFor } from '#renderer/today/needYou/doneActionFor.ts'
import { eventKey, type NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import { rowDetail, visitorTitle, waitingFor } from '#renderer/today/needYou/needYouWords.ts'
import { callPath } from '#shared/calls/callHistory.ts'
import { formatPhone, isNamedSender, senderLabel } from '#shared/clients/phone.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { dots } from '#shared/values/words.ts'
import {
  CalendarXIcon,
  MessageGlobeIcon,
  MessageIcon,
  MessageLockIcon,
  MissedVoicemailIcon,
  PersonPlusIcon,
  PhoneCallbackIcon,
  PhoneMissedIcon,
  SirenIcon,
} from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { kivoWords } from '#ui/spine/spineText.ts'

import type { RowContext } from './useRowNames.ts'

/**
 * NeedRow reads this by kind without a fallback, so a new kind needs an entry here. A missed call
 * with a voicemail keeps its status but gets another icon.
 */
const LOOK = {
  crisis: { status: 'urgent', icon: SirenIcon },
  callback: { status: 'attention', icon: PhoneCallbackIcon },
  visitor: { status: 'attention', icon: MessageGlobeIcon },
  missed: { status: 'attention', icon: PhoneMissedIcon },
  journey: { status: 'attention', icon: PersonPlusIcon },
  optout: { status: 'attention', icon: CalendarXIcon },
  message: { status: 'none', icon: MessageIcon },
  secure: { status: 'none', icon: MessageLockIcon },
} as const

/** A client who asked to be called at a number that isn't in Contacts is known by the one that they called from. */
function knownBy({ kind, phone, at, callback }: NeedYouRow, { names }: RowContext): string {
  // If a call came from A and is wanted at B, A is considered only when B isn't saved. If A isn't
  // saved either, B stays.
  const calledFrom = kind === 'callback' && !names.saved(phone, at) ? callback?.calledFrom : null
  return calledFrom && names.saved(calledFrom, at) ? calledFrom : phone
}

/** Whose page the row opens. */
export const contactOf = (row: NeedYouRow, context: RowContext): string =>
  reachable({ ...row, phone: knownBy(row, context) }, context).phone

/**
 * Names the row by its kind, from the best known name down to a number, an email or fixed words.
 * It expects the row as loaded, before `reachable` changes its phone.
 */
export function titleOf(row: NeedYouRow, context: RowContext): string {
  const { kind, phone, at, journey, callback, visitor, secure } = row
  const { names } = context
  if (kind === 'secure') {
    // The client is looked up by the number and time of the invitation, not by the row's own
    // phone, which is only handed on for the title.
    const [client, invitedAt] = [secure?.phone ?? '', secure?.invitedAt ?? 0]
    return secureChatTitle(names.saved(client, invitedAt) && names.person(client, invitedAt), phone)
  }
  // `||` rather than `??`, so an empty name also falls through to the contact, then the email,
  // then the fixed words.
  if (kind === 'journey') return journey?.name || (phone && names.person(phone, at)) || journey?.email || 'A new client'
  if (kind === 'message' || kind === 'optout')
    return names.saved(phone, at) ? names.person(phone, at) : senderLabel(phone)
  if (kind === 'visitor')
    return visitorTitle(visitor?.name, names.owners(phone, at)) || formatPhone(phone) || visitor?.email || 'A visitor'
  const caller = knownBy(row, context)
  // Neither number is known here, so only an email given with the request can identify the caller.
  if (!caller) return callback?.email ?? 'A caller'
  const name = names.person(caller, at)
  // Stays empty unless a call back was asked for from a known number, and then the plain name is
  // used below.
  const callers = kind === 'callback' && callback?.calledFrom ? names.owners(callback.calledFrom, at) : []
  const owners = names.owners(caller, at)
  // If Ann called and the number belongs to Ann, or to nobody, the plain name is enough. If Ann
  // called and it belongs to Ann and Bob, only Ann is named. If Ann called and it belongs to Carl,
  // the title is "Carl or Ann".
  if (callers.length === 0 || owners.every((one) => callers.includes(one))) return name
  // Either of two clients may have asked, when the call came from one's phone and is wanted at the other's.
  return callers.every((one) => owners.includes(one)) ? eitherName(callers) : `${name} or ${eitherName(callers)}`
}

/** Whoever waits for a call gets it where they are now. Texts stay where they arrived. */
export const reachable = (row: NeedYouRow, { names }: RowContext): NeedYouRow =>
  row.kind === 'missed' || row.kind === 'callback' || row.kind === 'visitor' || row.kind === 'optout'
    ? { ...row, phone: names.reach(row.phone, row.at, row.visitor?.name) }
    : row

/**
 * `shownAt` must be the time that the row displays, which is `since` rather than `at` when the
 * list runs by longest wait.
 */
export function detailFor(row: NeedYouRow, context: RowContext, shownAt = row.at): string {
  const { names, now } = context
  // The title names the client, who may have asked for an answer elsewhere.
  const reachAt = row.phone ? `Call ${formatPhone(row.phone)}` : row.callback?.email
  // Set only when the title goes by the number called from. Then the detail leads with the number
  // to call, or with the email if no number was left.
  const elsewhere = knownBy(row, context) !== row.phone && reachAt
  const detail = dots(elsewhere, kivoWords(rowDetail(row, shownAt)), row.shut && names.whyShut(row))
  // A journey row takes another form: the form's title comes first and the length of the wait
  // last, without the line's name.
  if (row.kind !== 'journey' || !row.journey) return dots(detail, names.lineAmongSeveral(row.lineId))
  return dots(row.journey.formTitle ?? 'New client inquiry', detail, waitingFor(row.journey.since, now))
}

/**
 * Picks the main button and the hover buttons for a row. A button that doesn't apply is left as a
 * falsy value, which React doesn't draw. The hooks run before the switch for every kind, because
 * their order must not change between renders.
 */
function useActions(
  row: NeedYouRow,
  canText: boolean,
  onNavigate: RowContext['onNavigate'],
): { action?: ReactNode; hoverActions?: ReactNode } {
  const { phone, voicemail, secure, journey, optOut, callback } = row
  const calling = useCallBack(row.lineId, row.phone)
  const elsewhere = usePermitElsewhere(phone, callback?.calledFrom, row.at)

  // The label serves as the key, because buttons are put into arrays, so two in one array can't
  // share a label.
  const button = (label: string, onClick: () => void, tone: 'primary' | 'quiet' = 'primary', disabled = false) => (
    <SpineAction key={label} tone={tone} disabled={disabled} onClick={onClick}>
      {label}
    </SpineAction>
  )
  const link = (label: string, path: string) => button(label, () => onNavigate(path))
  // A row with a message opens that very conversation, and otherwise the texts are found by phone
  // and line.
  const textPath = row.message ? conversationPath(row.message.conversationId) : textsPath(phone, row.lineId)
  const text = phone && button('Text', () => onNavigate(textPath), 'quiet')
  const callBack = (tone: 'primary' | 'quiet') => phone && button('Call back', calling.run, tone, calling.busy)

  const play = voicemail && button('Play', () => onNavigate(playPath(voicemail.callId)), 'quiet')

  switch (row.kind) {
    case 'callback': {
      // What was said may tell who it was, and how to reach them.
      const open = callback?.callId && link('Open', callPath(callback.callId))
      // With a phone, calling is the main action and Open moves to the hover buttons. Without one,
      // Open is the main action, and `call && open` keeps it from appearing twice.
      const call = phone && button('Call back', () => openDialer(phone, row.lineId))
      // An unread text from that phone can still be read and answered.
      const canTextThere = elsewhere.may === 'yes' || row.message
      return { action: call || open, hoverActions: [call && open, canTextThere && text, play] }
    }
    case 'visitor': {
      const chat = link('Open', '/website-chat')
      const call = phone && button('Call back', () => openDialer(phone, row.lineId || undefined))
      // Calling leads only if the visitor left both a phone and a message. Otherwise the chat
      // leads and calling is a hover button.
      return call && row.visitor?.message
        ? { action: call, hoverActions: [text, chat] }
        : { action: chat, hoverActions: [text, call] }
    }
    case 'crisis':
    case 'missed':
      // A voicemail is to be heard first, so Play leads and calling back turns quiet.
      if (!voicemail) return { action: callBack('primary'), hoverActions: text }
      return { action: link('Play', playPath(voicemail.callId)), hoverActions: phone && [text, callBack('quiet')] }
    case 'message': {
      const open = link(canText ? 'Reply' : 'Open', textPath)
      // Where texting isn't possible, calling back replaces the reply. A named sender has no
      // number to call, so Open remains.
      return canText || isNamedSender(phone) ? { action: open } : { action: callBack('primary'), hoverActions: open }
    }
    case 'secure':
      return { action: link('Open', `/messages/secure/${encodeURIComponent(secure?.sessionId ?? '')}`) }
    case 'journey':
      return {
        action: link(
          'Open',
          journey?.submissionId ? submissionPath(journey.submissionId, journey.formId) : '/forms/inbox',
        ),
        hoverActions: phone && [button('Call', () => openDialer(phone), 'quiet'), text],
      }
    case 'optout': {
      // Leads to the appointment when its id is known, otherwise to the conversation.
      const path = optOut?.appointmentId
        ? appointmentPath(optOut.appointmentId, optOut.startsAt)
        : conversationPath(optOut?.conversationId ?? '')
      const call = phone && button('Call', calling.run, 'quiet', calling.busy)
      return { action: link('Open', path), hoverActions: [call, play] }
    }
  }
}

interface NeedRowProps extends Pick<RowContext, 'onNavigate' | 'onOpenContact'> {
  /**
   * Already passed through `reachable`, so its phone is the one to call now.
   */
  row: NeedYouRow
  title: string
  detail: string
  /**
   * The number whose contact page opens, which may differ from row.phone when the client is known
   * by another one.
   */
  contact: string
  /** The time to show. */
  at: number
  now: number
  canText: boolean
  onDone: (row: NeedYouRow) => Promise<void>
}

/** Every load builds all rows anew, so they are compared by content: a new text redraws only its own row. */
const sameProps = ({ row, ...before }: NeedRowProps, after: NeedRowProps) =>
  Object.entries(before).every(([name, value]) => after[name as keyof NeedRowProps] === value) &&
  (row === after.row || JSON.stringify(row) === JSON.stringify(after.row))

/**
 * On equal content the earlier render stays, so onDone may receive an older row object with the
 * same content. The JSON comparison depends on property order, and a different order only costs a
 * redraw.
 */
export const NeedRow = memo(function NeedRow({
  row,
  title,
  detail,
  contact,
  at,
  now,
  canText,
  onNavigate,
  onOpenContact,
  onDone,
}: NeedRowProps) {
  const { kind } = row
  const done = doneActionFor(row)
  // A named sender has no contact page to open, and secure and journey rows are opened through
  // their button instead.
  const opensContact = !isNamedSender(contact) && kind !== 'secure' && kind !== 'journey'
  return (
    <SpineRow
      id={eventKey(row)}
      {...spineWhen(at, now)}
      {...useActions(row, canText, onNavigate)}
      status={LOOK[kind].status}
      icon={kind === 'missed' && row.voicemail ? MissedVoicemailIcon : LOOK[kind].icon}
      title={title}
      subtitle={detail}
      wraps
      onOpen={opensContact ? () => onOpenContact(contact) : undefined}
      openLabel={`${title}. Open contact`}
      onDone={done ? () => onDone(row) : undefined}
      doneLabel={done?.label}
    />
  )
}, sameProps)
