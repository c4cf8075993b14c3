/*
 * Shows what stands in the way of sharing a form, its link, and the other ways to pass it on. The
 * notice is worked out from the form's state and its count of unpublished changes, and it also
 * decides which button stands out: the one that publishes, or the one that copies the link. The
 * link appears only once the form has an address. The website steps are the parent's to open,
 * while sending to a client closes the dialog first.
 */
import { useState, type ReactNode } from 'react'

import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import type { ShareDialogProps } from '#renderer/formBuilder/page/panelProps.ts'
import { displayLink, shareNotice } from '#renderer/formspec/edit/formSharing.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { ChevronRightIcon, GlobeIcon, InfoIcon, SendIcon } from '#ui/icons/icons.ts'
import { useBriefly } from '#ui/useBriefly.ts'

import { FormQrCode } from './FormQrCode.tsx'

/**
 * `onChanged` stays with the website steps. `onWebsite` replaces `startOnWebsite`, as the parent
 * holds which panel is shown.
 */
type SharePanelProps = Omit<ShareDialogProps, 'onChanged' | 'startOnWebsite'> & { onWebsite: () => void }

export function SharePanel({
  form,
  onClose,
  onNavigate,
  onWebsite,
  changes = 0,
  publishing = false,
  onPublish,
}: SharePanelProps) {
  const { canSend, open } = useSendForms()
  // Falsy if there is nothing to say, hence the optional access to its kind further down. Its kind
  // also serves as the key of FormLink.
  const notice = shareNotice(form.is_enabled, form.hosted_url !== null, changes)

  // Takes the function as an argument because `onPublish` is optional and is known to be there
  // only where the button is drawn.
  async function publish(run: () => Promise<boolean>) {
    // Only a publish that resolves to false closes the dialog. After a successful one it stays
    // open, so the link can be copied right away.
    if (!(await run())) onClose()
  }
  function send() {
    // Closes this dialog before the next one opens or the page changes, so that the two don't
    // overlap. Someone who can't send is taken to the list of sent forms instead.
    onClose()
    if (canSend) open({ what: { kind: 'form', id: form.form_id } })
    else onNavigate('/forms/sent')
  }

  return (
    <div className="kivo-share-dialog">
      <p className="kivo-text-muted">Anyone with the link can open the form and fill it out.</p>
      {notice && (
        <div className="kivo-share-dialog__notice" role="status">
          <InfoIcon size={16} />
          <span>{notice.text}</span>
          {onPublish && (
            <ActionButton
              look={notice.kind === 'unpublished' ? 'filled' : 'tinted'}
              autoFocus={notice.kind === 'unpublished'}
              disabled={publishing}
              aria-busy={publishing}
              onClick={() => void publish(onPublish)}
            >
              {publishing ? 'Publishing…' : notice.action}
            </ActionButton>
          )}
        </div>
      )}
      {form.hosted_url && (
        // Publishing removes the pressed button, so the main one starts anew and takes the focus.
        <FormLink key={notice?.kind} url={form.hosted_url} name={form.name} isMain={notice?.kind !== 'unpublished'} />
      )}
      <section className="kivo-share-dialog__ways">
        <h3>Other ways to share</h3>
        <Way
          icon={<GlobeIcon size={18} />}
          title="Put it on your website"
          text="Show the form on a page of your site"
          onClick={onWebsite}
        />
        <Way
          icon={<SendIcon size={18} />}
          title="Send to a client"
          text="They get a private link by email"
          onClick={send}
        />
      </section>
    </div>
  )
}

/**
 * The parent keys this by the kind of notice, so a new kind mounts it afresh. That also folds the
 * QR code away and forgets a failed copy.
 */
function FormLink({ url, name, isMain }: { url: string; name: string; isMain: boolean }) {
  const openLink = useOpenLink()
  const [isFailed, showFailed] = useBriefly(2000)
  // The code is mounted only on request, which spares drawing the large canvas for those who just
  // copy the link.
  const [hasCode, setHasCode] = useState(false)
  return (
    <section className="kivo-share-dialog__link">
      <h3>Form link</h3>
      <p className="kivo-text-cut kivo-share-dialog__url" title={url}>
        {displayLink(url)}
      </p>
      <div className="kivo-flow-row">
        <CopyButton
          text={url}
          label="Copy link"
          copiedName="Link copied"
          look={isMain ? 'filled' : 'tinted'}
          autoFocus={isMain}
          withIcon
          onFailed={showFailed}
        />
        <ActionButton onClick={() => openLink(url)}>Open</ActionButton>
        <ActionButton aria-expanded={hasCode} onClick={() => setHasCode(!hasCode)}>
          QR code
        </ActionButton>
      </div>
      {isFailed && <ErrorLine>Couldn’t copy. Select the link and copy it.</ErrorLine>}
      {hasCode && <FormQrCode url={url} name={name} />}
    </section>
  )
}

interface WayProps {
  icon: ReactNode
  title: string
  text: string
  onClick: () => void
}

/**
 * The whole row is one button, so icon, title and text all take the click.
 */
function Way({ icon, title, text, onClick }: WayProps) {
  return (
    <button type="button" className="kivo-share-dialog__way" onClick={onClick}>
      {icon}
      <span>
        <strong>{title}</strong> <span>{text}</span>
      </span>
      <ChevronRightIcon size={16} />
    </button>
  )
}
