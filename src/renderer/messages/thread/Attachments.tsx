/*
 * Loads a text's files as they come near the view and shows each as a picture or as a row to open
 * or save. Attachments draws a placeholder for each expected file, and the first one within reach
 * turns loading on. The reads of all texts then queue behind one another through the shared
 * lastRead, and the files replace the placeholders when they arrive.
 */
import './attachments.css'
import { useCallback, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { AttachedFile } from '#shared/messages/messages.ts'
import { dots, fileSize } from '#shared/values/words.ts'
import { BlobImage } from '#ui/chat/BlobImage.tsx'
import { PhotoViewer } from '#ui/chat/PhotoViewer.tsx'
import { DownloadIcon, FileIcon, PaperclipIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/**
 * Any other type gets a file row, even another kind of image.
 */
const PICTURE_TYPES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']
/**
 * Starts 600 pixels before a placeholder scrolls into view. Unlike rootMargin, scrollMargin also
 * reaches beyond the edges of nested scrolling areas.
 */
const LOAD_AHEAD = { scrollMargin: '600px', threshold: 0 }

/**
 * The end of the queue, shared by all texts on the page. It must never reject, or every later read
 * would fail with it.
 */
let lastRead: Promise<unknown> = Promise.resolve()

/** One text's files at a time: several megabytes arriving together would hold up the page. */
function readAttachments(messageId: string): Promise<AttachedFile[]> {
  // The caller gets the read itself, with its failure, while the queue gets a promise that always
  // resolves. Resolving to null keeps the queue from holding on to the files.
  const read = lastRead.then(() => window.kivo.messages.attachments(messageId))
  lastRead = Promise.allSettled([read]).then(() => null)
  return read
}

/** A text's files. They are fetched once, when they come near the view. */
export function Attachments({ messageId, count }: { messageId: string; count: number }) {
  const [isNear, setNear] = useState(false)
  const files = useLoad({
    key: ['messages', 'attachments', messageId],
    load: () => readAttachments(messageId),
    enabled: isNear,
    freshMs: Infinity,
  })
  // Keeps the same function between renders, as React would otherwise detach the ref and observe
  // again each time. React calls the returned function when the placeholder goes away, which ends
  // its observer.
  const watch = useCallback((placeholder: HTMLDivElement) => {
    const observer = new IntersectionObserver(
      (seen) => seen.some((one) => one.isIntersecting) && setNear(true),
      LOAD_AHEAD,
    )
    observer.observe(placeholder)
    return () => observer.disconnect()
  }, [])

  // An answer without files gets the same note as a failed load, since the placeholders would
  // otherwise give way to nothing.
  if (files.failed || files.data?.length === 0) {
    return (
      <p className="kivo-attachments__note">
        Couldn’t open the attachment. <LinkButton onClick={() => void files.reload()}>Try again</LinkButton>
      </p>
    )
  }
  return (
    <div className="kivo-attachments">
      {files.data?.map((attached, index) => <Attachment key={index} attached={attached} />) ??
        Array.from({ length: count }, (_, index) => (
          <div key={index} ref={watch} className="kivo-attachments__placeholder" />
        ))}
    </div>
  )
}

/** Stands for files that went out from here and haven't come back from the service. */
export function PendingAttachments() {
  return (
    <p className="kivo-attachments__note">
      <PaperclipIcon size={14} /> Attachment
    </p>
  )
}

/** By its name, as the computer goes by that: the sender may claim another kind. */
const kindOf = (name: string, mime: string) => (/\.(\w+)$/.exec(name)?.[1] ?? mime.split('/')[1] ?? '').toUpperCase()

function Attachment({ attached }: { attached: AttachedFile }) {
  const { mime, size, file, filename = '' } = attached
  const [isBroken, setBroken] = useState(false)
  const [isViewed, setViewed] = useState(false)
  const save = useAction(() => window.kivo.messages.saveAttachment(file, mime, filename), {
    failure: 'Couldn’t save the file. Check disk space and permissions.',
  })
  const open = useAction(() => window.kivo.messages.openAttachment(file, mime, filename), {
    failure: 'Couldn’t open the file. Save it instead.',
  })
  // Only for display. Saving and opening pass on the filename as it came, which may be empty.
  const name = filename || (mime.startsWith('image/') ? 'photo' : 'file')
  const saveButton = (label: string) => (
    <button
      type="button"
      className="kivo-attachments__save"
      aria-label={label}
      title={label}
      onClick={() => save.run()}
    >
      <DownloadIcon size={16} />
    </button>
  )

  // A picture that can't be drawn ends up here too, so it can still be opened or saved. A nameless
  // image/heic file shows as "photo" with the kind HEIC.
  if (!PICTURE_TYPES.includes(mime) || isBroken) {
    return (
      <div className="kivo-attachments__file">
        <button type="button" className="kivo-attachments__open" onClick={() => open.run()}>
          <FileIcon size={22} />
          <span className="kivo-attachments__name">{name}</span>{' '}
          <small>{dots(kindOf(name, mime), fileSize(size))}</small>
        </button>
        {saveButton(`Save ${name}`)}
      </div>
    )
  }
  // The picture has an empty alt because the button around it already carries the name.
  return (
    <div className="kivo-attachments__photo">
      <button type="button" aria-label={`Open photo ${name}`} onClick={() => setViewed(true)}>
        <BlobImage blob={file} alt="" onError={() => setBroken(true)} />
      </button>
      {saveButton(`Save photo ${name}`)}
      {isViewed && <PhotoViewer src={file} name={name} onClose={() => setViewed(false)} />}
    </div>
  )
}
