/*
 * Shows one call in a pane: who called, what can be done about it, its recording, and what
 * happened or the history with the number. A number may have changed hands, so the past owners are
 * read first, and the contact, the number to call and the list of earlier calls all follow from
 * who held it when the call came in. The blocks below get these results as props and don't work
 * them out again. A change made in a block goes back up through onChanged, while calling, copying
 * and blocking are started here.
 */
import { useState } from 'react'

import './callDetail.css'
import { useConfirmBlock } from '#renderer/calls/blocked/useConfirmBlock.tsx'
import { MarkHandledButton } from '#renderer/calls/crisis/MarkHandledButton.tsx'
import { hasNumber, isOpenCrisis, type CallItem } from '#renderer/calls/model/callItems.ts'
import { noCallerName } from '#renderer/calls/model/callLabels.ts'
import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { usePermitElsewhere } from '#renderer/data/clients/useChannelPref.ts'
import { useContactCard } from '#renderer/data/clients/useContactCard.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { callerShutText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { navigateTo, textsPath } from '#renderer/frame/shell/navigation.ts'
import { callBackNumber } from '#shared/calls/callKind.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { pastOwnerAt, phoneNowOf } from '#shared/clients/phoneOwners.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import {
  BanIcon,
  CopyIcon,
  LockIcon,
  MessageIcon,
  PersonIcon,
  PhoneIcon,
  StarIcon,
  TrashIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { useToast } from '#ui/useToast.ts'

import { CallbackBlock } from './CallbackBlock.tsx'
import { CallFacts } from './CallFacts.tsx'
import { CallPane, CallPaneActions } from './CallPane.tsx'
import { CallSteps } from './CallSteps.tsx'
import { CrisisBlock } from './CrisisBlock.tsx'
import { callButtonLabel, detailEyebrow } from './detailWords.ts'
import { NumberHistory } from './NumberHistory.tsx'
import { RateDialog } from './RateDialog.tsx'
import { RecordingBlock } from './RecordingBlock.tsx'
import { useCallRecording } from './useCallRecording.ts'
import { useCallsWith } from './useCallsWith.ts'

/** A mark that fails leaves the voicemail new, which is the safe side. */
async function markHeard({ mine, voicemail }: CallItem): Promise<void> {
  // Its client would leave the Today of those who are on the line.
  if (mine && voicemail?.listened === false) await window.kivo.voicemails.markListened(voicemail.id)
}

/**
 * The caller of this pane supplies the clock and the lines, and is told through the two callbacks
 * when a contact is to be opened or the call has changed.
 */
export interface CallDetailProps {
  /** A pane serves one call: use the call's id as its key. */
  item: CallItem
  /**
   * Searched by the call's line_id; a line that isn't among them leaves the pane without a line
   * name.
   */
  lines: readonly KnownLine[]
  /**
   * Wins over the contact card's name when it isn't empty.
   */
  name: string | undefined
  /**
   * Passed on to the rating dialog, where it decides whether a correction can be written.
   */
  admin: boolean
  now: number
  /** Each new value presses the player's button. */
  autoPlay: number | undefined
  /**
   * Gets the number the caller has now if there is one, otherwise the number of the call.
   */
  onOpenContact: (phone: string) => void
  onChanged: () => void
}

/**
 * The hooks run in a fixed order before any markup is chosen, and several depend on earlier ones:
 * owners gives reach, reach gives callersPhone, and that gives the contact.
 */
