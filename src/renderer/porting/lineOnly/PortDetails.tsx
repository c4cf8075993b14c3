/*
 * Shows one number transfer in a dialog: its stage, the corrections the carrier asked for, the
 * notes exchanged so far and a reply box. The caller hands in a record it already holds, which is
 * drawn at once while the request is read again by id; the read record takes its place when it
 * arrives. Replying and cancelling both go through window.kivo.porting, with failures reworded for
 * these screens. A sent reply triggers another read, while a cancellation stores its own answer as
 * the read record and then tells the caller. Fixing is left to the caller through onFix.
 */
import './portDetails.css'
import { Button, Input } from 'antd'
import { useState } from 'react'

import { andReload } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import {
  actionableCorrections,
  carrierLabel,
  isTextingHeldUp,
  portFailureText,
  STAGE_INFO,
  stageSentence,
  TEXTING_HELD_UP,
  type StageInfo,
} from '#renderer/porting/portStages.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { StatusTag, type StatusTone } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

import { longDateTime } from './transferDates.ts'

/**
 * Counted in UTF-16 units by slice. Longer input is cut while typing or pasting, so 2,500
 * characters become the first 2,000 without a message.
 */
const REPLY_MAX = 2000
/**
 * In these stages the reply box is not drawn, but the notes already exchanged stay readable.
 */
const CLOSED_TO_REPLIES = ['draft', 'done', 'cancelled', 'expired', 'cancelling', 'finishing']

/**
 * Keyed by every tone of StageInfo, so adding a tone there fails type checking until it is mapped
 * here. Progress and success share one tag tone; the label tells them apart.
 */
const TAG_TONES: Record<StageInfo['tone'], StatusTone> = {
  neutral: 'neutral',
  progress: 'tint',
  attention: 'attention',
  success: 'tint',
  closed: 'muted',
}

export interface PortDetailsProps {
  /** Null while the dialog is closed. */
  port: PortRecord | null
  onClose: () => void
  /**
   * Called after a confirmed cancellation or discard, not after a reply, which only refreshes this
   * dialog.
   */
  onChanged: () => void
  /** Opens the wizard on the request. */
  onFix: (port: PortRecord) => void
}

/**
 * Keying by port_id remounts the dialog for another request, so a half-typed reply can't end up
 * under the wrong transfer. With a null port nothing is mounted, and closing therefore drops the
 * typed text too.
 */
export const PortDetails = ({ port, ...props }: PortDetailsProps) =>
  port && <OpenDetails key={port.port_id} port={port} {...props} />

/** A failure in the words of the porting screens. */
const inWords = <Answer,>(answer: Promise<Answer>): Promise<Answer> =>
  answer.catch((error: unknown) => {
    // The original error stays reachable as the cause, while its message becomes text that can be
    // shown as it is.
    throw new Error(portFailureText(error), { cause: error })
  })

/**
 * The intersection type removes null from port, which PortDetails has already ruled out before
 * mounting this.
 */
