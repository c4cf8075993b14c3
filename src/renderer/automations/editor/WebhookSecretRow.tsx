/*
 * Shows the signing secret of an automation on request and lets someone replace it. `info` decides
 * what is drawn: undefined offers Show, an object reveals the secret with a copy button, and null
 * removes the row. Loading and rotating both end in `show`, so a new secret appears without
 * another request.
 */
import './webhookSecretRow.css'
import { useId, useState } from 'react'

import { AUTOMATION_FAILURE, repeatable } from '#renderer/automations/automationFailure.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { WebhookSecretInfo } from '#shared/automations/automation.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { EyeIcon, RefreshIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/** The secret with which the service signs what the step sends. It is read only when someone asks to see it. */
export function WebhookSecretRow({ flowId }: { flowId: string }) {
  // A generated id keeps the label unique if several rows are on the page.
  const labelId = useId()
  /** Null: the automation has none. */
  const [info, setInfo] = useState<WebhookSecretInfo | null | undefined>(undefined)
  // The explanation below names the header before anything is loaded, so it needs a starting
  // value. The name that comes with a secret replaces it, and stays when `info` is cleared.
  const [header, setHeader] = useState('X-Kivo-Signature')
  const [asking, setAsking] = useState(false)
  const [copyFailed, setCopyFailed] = useState(false)

  // A copy error belongs to the secret that was shown before, so it is dropped here too.
  function show(shown: WebhookSecretInfo | null) {
    setInfo(shown)
    setCopyFailed(false)
    if (shown) setHeader(shown.signature_header)
  }

  const load = useAction(() => window.kivo.formsAutomations.webhookSecret(flowId), {
    ...repeatable('Couldn’t load the secret. Try again.'),
    check: null,
    inline: true,
    onDone: show,
  })
  const rotate = useAction(
    async () => {
      try {
        return await window.kivo.formsAutomations.rotateWebhookSecret(flowId)
      } catch (error) {
        // The old secret may be dead by now.
        setInfo(undefined)
        // Without this the action would end normally with undefined, and the failure would go
        // untold.
        throw error
      }
    },
    {
      ...AUTOMATION_FAILURE,
      failure: 'Couldn’t make a new secret. Try again.',
      check: null,
      inline: true,
      onDone: show,
    },
  )
  const error = copyFailed ? 'Couldn’t copy. Select it and copy instead.' : (rotate.error ?? load.error)

  async function confirm() {
    // An old load error would otherwise show again once the rotation succeeds.
    load.clear()
    await rotate.attempt()
    setAsking(false)
  }

  // This has to follow the hooks, because React needs the same hooks in each render.
  if (info === null) return null
  return (
    <div className="kivo-webhook-secret-row" role="group" aria-labelledby={labelId}>
      <span id={labelId} className="kivo-webhook-secret-row__label">
        Signing secret
      </span>
      <div className="kivo-webhook-secret-row__controls">
        {info ? (
          <>
            <code>{info.secret}</code>
            <CopyButton text={info.secret} copiedName="Secret copied." autoFocus onFailed={() => setCopyFailed(true)} />
          </>
        ) : (
          <LinkButton
            icon={<EyeIcon size={14} />}
            disabled={load.busy}
            onClick={() => {
              // `error` takes a rotate error before a load error, so an old one would hide why
              // this load failed.
              rotate.clear()
              load.run()
            }}
          >
            {load.busy ? 'Loading…' : 'Show'}
          </LinkButton>
        )}
        <LinkButton icon={<RefreshIcon size={14} />} onClick={() => setAsking(true)}>
          Rotate
        </LinkButton>
      </div>
      <p className="kivo-text-quiet">
        Each request carries a signature in the {header} header, made with this secret. Check it on your side to know it
        came from Kivo.
      </p>
      <ErrorLine>{error}</ErrorLine>
      <Dialog
        open={asking}
        title="Make a new secret?"
        width={440}
        centered
        busy={rotate.busy}
        action={{ label: 'Rotate', busyLabel: 'Rotating…', danger: true, onClick: confirm }}
        onClose={() => setAsking(false)}
      >
        The old secret stops working right away. Update the system that checks it.
      </Dialog>
    </div>
  )
}