export function CallDetail({ item, lines, admin, now, autoPlay, onOpenContact, onChanged, ...props }: CallDetailProps) {
  const { call, kind, phone } = item
  const toast = useToast()
  const owners = usePastOwners()
  // The number to use today for whoever held this one at the time of the call, so a client who has
  // since changed numbers is still found.
  const reach = phoneNowOf(owners, phone, call.created_at)
  // Asks about a moment, not about today: the same number can give one person for last year and
  // another for this week.
  const holderAt = (at: number) => pastOwnerAt(owners, phone, at)
  // Whoever has a deleted client's number now isn't the caller.
  const isDeleted = holderAt(call.created_at)?.name === ''
  // Two calls belong together when the same person held the number at both times. If neither time
  // has a past owner, both sides are undefined and equal, so calls with a number that never
  // changed hands all stay in.
  const isCallers = (other: CallItem) =>
    holderAt(other.call.created_at)?.personId === holderAt(call.created_at)?.personId
  // Stays undefined until the calls are read, which CallFacts shows as “…” and not as a caller
  // without earlier calls.
  const calls = useCallsWith(phone)?.filter(isCallers)
  // Empty for a deleted client, so that the contact card isn't looked up under a number that
  // someone else may hold by now.
  const callersPhone = isDeleted ? '' : reach
  const contact = useContactCard(callersPhone)
  const { lines: shutLines } = useShutLines()
  const recording = useCallRecording(item)
  const { confirmBlock, dialog: blockDialog } = useConfirmBlock('call')
  const [rating, setRating] = useState(false)

  // The number to ring can differ from the one shown, so both action buttons test callTo and not
  // phone.
  const callTo = phoneNowOf(owners, callBackNumber(call), call.created_at)
  // Only a may of 'yes' enables Text. The Call button doesn't depend on it, and a reason is shown
  // even when the buttons aren't.
  const elsewhere = usePermitElsewhere(callTo, phone, call.created_at)
  const calling = useCallBack(call.line_id, callTo)
  // Copies the number that the call came with, in its formatted form, not the one that would be
  // called back.
  const copy = useAction(() => window.kivo.system.copyToClipboard(formatPhone(phone)), {
    failure: 'Couldn’t copy',
    onDone: () => toast.success('Number copied'),
  })

  const line = lines.find(({ id }) => id === call.line_id)
  const lineName = line ? lineLabel(line) : ''
  // Empty strings are skipped and end up as undefined. The title falls back with ??, which would
  // let an empty name through and leave the heading blank.
  const name = props.name || contact.data?.display_name || undefined
  const reachable = hasNumber(phone)
  // The test is for null, which means that the contacts were read and hold nobody. While they load
  // or after a failure the data is undefined, and the caller isn't called a stranger or offered
  // for blocking on a guess.
  const stranger = reachable && !name && !isDeleted && contact.data === null
  // A crisis call counts as one the AI took, so it too can be rated and shows its steps in place
  // of the number's history.
  const byAi = kind === 'ai' || kind === 'crisis'
  // Shared by the crisis block and the button that marks it handled, so undoing and marking name
  // the same call.
  const crisis = { lineId: call.line_id, callId: call.id, onChanged }
  const block = () => confirmBlock({ phone, name })

  // Each entry has its own condition. A crisis call with a number can be copied and rated but not
  // blocked; one without a number can only be rated. With no entry possible there is no menu.
  const menu = (reachable || byAi) && (
    <RowMenu
      label="More actions"
      items={[
        reachable && { label: 'Copy number', icon: <CopyIcon size={16} />, onSelect: () => copy.run() },
        byAi && { label: 'Rate this answer…', icon: <StarIcon size={16} />, onSelect: () => setRating(true) },
        reachable &&
          kind !== 'outgoing' &&
          kind !== 'crisis' && {
            label: 'Block this number…',
            icon: <BanIcon size={16} />,
            danger: true,
            onSelect: block,
          },
      ]}
    />
  )
  // Reads “Open contact” as long as it isn't known that the caller is missing from the contacts.
  const contactLink = reachable && !isDeleted && (
    <LinkButton
      icon={<PersonIcon size={14} />}
      className="kivo-call-detail__link"
      onClick={() => onOpenContact(reach || phone)}
    >
      {stranger ? 'Add to contacts' : 'Open contact'}
    </LinkButton>
  )

  // Playing a recording marks it heard first, and onChanged runs once that has succeeded or there
  // was nothing to mark; a failure is swallowed, so no reload follows. The rating dialog is kept
  // in the tree for any call the AI took, open or not, because it holds its own draft.
  return (
    <CallPane
      eyebrow={detailEyebrow(item, now)}
      title={name ?? (formatPhone(phone) || noCallerName(call))}
      numberOnly={!name}
      sub={dots(name && formatPhone(phone), lineName, stranger && 'Not in your contacts')}
      link={contactLink}
      menu={menu}
    >
      {call.caller_shut && <p className="kivo-text-quiet">{callerShutText(shutLines, line, call)}</p>}
      {kind === 'crisis' && <CrisisBlock item={item} crisis={crisis} now={now} />}
      {recording && (
        <RecordingBlock
          item={item}
          recording={recording}
          lineName={lineName}
          autoPlay={autoPlay}
          onHeard={() => void markHeard(item).then(onChanged, () => {})}
          onChanged={onChanged}
        />
      )}
      {call.recording_deleted && (
        <p className="kivo-text-quiet kivo-call-detail__aside">
          <TrashIcon size={14} /> The recording was deleted
        </p>
      )}
      {item.mine && !call.caller_shut && (
        <CallPaneActions>
          <ActionButton
            look="filled"
            className={cx(isOpenCrisis(item) && 'kivo-call-detail__urgent')}
            busy={calling.busy}
            disabled={!hasNumber(callTo)}
            onClick={() => calling.run()}
          >
            <PhoneIcon size={16} /> {callButtonLabel(item)}
          </ActionButton>
          <ActionButton
            disabled={!hasNumber(callTo) || elsewhere.may !== 'yes'}
            onClick={() => navigateTo(textsPath(callTo, call.line_id))}
          >
            <MessageIcon size={16} /> Text
          </ActionButton>
          {kind === 'crisis' && !item.handled && <MarkHandledButton {...crisis} />}
        </CallPaneActions>
      )}
      {elsewhere.reason && <p className="kivo-text-quiet">{elsewhere.reason}</p>}
      {item.callback && <CallbackBlock item={item} onChanged={onChanged} />}
      <CallFacts item={item} calls={calls} line={line} contact={contact} phone={callersPhone} now={now} />
      {byAi || call.screening ? (
        <CallSteps item={item} lineName={lineName} now={now} />
      ) : (
        reachable && <NumberHistory item={item} calls={calls} lines={lines} name={name} now={now} />
      )}
      {kind === 'missed' && stranger && (
        <LinkButton icon={<BanIcon size={14} />} className="kivo-call-detail__link" tone="urgent" onClick={block}>
          Block this number
        </LinkButton>
      )}
      {(recording || kind === 'voicemail') && (
        <p className="kivo-text-quiet kivo-call-detail__aside">
          <LockIcon size={14} /> {kind === 'voicemail' ? 'Voicemail audio is' : 'Recordings are'} stored for your
          practice only. Transcripts are off.
        </p>
      )}
      {blockDialog}
      {byAi && <RateDialog open={rating} call={call} admin={admin} onClose={() => setRating(false)} />}
    </CallPane>
  )
}
