/*
 * Shows where a link request stands: being sent, waiting with its code, approved, or ended with a
 * message and a button to send a new one. The hints come from the request itself, so they appear
 * in the waiting step alone. Which devices are named, and whether a colleague is mentioned, is
 * decided through linkWords.ts.
 */
import { spelled } from '#renderer/frame/recovery/recoveryCode.ts'

import './linkWaiting.css'
import { formatExpiry, type OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { useNow } from '#ui/useNow.ts'

import { LINK_APPROVAL_COPY as COPY } from './linkCopy.ts'
import { approveFromText, hasNoApprover, spacedLinkCode, waitingForText } from './linkWords.ts'
import type { LinkRequestState } from './useLinkRequest.ts'

export interface LinkWaitingProps {
  /**
   * The removed step is left out of the type, so a caller has to deal with it before rendering
   * this.
   */
  state: Exclude<LinkRequestState, { step: 'removed' }>
  why: 'other_account' | null
  onSendAgain: () => void
  /** Left out where a recovery code doesn't help. */
  onNoDevice?: () => void
}

export function LinkWaiting({ state, why, onSendAgain, onNoDevice }: LinkWaitingProps) {
  const request = state.step === 'waiting' ? state.request : null
  // The day is precise enough for the "last used" words; LinkCode takes the seconds for its
  // countdown.
  const now = useNow('day').getTime()
  // When this has text it takes the place of the approvers' hint, so the devices aren't named
  // twice. An empty waiting_for gives null, and the approvers are shown instead.
  const waitingFor = request && waitingForText(request.waiting_for, now)
  const approvers = request && approveFromText(request.approver_devices, now)
  // An answer that isn't known counts as possible here: null still mentions colleagues, and false
  // alone rules them out. straightToRecovery is stricter and wants true.
  const asksColleague = request !== null && !request.recovery_required && request.member_can_approve !== false
  // Without another device to approve, the colleague's route becomes the main text and the extra
  // hint about it is dropped.
  const isColleagueOnly = asksColleague && hasNoApprover(request)
  return (
    <>
      <p>{isColleagueOnly ? COPY.colleagueOnly : COPY.text}</p>
      {request && <p>{COPY.check}</p>}
      {approvers && !waitingFor && <p className="kivo-link-waiting__hint">{approvers}</p>}
      {why === 'other_account' && <p className="kivo-link-waiting__hint">{COPY.whyOtherAccount}</p>}
      {state.step === 'sending' && <p role="status">{COPY.sending}</p>}
      {request && <LinkCode request={request} />}
      {waitingFor && <p className="kivo-link-waiting__hint">{waitingFor}</p>}
      {asksColleague && !isColleagueOnly && <p className="kivo-link-waiting__hint">{COPY.colleagueToo}</p>}
      {state.step === 'approved' && <p role="status">{COPY.approved}</p>}
      {'text' in state && (
        <>
          <p role="alert">{state.text}</p>
          <ActionButton look="filled" onClick={onSendAgain}>
            {COPY.sendAgain}
          </ActionButton>
        </>
      )}
      {onNoDevice && (
        <LinkButton className="kivo-link-waiting__other" onClick={onNoDevice}>
          {COPY.noDevice}
        </LinkButton>
      )}
    </>
  )
}

/**
 * The code is spelled out in the label for screen readers, while the eye gets it in two groups.
 * The countdown runs to the code's own expiry, or to the request's when the code has none.
 */
function LinkCode({ request }: { request: OwnLinkRequest }) {
  const now = useNow('second').getTime()
  const code = request.verification_code.trim()
  return (
    <div className="kivo-link-waiting">
      <p className="kivo-link-waiting__code" role="img" aria-label={`${COPY.codeLabel} ${spelled(code)}`}>
        {spacedLinkCode(code)}
      </p>
      <p className="kivo-link-waiting__hint">
        {COPY.newCode(formatExpiry(request.code_expires_at ?? request.expires_at, now))}
      </p>
      <KivoLoader variant="wind" size={48} decorative />
      <p role="status">{COPY.waiting}</p>
    </div>
  )
}
