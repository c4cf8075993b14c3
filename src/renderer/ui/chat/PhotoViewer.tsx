/*
 * Shows one photo in a centred dialog that is as wide as its content. A Blob goes through
 * BlobImage and a string straight into an img; without alt, the name serves as title and
 * alternative text.
 */
import './photoViewer.css'
import type { ReactNode } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { BlobImage } from './BlobImage.tsx'

interface PhotoViewerProps {
  src: string | Blob
  name: string
  alt?: string
  footer?: ReactNode
  onClose: () => void
}

/** One photo, as large as the window allows. */
export function PhotoViewer({ src, name, alt = name, footer, onClose }: PhotoViewerProps) {
  return (
    <Dialog title={name} className="kivo-photo-viewer" width="fit-content" centered footer={footer} onClose={onClose}>
      {src instanceof Blob ? (
        <BlobImage className="kivo-photo-viewer__photo" blob={src} alt={alt} />
      ) : (
        <img className="kivo-photo-viewer__photo" src={src} alt={alt} />
      )}
    </Dialog>
  )
}
