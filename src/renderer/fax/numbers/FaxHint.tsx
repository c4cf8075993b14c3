/*
 * Shows a card that offers fax setup once its checks have passed in turn: not dismissed, no fax
 * number yet, none moving in. The result of one check is the on switch of the next hook, so the
 * later ones wait for the earlier. A dismissal is kept in localStorage and told to the other cards
 * by a page event.
 */
import { useState } from 'react'

import './faxNumbers.css'
import { tellPages, usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { FAX_HINT_COPY } from '#renderer/fax/model/faxCopy.ts'
import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FaxIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { useFaxPorts } from './faxPorts.ts'

const HINT_EVENT = 'kivo:fax-hint'

export interface FaxHintProps {
  session: Pick<SessionContext, 'practice_id' | 'user_email'>
  admin: boolean
  place: 'today' | 'lines'
  /** The host knows that a fax number is moving in. */
  movingIn?: boolean
  onSetUp: () => void
}

function useFaxHintDismissed(key: string) {
  // Holds the key that was dismissed and not a plain flag, so a change of person or practice
  // brings the hint back without a reset.
  const [dismissedKey, setDismissedKey] = useState<string | null>(null)
  // Every card on the page is for the same person and practice.
  usePageEvent(HINT_EVENT, () => setDismissedKey(key))
  function dismiss() {
    // The event goes out before the write, so the cards hide even if localStorage refuses the
    // value.
    tellPages(HINT_EVENT, null)
    localStorage.setItem(key, '1')
  }
  return { dismissed: dismissedKey === key || localStorage.getItem(key) === '1', dismiss }
}

/** Offers an owner or admin of a practice without a fax number to set one up. */
export function FaxHint({ session, admin, place, movingIn = false, onSetUp }: FaxHintProps) {
  const { dismissed, dismiss } = useFaxHintDismissed(
    `kivo.faxHint.dismissed.${session.practice_id || 'practice'}.${session.user_email || 'me'}`,
  )
  const { loaded, error, off, numbers } = useFaxNumbers(kivoConfig.practiceScope && admin && !dismissed)
  // An answer that failed or is still missing also gives an empty list, so loaded and error are
  // checked before the length counts.
  const candidate = loaded && !error && !off && numbers.length === 0 && !movingIn
  const { ports, loading } = useFaxPorts(candidate)
  // Waiting for the ports keeps the card from flashing up in a practice whose number is already
  // moving in.
  if (!candidate || loading || ports.length > 0) return null

  return (
    <section className="kivo-fax-numbers__hint" data-place={place} aria-label={FAX_HINT_COPY.title}>
      <FaxIcon size={18} />
      <div>
        <b>{FAX_HINT_COPY.title}</b>
        <small>{FAX_HINT_COPY.text}</small>
        <LinkButton onClick={onSetUp}>{FAX_HINT_COPY.action}</LinkButton>
        <LinkButton className="kivo-fax-numbers__not-now" onClick={dismiss}>
          {FAX_HINT_COPY.dismiss}
        </LinkButton>
      </div>
      <ActionButton look="icon" aria-label={`${FAX_HINT_COPY.dismiss}: hide this for good`} onClick={dismiss}>
        <XIcon size={14} />
      </ActionButton>
    </section>
  )
}
