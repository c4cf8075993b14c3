/*
 * Collects the recipients, sender line, words and optional time of a new text and hands them to
 * the sending hook as one draft. The button and Enter both go through `requestSend`, which stops
 * for people not yet added, asks for confirmation where needed and checks the time last. Outcomes
 * go back to the parent through the report callbacks given to the hook. A text to one person can
 * be turned into a secure chat instead, taking the typed words along.
 */
import { Select } from 'antd'
import { useId, useRef, useState, type ReactNode } from 'react'

import { SecureChatInviteModal } from '#renderer/messages/secure/SecureChatInviteModal.tsx'
import { beginSecureDraft } from '#renderer/messages/secure/useSecureDraft.ts'
import { EmergencyTextBanner } from '#renderer/messages/texting/EmergencyTextBanner.tsx'
import { lineWithNumber } from '#renderer/messages/texting/lineName.ts'
import { QuickReplyMenu } from '#renderer/messages/texting/QuickReplyMenu.tsx'
import { segmentText } from '#renderer/messages/texting/segments.ts'
import { SendLater } from '#renderer/messages/texting/SendLater.tsx'
import { scheduledWhen, sendLaterError } from '#renderer/messages/texting/sendLaterTimes.ts'
import { ENTER_HINT } from '#renderer/messages/texting/sendTexts.ts'
import { textRefusalFor } from '#shared/calls/emergencyWording.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ComposerField } from '#ui/chat/ComposerField.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ClockIcon, SendIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { bulkCheckText, needsBulkCheck, newTextAction, notAddedText, skippedNotice } from './newTextWords.ts'
import { RecipientsField } from './RecipientsField.tsx'
import { SkippedList } from './SkippedList.tsx'
import type { Recipients } from './useRecipients.ts'
import { OUTCOME_UNKNOWN, useSendNewText, type SendReports } from './useSendNewText.ts'

export interface NewTextFormProps extends SendReports {
  to: Recipients
  textingLines: LineRecord[]
  /** Undefined when the chosen line can no longer text. */
  line: LineRecord | undefined
  onLine: (lineId: string) => void
  onSecureChat: (sessionId: string) => void
}

