/*
 * Shows the diagnostics in a dialog, with buttons to copy them or write to support. The preview is
 * read here once, while the buttons and their error come from useSupportActions, so a failed
 * preview doesn't disable them.
 */
import './support.css'
import { Button } from 'antd'
import { useEffect, useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { HELP_COPY, SUPPORT_COPY } from './helpCopy.ts'
import { readDiagnostics } from './readDiagnostics.ts'
import { SupportAddress } from './SupportAddress.tsx'
import { useSupportActions } from './useSupportActions.ts'

/** Shows the diagnostics before anything is sent. */
export function ContactSupportModal({ onClose }: { onClose: () => void }) {
  const { copy, copyAddress, write, copied, addressCopied, error } = useSupportActions()
  // Empty until the read succeeds. The preview shows a blank meanwhile, so that its box doesn't
  // collapse.
  const [lines, setLines] = useState<string[]>([])

  // Runs once per mount; the preview isn't read again while the dialog stays open.
  useEffect(() => {
    readDiagnostics().then(setLines, () => {
      // The buttons still work and try again.
    })
  }, [])

  return (
    <Dialog
      title={HELP_COPY.contact}
      width={560}
      error={error}
      onClose={onClose}
      footer={
        <>
          <Button onClick={copy}>{copied ? SUPPORT_COPY.copied : SUPPORT_COPY.copyDiagnostics}</Button>
          <Button type="primary" onClick={write}>
            {SUPPORT_COPY.write}
          </Button>
        </>
      }
    >
      <div className="kivo-support__dialog">
        <p>{SUPPORT_COPY.opens}</p>
        <pre className="kivo-support__preview" role="group" aria-label="Diagnostics">
          {lines.join('\n') || ' '}
        </pre>
        <p className="kivo-text-quiet">{SUPPORT_COPY.noClients}</p>
        <p className="kivo-text-quiet">
          {SUPPORT_COPY.didNotOpen}
          <SupportAddress onCopy={copyAddress} copied={addressCopied} />
        </p>
      </div>
    </Dialog>
  )
}
