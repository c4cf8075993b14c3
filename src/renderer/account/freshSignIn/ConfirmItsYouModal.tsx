/*
 * Asks the person to sign in again, and shows how that sign-in stands. It keeps no state: the
 * caller owns `open` and `phase`, and each press goes back through `onSignIn` or `onCancel`. Both
 * sign-in buttons call the same handler without saying which was pressed.
 */
import type { ReactNode } from 'react'

import './confirmItsYou.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PasskeyIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { freshFailText, type FreshSignInPhase } from './useFreshSignIn.ts'

export interface ConfirmItsYouModalProps {
  open: boolean
  text: ReactNode
  footnote?: ReactNode
  phase: FreshSignInPhase
  onSignIn: () => void
  onCancel: () => void
}

export function ConfirmItsYouModal({ open, text, footnote, phase, onSignIn, onCancel }: ConfirmItsYouModalProps) {
  // Disables both buttons while the browser is busy, so no second sign-in starts. Closing still
  // calls `onCancel`, the way out of a sign-in left unfinished. After a failure the phase differs,
  // so the buttons work again beside the error text.
  const waiting = phase === 'signing_in'
  const title = (
    <span className="kivo-flow-row">
      <PasskeyIcon size={20} />
      Confirm it’s you
    </span>
  )
  return (
    <Dialog open={open} title={title} width={440} centered closeButton={false} onClose={onCancel}>
      <Fields>
        <p>{text}</p>
        <ActionButton look="filled" large disabled={waiting} onClick={onSignIn}>
          <PasskeyIcon size={18} />
          {waiting ? 'Waiting for your browser…' : 'Use your passkey'}
        </ActionButton>
        <LinkButton className="kivo-confirm-its-you__other" disabled={waiting} onClick={onSignIn}>
          Use password and code instead
        </LinkButton>
        <ErrorLine>{freshFailText(phase)}</ErrorLine>
        {footnote && <Hint>{footnote}</Hint>}
      </Fields>
    </Dialog>
  )
}
