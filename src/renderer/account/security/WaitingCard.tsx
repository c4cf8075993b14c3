/*
 * Shows the device requests the viewer may answer, each with its verification code and buttons to
 * approve or deny. The pending list is polled and filtered before it is cached, and an answer
 * reloads the section's queries so that the list follows. With nothing to answer, the card stays
 * hidden.
 */
import { useAnswerLinkRequest } from '#renderer/account/devices/approveLinkRequest.ts'

import './waitingCard.css'
import { DeviceIcon } from '#renderer/account/devices/DeviceIcon.tsx'
import { requestCopy } from '#renderer/account/devices/deviceWords.ts'
import { VerificationCode } from '#renderer/account/devices/VerificationCode.tsx'
import { CardBody, RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { useNow } from '#ui/useNow.ts'

import { SECURITY_KEY } from './securityKey.ts'

const POLL_MS = 15_000

/** Whoever holds the practice key may hand it over; handing over lines is for admins. */
const waitingRequests = (requests: PendingLinkRequest[], admin: boolean) =>
  requests.filter((request) => (request.scope_type === 'practice' ? request.can_approve === true : admin))

export function WaitingCard({ admin }: { admin: boolean }) {
  // The filtered list is what gets cached, so admin belongs in the key; without it, a list
  // filtered for an admin could be shown to someone who isn't one.
  const requests = useLoad({
    key: [...SECURITY_KEY, 'waiting', admin],
    // A practice request counts only if can_approve is exactly true, even for an admin: undefined
    // leaves it out. Other scopes depend on admin alone.
    load: async () => waitingRequests(await window.kivo.deviceLinks.listPending(), admin),
    live: { pollMs: POLL_MS },
  })
  // An empty list or a first read still under way shows nothing. A failed or stale read keeps the
  // card, so that Loaded gets to present that state and requests don't go missing silently.
  if (!requests.data?.length && !requests.failed && !requests.stale) return null
  return (
    <SettingsSection title="Waiting for you">
      <Loaded from={requests} what="device requests">
        {(list) => list.map((request) => <WaitingRequest key={request.request_id} request={request} />)}
      </Loaded>
    </SettingsSection>
  )
}

/**
 * Hooks can't be called inside the map above, so each request is a component with its own answer
 * and error.
 */
function WaitingRequest({ request }: { request: PendingLinkRequest }) {
  const answer = useAnswerLinkRequest(request, () => reloadQueries(SECURITY_KEY))
  const copy = requestCopy(request, useNow().getTime())
  return (
    <div className="kivo-waiting-card__request" role="group" aria-label={copy.title}>
      <SettingsRow icon={<DeviceIcon platform={request.platform} />} label={copy.title} description={copy.detail} />
      <CardBody>
        <p className="kivo-waiting-card__check">
          {copy.check}
          <VerificationCode code={request.verification_code} />
        </p>
        <RowEnd>
          <ActionButton look="filled" busy={answer.busy} onClick={() => answer.run('approve')}>
            {answer.isBusy('approve') ? 'Approving…' : 'Approve'}
          </ActionButton>
          <LinkButton tone="urgent" disabled={answer.busy} onClick={() => answer.run('deny')}>
            {copy.deny}
          </LinkButton>
        </RowEnd>
        <ErrorLine>{answer.error}</ErrorLine>
      </CardBody>
    </div>
  )
}
