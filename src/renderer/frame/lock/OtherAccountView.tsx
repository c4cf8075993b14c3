/*
 * Shown when the browser sign-in ended with a different account or practice than the one locked
 * here. Signing out is the main way on; trying again sets the sign-in back to idle, and
 * `LockScreen` then shows `SignedOutView` again. An empty `userEmail` is replaced by a general
 * phrase.
 */
import { ActionButton } from '#ui/ActionButton.tsx'

import './signedOutView.css'
import { LockIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { LOCK_COPY } from './lockCopy.ts'

export interface OtherAccountViewProps {
  userEmail: string
  onSignOut: () => void
  onTryAgain: () => void
}

export const OtherAccountView = ({ userEmail, onSignOut, onTryAgain }: OtherAccountViewProps) => (
  <>
    <LockIcon size={32} className="kivo-signed-out-view__icon" />
    <h1 className="kivo-signed-out-view__title">{LOCK_COPY.otherAccount}</h1>
    <p>
      Only {userEmail || 'the person who was signed in'} can pick up here, in the practice that was open. If you no
      longer work there, or to use another account, sign out first. Anything unsent on this computer is cleared.
    </p>
    <ActionButton look="filled" large className="kivo-signed-out-view__button" onClick={onSignOut}>
      Sign out
    </ActionButton>
    <LinkButton onClick={onTryAgain}>Try again</LinkButton>
  </>
)
