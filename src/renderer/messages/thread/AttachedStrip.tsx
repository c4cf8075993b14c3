/*
 * Lists the picked files, pictures as thumbnails and others by their extension, and leaves the
 * removing to the parent, which holds the list.
 */
import './attachedStrip.css'
import { BlobImage } from '#ui/chat/BlobImage.tsx'
import { XIcon } from '#ui/icons/icons.ts'

/** The files that go out with the text being written. */
export function AttachedStrip({ files, onRemove }: { files: File[]; onRemove: (file: File) => void }) {
  // "notes.pdf" shows as PDF, and a name without a dot shows whole, in capitals. onRemove gets the
  // file itself, so two files of the same name stay apart.
  return (
    <ul className="kivo-attached-strip" aria-label="Attached files">
      {files.map((file, index) => (
        <li key={index} className="kivo-text-caption kivo-attached-strip__file" title={file.name}>
          {file.type.startsWith('image/') ? (
            <BlobImage blob={file} className="kivo-attached-strip__picture" alt={file.name} />
          ) : (
            file.name.split('.').at(-1)?.toUpperCase()
          )}
          <button
            type="button"
            className="kivo-attached-strip__remove"
            aria-label={`Remove ${file.name}`}
            onClick={() => onRemove(file)}
          >
            <XIcon size={12} />
          </button>
        </li>
      ))}
    </ul>
  )
}
