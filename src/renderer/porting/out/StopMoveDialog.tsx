/*
 * Asks for a last confirmation before a move is stopped. The parent owns both the action and the
 * sign-in it may need; the dialog starts the one and shows the progress of the other.
 */
import './movePage.css'
import { freshFailText, type useFreshSignIn } from '#renderer/account/freshSignIn/useFreshSignIn.ts'
import type { Action } from '#renderer/data/saving/useAction.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { PasskeyIcon } from '#ui/icons/icons.ts'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

export interface StopMoveDialogProps {
  number: string
  practice: string
  fresh: ReturnType<typeof useFreshSignIn>
  /**
   * Takes no arguments: which request is stopped, and with what answer, is settled by the parent.
   */
  stop: Action<[]>
  /** Also ends a sign-in that runs in the browser. */
  onClose: () => void
}

export function StopMoveDialog({ number, practice, fresh, stop, onClose }: StopMoveDialogProps) {
  // The action is still running while it waits for the browser. The dialog isn't marked busy in
  // that phase and shows a hint instead, but the button stays disabled so the action can't be
  // started twice. If the sign-in fails, its text goes before the action's own error.
  const signingIn = fresh.phase === 'signing_in'
  const label = (
    <>
      <PasskeyIcon size={16} /> Confirm it’s you and stop it
    </>
  )
  return (
    <Dialog
      title="Stop this move?"
      centered
      closeButton={false}
      closeOnOutsideClick
      busy={stop.busy && !signingIn}
      error={freshFailText(fresh.phase) ?? stop.error}
      cancelLabel="Back"
      action={{
        label: signingIn ? 'Waiting for you…' : label,
        busyLabel: 'Stopping…',
        disabled: stop.busy,
        onClick: stop.run,
      }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">
        We’ll tell the phone network that nobody at {practice} asked for it. <PhoneDigits>{number}</PhoneDigits> stays
        with Kivo.
      </p>
      <p className="kivo-move-page__note">
        If it turns out someone at your practice did ask, they can have the new provider send the request again.
      </p>
      {signingIn && (
        <p className="kivo-move-page__note" role="status">
          Sign in again in your browser to confirm it’s you.
        </p>
      )}
    </Dialog>
  )
}
