/*
 * Shows an opened photo at full size and lets the user save it after entering a password. Save
 * photo swaps the viewer for the password step, which runs savePhoto; closing either one calls the
 * same onClose.
 */
import { Button } from 'antd'
import { useState } from 'react'

import { PasswordBeforeExport } from '#renderer/data/saving/PasswordBeforeExport.tsx'
import { PhotoViewer } from '#ui/chat/PhotoViewer.tsx'
import { DownloadIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

import { SECURE_COPY } from './secureChatCopy.ts'
import type { OpenedPhoto } from './SecureChatImage.tsx'

interface SecurePhotoViewerProps {
  sessionId: string
  photo: OpenedPhoto
  onClose: () => void
}

export function SecurePhotoViewer({ sessionId, photo: { messageId, image, url }, onClose }: SecurePhotoViewerProps) {
  const toast = useToast()
  const [saving, setSaving] = useState(false)

  /** Cancelling the file dialog closes this one too. */
  async function savePhoto(password: string): Promise<true> {
    // A cancelled file dialog resolves with saved false: no toast appears, yet the step still ends
    // as done. A rejected call isn't caught here, so it reaches the password step, which holds the
    // failure text.
    const { saved } = await window.kivo.secureChat.saveImage(sessionId, messageId, password)
    if (saved) toast.success(SECURE_COPY.saveDone)
    return true
  }

  if (saving)
    return (
      <PasswordBeforeExport
        title={SECURE_COPY.saveTitle}
        text={SECURE_COPY.saveText}
        confirmLabel="Save"
        failureText={SECURE_COPY.saveFailed}
        run={savePhoto}
        onClose={onClose}
      />
    )

  return (
    <PhotoViewer
      src={url}
      name={image.name}
      alt={`Photo: ${image.name}`}
      onClose={onClose}
      footer={
        <Button icon={<DownloadIcon size={16} />} onClick={() => setSaving(true)}>
          Save photo
        </Button>
      }
    />
  )
}
