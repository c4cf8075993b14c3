/*
 * Tells how a sent fax went and offers what fits that outcome. The cases are tested in order:
 * still sending, then not delivered, then delivered. Sending again goes through the page's shared
 * action, whose second argument is true when the user wants to change the number first.
 */
import { Line, Quiet } from '#renderer/fax/FaxPane.tsx'
import { FAX_COPY, FAX_WORDS } from '#renderer/fax/model/faxCopy.ts'
import { deliveredWords, faxFailureText } from '#renderer/fax/model/faxWords.ts'
import { useDownloadConfirmation } from '#renderer/fax/model/useFaxAction.ts'
import { isSending } from '#shared/practice/fax.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CheckCircleIcon, FileCheckIcon, RetryIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import type { FaxDetailModel } from './useFaxDetail.ts'

/**
 * An empty sub leaves out the separating dot too, so the title stands alone.
 */
function Status({ title, sub }: { title: string; sub: string }) {
  return (
    <span>
      <b>{title}</b> {sub && <Quiet>· {sub}</Quiet>}
    </span>
  )
}

/** How a sent fax went, and what can be done about it. */
export function SentStatus({ detail: { fax, page, clientName, openClient } }: { detail: FaxDetailModel }) {
  const confirmation = useDownloadConfirmation()
  const { sendAgain } = page
  // Resending needs the stored file, and waits while the page's resend action is busy, which
  // blocks both buttons at once.
  const cannotResend = !fax.hasFile || sendAgain.busy
  const clientLink = clientName && <LinkButton onClick={openClient}>Open {clientName}</LinkButton>

  if (isSending(fax)) {
    return (
      <Line>
        <KivoLoader variant="trace" size={20} label={FAX_WORDS.sending} />
        <Status title={FAX_WORDS.sending} sub={FAX_COPY.sendingHint} />
      </Line>
    )
  }

  // Sending was ruled out above, so any status other than delivered is shown as a failure here.
  // Moving this check up would report faxes still on their way as failed.
  if (fax.status !== 'delivered') {
    return (
      <>
        <Line>
          <StatusDot tone="attention" label={FAX_WORDS.didntGoThrough} />
          <Status title={FAX_WORDS.didntGoThrough} sub={faxFailureText(fax)} />
        </Line>
        <Line>
          <ActionButton look="filled" disabled={cannotResend} onClick={() => sendAgain.run(fax, false)}>
            <RetryIcon size={16} />
            {FAX_COPY.sendAgain}
          </ActionButton>
          <ActionButton disabled={cannotResend} onClick={() => sendAgain.run(fax, true)}>
            {FAX_COPY.changeNumber}
          </ActionButton>
          {clientLink}
        </Line>
      </>
    )
  }

  // Both are needed: the feature must be on and this fax must have a confirmation. The same flag
  // governs the note about the client below, so that note can't appear without the download
  // button.
  const confirmed = page.faxes.features.confirmation && fax.hasConfirmation
  return (
    <>
      <Line>
        <CheckCircleIcon size={18} />
        <Status {...deliveredWords(fax)} />
      </Line>
      <Line>
        {confirmed && (
          <ActionButton onClick={() => confirmation.run(fax.id)}>
            <FileCheckIcon size={16} />
            {FAX_COPY.downloadConfirmation}
          </ActionButton>
        )}
        {clientLink}
        <LinkButton disabled={cannotResend} onClick={() => sendAgain.run(fax, false)}>
          {FAX_COPY.sendAgain}…
        </LinkButton>
      </Line>
      {confirmed && clientName && <Quiet>{FAX_COPY.confirmationSaved(clientName)}</Quiet>}
    </>
  )
}