function OpenDetails({ port: known, onClose, onChanged, onFix }: PortDetailsProps & { port: PortRecord }) {
  const id = known.port_id
  const toast = useToast()
  const confirm = useConfirm()
  const read = useLoad({ key: ['porting', 'details', id], load: () => inWords(window.kivo.porting.get(id)) })
  // The caller's record fills the dialog until the read delivers, and remains in use if the first
  // read fails. Everything below must therefore cope with either record.
  const port = read.data ?? known
  const [reply, setReply] = useState('')
  const answer = useAction((body: string) => inWords(window.kivo.porting.comment(id, body)), {
    check: read.reload,
    inline: true,
    // The second argument is the trimmed text that was passed to run, which is what makes the
    // comparison below possible.
    onDone(_answer, sent) {
      // The box is emptied only if it still holds what was sent. If "Thanks" went out and the user
      // has since typed "Thanks, one more thing", the newer text is kept.
      setReply((typed) => (typed.trim() === sent ? '' : typed))
      // The new note is not added by hand; it shows up once this read returns it.
      void read.reload()
    },
  })

  // A record may come without comments. The empty default lets the notes section show the loader
  // during the read and a sentence afterwards.
  const { stage, comments = [], corrections } = port
  const carrier = carrierLabel(port)
  const { label, tone } = STAGE_INFO[stage]
  const draft = stage === 'draft'

  // Asks first and does the work inside the confirm dialog. The wording depends on the stage: a
  // draft has not reached the carrier and is discarded, anything later is a request to the carrier
  // to stop.
  async function cancel() {
    const cancelled = await confirm({
      title: draft ? 'Discard this transfer?' : 'Cancel this transfer?',
      text: draft
        ? 'Nothing has been sent to your carrier yet. Your number stays where it is.'
        : `We'll ask ${carrier} to stop the transfer. Your number stays with them. You can start a new transfer later.`,
      confirmLabel: draft ? 'Discard' : 'Cancel transfer',
      cancelLabel: 'Keep it',
      danger: true,
      // The returned record goes straight into read.set, so the dialog shows the new stage from
      // the answer itself. A rejection is reworded before the confirm dialog receives it.
      run: () => andReload(['porting'], inWords(window.kivo.porting.cancel(id)).then(read.set)),
    })
    // Without a completed cancellation there is no toast and the caller is not told of a change.
    if (!cancelled) return
    toast.success(draft ? 'Transfer discarded' : 'Cancellation requested')
    onChanged()
  }

  return (
    <Dialog
      title={`Transfer of ${formatPhone(port.phone_number)}`}
      width={560}
      onClose={onClose}
      error={answer.error ?? (read.failed || read.stale ? read.error?.message : null)}
      footer={
        <div className="kivo-port-details__footer">
          <span>{port.support_key && `Reference ${port.support_key}`}</span>
          {port.can_cancel ? (
            <Button danger onClick={() => void cancel()}>
              {draft ? 'Discard transfer' : 'Cancel transfer'}
            </Button>
          ) : (
            <small>{port.cancel_blocked_reason}</small>
          )}
        </div>
      }
    >
      <div className="kivo-port-details">
        <div>
          <StatusTag tone={TAG_TONES[tone]}>{label}</StatusTag>
          <p>{stageSentence(port, longDateTime)}</p>
        </div>
        {stage === 'needs_corrections' && corrections.length > 0 && (
          <Banner
            title={`What ${carrier} asked`}
            {...(actionableCorrections(port).length > 0 && { action: 'Fix and resend', onAction: () => onFix(port) })}
          >
            {corrections.map(({ title, fix }) => (
              <p key={title}>
                {title.replace(/\.$/, '')}. {fix}
              </p>
            ))}
          </Banner>
        )}
        {stage === 'finishing' && port.completion_error && (
          <Banner tone="info">Your number has moved. We're finishing the setup and will retry automatically.</Banner>
        )}
        {isTextingHeldUp(port) && <Banner tone="info">{TEXTING_HELD_UP}</Banner>}
        <section className="kivo-port-details__notes" aria-label="Notes with the transfer team">
          <h3>Notes with the transfer team</h3>
          {comments.length === 0 &&
            (read.loading ? (
              <KivoLoader size={16} />
            ) : (
              <p>{draft ? 'Notes appear here once the request is sent.' : 'No notes yet.'}</p>
            ))}
          <ul>
            {comments.map(({ id: noteId, from, body, created_at }) => (
              <li key={noteId} data-from={from}>
                <small>
                  {from === 'you' ? 'Your practice' : 'Transfer team'}
                  {created_at && ` · ${longDateTime(created_at)}`}
                </small>
                <p>{body}</p>
              </li>
            ))}
          </ul>
        </section>
        {!CLOSED_TO_REPLIES.includes(stage) && (
          <div className="kivo-port-details__reply">
            <Input.TextArea
              rows={2}
              aria-label="Reply to the transfer team"
              placeholder="Reply to the transfer team"
              value={reply}
              onChange={({ target }) => setReply(target.value.slice(0, REPLY_MAX))}
            />
            <Button disabled={!reply.trim()} loading={answer.busy} onClick={() => answer.run(reply.trim())}>
              Send
            </Button>
          </div>
        )}
      </div>
    </Dialog>
  )
}
