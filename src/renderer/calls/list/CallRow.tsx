/*
 * Draws one call as a row of the list, with a main action and a text button on hover. The model
 * helpers derive from the call item what the row offers, and clicks go back through `onRow` as
 * intents, so the row itself neither dials nor navigates.
 */
import { memo } from 'react'

import { hasNumber, type CallItem } from '#renderer/calls/model/callItems.ts'
import { noCallerName } from '#renderer/calls/model/callLabels.ts'
import { callDoneable, callLook, callRowAction } from '#renderer/calls/model/callList.ts'
import { callSubtitle } from '#renderer/calls/model/callWords.ts'
import { callBackNumber, type CallKind } from '#shared/calls/callKind.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import {
  HandHeartIcon,
  PhoneForwardedIcon,
  PhoneIncomingIcon,
  PhoneMissedIcon,
  PhoneOutgoingIcon,
  PhoneScreeningIcon,
  VoicemailIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { spineTime } from '#ui/spine/spineText.ts'

/**
 * A kind without an entry gets no icon.
 */
const ROW_ICON: Partial<Record<CallKind, KivoIcon>> = {
  crisis: HandHeartIcon,
  missed: PhoneMissedIcon,
  voicemail: VoicemailIcon,
  outgoing: PhoneOutgoingIcon,
  answered: PhoneIncomingIcon,
  forwarded: PhoneForwardedIcon,
  screened: PhoneScreeningIcon,
}

/**
 * What a click on a row can ask for; whoever passes `onRow` decides how it is carried out.
 */
export type RowIntent = 'open' | 'play' | 'call' | 'text' | 'done'
export type OnRow = (intent: RowIntent, item: CallItem) => Promise<void>

interface CallRowProps {
  item: CallItem
  /**
   * Undefined if no name is known; the title then comes from the number.
   */
  name: string | undefined
  lineText: string
  selected: boolean
  /** Must keep its identity, or every row is drawn again. */
  onRow: OnRow
}

export const CallRow = memo(function CallRow({ item, name, lineText, selected, onRow }: CallRowProps) {
  const { call, kind, phone } = item
  // The name comes first, then the formatted number, then the call's own wording if the number
  // formats to nothing.
  const title = name ?? (formatPhone(phone) || noCallerName(call))
  const subtitle = dots(callSubtitle(item, lineText), call.caller_shut && 'who called can’t be shown here yet')
  const action = callRowAction(item)
  // Makes a click handler that starts the intent and doesn't wait for its promise.
  const on = (intent: RowIntent) => () => void onRow(intent, item)

  const playButton = action === 'play' && (
    <SpineAction aria-label={`Play the voicemail from ${title}`} onClick={on('play')}>
      Play
    </SpineAction>
  )
  // Judged by the number to call back, which may differ from the caller's `phone`.
  const reachable = hasNumber(callBackNumber(call))
  const callButton = action === 'call' && reachable && (
    <SpineAction aria-label={`Call ${title} back`} onClick={on('call')}>
      Call back
    </SpineAction>
  )
  // Whether a client who asked to be called on another phone may be texted there is said in the call's own pane.
  const canText = samePhone(callBackNumber(call), phone)
  // Crisis calls and calls that aren't `mine` get no text button, nor does a caller who asked to
  // be called at another number.
  const textButton = canText && reachable && kind !== 'crisis' && item.mine && (
    <SpineAction tone="quiet" aria-label={`Text ${title}`} onClick={on('text')}>
      Text
    </SpineAction>
  )

  // The two buttons need different values of `action`, so at most one of them exists. Done hands
  // its promise to the row, whereas the click handlers made by `on` drop theirs.
  return (
    <SpineRow
      id={call.id}
      {...spineTime(new Date(call.created_at))}
      {...callLook(item)}
      title={name ?? <PhoneDigits>{title}</PhoneDigits>}
      subtitle={subtitle}
      icon={ROW_ICON[kind]}
      selected={selected}
      openLabel={`${title}, ${subtitle}`}
      onOpen={on('open')}
      action={playButton || callButton}
      hoverActions={textButton}
      onDone={callDoneable(item) ? () => onRow('done', item) : undefined}
    />
  )
})