export function NewTextForm({ to, textingLines, line, onLine, onSecureChat, ...reports }: NewTextFormProps) {
  const id = useId()
  const toast = useToast()
  const confirm = useConfirm()
  const field = useRef<HTMLTextAreaElement>(null)
  const [body, setBody] = useState('')
  // Null means send at once; a number is the chosen time, checked against the clock when sending.
  const [sendAt, setSendAt] = useState<number | null>(null)
  const [laterOpen, setLaterOpen] = useState(false)
  const [inviteOpen, setInviteOpen] = useState(false)
  const { send, look, isUnsettled, refusalFor } = useSendNewText(reports)

  const { phones, reached } = to
  // Set for a single recipient who can be texted. Two people, or a lone emergency number, leave it
  // undefined, and the offer of a secure chat disappears.
  const only = phones.length === 1 && to.textable.length === 1 ? phones[0] : undefined
  // A number that is refused by itself goes first. Otherwise the hook is asked about the whole
  // list, and the banner gets no phone.
  const refusedPhone = phones.find(textRefusalFor)
  const refusal = refusedPhone ? textRefusalFor(refusedPhone) : refusalFor(phones)
  // People who are left out don't count: three on the text with one opted out give 2, and the
  // button reads “Send to 2 people”. A single recipient counts as 1 even when skipped, but then
  // `reached` is empty and the button stays disabled.
  const people = phones.length >= 2 ? reached.length : phones.length
  // `textable` leaves emergency numbers out, so a shorter list means one is on the text. It holds
  // up the text for everybody until it is removed.
  const hasEmergencyNumber = to.textable.length < phones.length
  const isReady = reached.length > 0 && body.trim() !== '' && !hasEmergencyNumber && !refusal && !isUnsettled
  const canSend = line !== undefined && isReady && !send.busy

  async function requestSend() {
    // Enter in the message field doesn't pass through the disabled button, so the condition is
    // needed here too. It also tells the type checker that `line` is defined.
    if (!canSend) return
    // A complete number is added when its field loses focus, so what is caught here is mostly a
    // name, a half-typed number or a pasted list.
    const missing = notAddedText(to.notAdded)
    if (missing) return toast.warning(missing)
    // Built before the dialog opens, so the text that goes out is the one that was confirmed.
    // `phones` is still the whole list, with those to leave out named in `skipped`.
    const draft = { lineId: line.id, phones, skipped: to.skipped, body: body.trim(), sendAt }
    // Counted among the people reached, so a pasted number that is left out doesn't call for the
    // confirmation.
    const pasted = reached.filter((one) => one.pasted).length
    if (needsBulkCheck(people, pasted)) {
      const when = sendAt === null ? null : scheduledWhen(sendAt)
      const { title, action, ...words } = bulkCheckText({ people, pasted, line: lineWithNumber(line), when })
      const text = <BulkCheck {...words} preview={draft.body} />
      if (!(await confirm({ title, text, confirmLabel: action, cancelLabel: 'Go back' }))) return
    }
    // Checked after the dialog, which may have stood open until the chosen time went by. In that
    // case nothing is sent, and the time picker opens with the words still in place.
    if (sendAt === null || !sendLaterError(sendAt, Date.now())) return send.run(draft)
    toast.error('That time has passed. Pick a later time.')
    setLaterOpen(true)
  }

  // Null comes from “Send now instead”. That button vanishes with the choice, so the focus is
  // moved to the message and not lost.
  function chooseTime(at: number | null) {
    setSendAt(at)
    field.current?.focus()
  }
  // Shared by two `SendLater` elements, of which one is mounted at a time: among the tools while
  // no time is set, in the row below once there is one. Opening it through the state therefore
  // works in either place.
  const later = { open: laterOpen, onOpenChange: setLaterOpen, value: sendAt, onSchedule: chooseTime }

  return (
    <>
      <RecipientsField to={to} />
      <SkippedNotice to={to} />
      {refusal && <EmergencyTextBanner text={refusal} phone={refusedPhone} lineId={(line ?? textingLines[0])?.id} />}
      <div className="kivo-new-text__field">
        <label className="kivo-new-text__label" htmlFor={id}>
          From
        </label>
        <Select
          id={id}
          aria-label="Send from"
          placeholder="Choose a line"
          options={textingLines.map((one) => ({ value: one.id, label: lineWithNumber(one) }))}
          value={line?.id ?? null}
          onChange={onLine}
        />
      </div>
      <div className="kivo-new-text__field">
        <ComposerField
          ref={field}
          outlined
          minRows={4}
          maxRows={10}
          aria-label="Message"
          placeholder="Write a message"
          title={ENTER_HINT}
          autoFocus={phones.length > 0}
          readOnly={send.busy}
          value={body}
          onChange={setBody}
          onSubmit={() => void requestSend()}
        />
        <div className="kivo-new-text__tools">
          {sendAt === null && <SendLater {...later} />}
          <QuickReplyMenu field={field} onInsert={setBody} />
          <span className="kivo-new-text__segments">{segmentText(body)}</span>
          <ActionButton look="filled" disabled={!canSend} aria-busy={send.busy} onClick={() => void requestSend()}>
            <SendIcon size={16} animated={send.busy} />
            {newTextAction(people, sendAt !== null)}
          </ActionButton>
        </div>
      </div>
      {sendAt !== null && (
        <div className="kivo-new-text__later">
          <ClockIcon size={16} />
          Sends {scheduledWhen(sendAt)}
          <SendLater {...later}>
            <ActionButton look="quiet">Change</ActionButton>
          </SendLater>
          <ActionButton look="icon" aria-label="Send now instead" onClick={() => chooseTime(null)}>
            <XIcon size={14} />
          </ActionButton>
        </div>
      )}
      {isUnsettled && (
        <Banner action="Check" actionDisabled={look.busy} onAction={() => look.run()}>
          {OUTCOME_UNKNOWN}
        </Banner>
      )}
      <div className="kivo-new-text__note">
        {phones.length >= 2 && <p>Each person gets their own text. Replies come back in their own conversation.</p>}
        <p>Texts aren’t encrypted. For health details, use Secure chat.</p>
        {/* Who asked for secure messages only may never get a text, and so never has a thread to start one from. */}
        {only && line && <LinkButton onClick={() => setInviteOpen(true)}>Start a secure chat</LinkButton>}
      </div>
      {only && line && (
        <SecureChatInviteModal
          open={inviteOpen}
          onClose={() => setInviteOpen(false)}
          lines={textingLines}
          patientPhone={only}
          lineId={line.id}
          onSessionCreated={(sessionId) => {
            // The words are stored under the new session's id before the parent is told, so they
            // are there when the chat opens.
            beginSecureDraft(sessionId, body)
            onSecureChat(sessionId)
          }}
        />
      )}
    </>
  )
}

function SkippedNotice({ to }: { to: Recipients }): ReactNode {
  const [showsWho, setShowsWho] = useState(false)
  // Counts from `textable`, so an emergency number isn't promised the text. With nobody skipped
  // the notice is null and nothing is rendered.
  const notice = skippedNotice(to.textable.length, to.skipped, to.label)
  return (
    notice && (
      <div className="kivo-new-text__field">
        <Banner action={showsWho ? 'Hide who' : 'Show who'} onAction={() => setShowsWho(!showsWho)}>
          {notice}
        </Banner>
        {showsWho && <SkippedList people={to.skipped} label={to.label} />}
      </div>
    )
  )
}

/**
 * The inside of the confirmation. The preview is the trimmed draft, exactly the words that will be
 * sent.
 */
function BulkCheck({ body, preview, foot }: { body: string; preview: string; foot: string }) {
  return (
    <>
      <p>{body}</p>
      <blockquote className="kivo-new-text__preview" tabIndex={0}>
        {preview}
      </blockquote>
      <p className="kivo-new-text__note">{foot}</p>
    </>
  )
}
