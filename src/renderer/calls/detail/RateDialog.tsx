/*
 * Lets someone rate how the AI did on a call, and lets an admin write what it should have said.
 * All three buttons go through one action that differs only in the type it sends. Success thanks,
 * clears the draft and closes; a failure leaves both the dialog and the draft as they were.
 */
import { Button, Input } from 'antd'
import { useState } from 'react'

import { isScreenedCrisis } from '#renderer/calls/model/callItems.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useToast } from '#ui/useToast.ts'

/**
 * Sent as it is to the service, and also used to choose the words of the toast.
 */
type Rating = 'good' | 'bad' | 'correction'

/**
 * Serves as both placeholder and accessible name, since the field has no visible label.
 */
const CORRECTION_PROMPT = 'What should it have said instead?'

interface RateDialogProps {
  /** The dialog stays mounted while closed, which keeps a half-written correction. */
  open: boolean
  /**
   * Supplies the line and call ids for the feedback, and decides whether the title asks about
   * screening or the receptionist.
   */
  call: CallHistoryRow
  admin: boolean
  onClose: () => void
}

export function RateDialog({ open, call, admin, onClose }: RateDialogProps) {
  const toast = useToast()
  // Belongs to the dialog and not to the pane, so closing without sending keeps it.
  const [correction, setCorrection] = useState('')

  const rate = useAction(
    (type: Rating) => {
      // For a plain rating this is false, and spreading false adds nothing, so correct_response is
      // absent even if a draft has been typed.
      const corrected = type === 'correction' && { correct_response: correction }
      return window.kivo.lines.submitAiFeedback(call.line_id, {
        call_id: call.id,
        type,
        ...corrected,
        category: 'general',
      })
    },
    {
      failure: 'Couldn’t send that. Try again.',
      // Runs for any type, so a plain Good or Needs work also empties a draft.
      onDone(_result, type) {
        toast.success(type === 'correction' ? 'Correction sent' : 'Thanks, noted')
        setCorrection('')
        onClose()
      },
    },
  )

  // While one rating is on its way no other can be sent. A correction of nothing but spaces can't
  // be sent, though the text itself goes out untrimmed.
  const footer = (
    <>
      <Button disabled={rate.busy} onClick={() => rate.run('bad')}>
        Needs work
      </Button>
      <Button disabled={rate.busy} onClick={() => rate.run('good')}>
        Good
      </Button>
      {admin && (
        <Button
          type="primary"
          disabled={correction.trim() === ''}
          loading={rate.busy}
          onClick={() => rate.run('correction')}
        >
          Send correction
        </Button>
      )}
    </>
  )

  return (
    <Dialog
      open={open}
      title={isScreenedCrisis(call) ? 'How did call screening do?' : 'How did the AI receptionist do?'}
      footer={footer}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">
        {admin
          ? 'It learns from this. Say what it should have said instead, or just rate it.'
          : 'It learns from this. Rate how it did.'}
      </p>
      {admin ? (
        <Input.TextArea
          autoFocus
          autoSize={{ minRows: 3, maxRows: 6 }}
          placeholder={CORRECTION_PROMPT}
          aria-label={CORRECTION_PROMPT}
          value={correction}
          onChange={(event) => setCorrection(event.target.value)}
        />
      ) : (
        <p className="kivo-text-quiet kivo-call-detail__note">Only owners and admins can correct the AI.</p>
      )}
    </Dialog>
  )
}
