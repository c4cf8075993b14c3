/*
 * Holds one dialog that switches between two panels, the link with its ways to share and the steps
 * for a website. Title and width change along with the panel. The props for publishing are passed
 * on only to the first panel, and `onChanged` only to the second.
 */
import './shareDialog.css'
import { useState } from 'react'

import type { ShareDialogProps } from '#renderer/formBuilder/page/panelProps.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { SharePanel } from './SharePanel.tsx'
import { WebsitePanel } from './WebsitePanel.tsx'

export function ShareDialog({
  form,
  onClose,
  onChanged,
  onNavigate,
  startOnWebsite = false,
  ...offer
}: ShareDialogProps) {
  // `startOnWebsite` counts only when the dialog is first mounted. Changing it later doesn't
  // switch the panel.
  const [onWebsite, setOnWebsite] = useState(startOnWebsite)
  return (
    <Dialog
      centered
      title={onWebsite ? 'Put it on your website' : 'Share this form'}
      width={onWebsite ? 560 : 480}
      onClose={onClose}
    >
      {onWebsite ? (
        <WebsitePanel form={form} onBack={() => setOnWebsite(false)} onChanged={onChanged} />
      ) : (
        <SharePanel
          form={form}
          onClose={onClose}
          onNavigate={onNavigate}
          onWebsite={() => setOnWebsite(true)}
          {...offer}
        />
      )}
    </Dialog>
  )
}
