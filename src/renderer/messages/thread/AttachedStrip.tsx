import './attachedStrip.css'
import { useCallback } from 'react'

import { XIcon } from '#ui/icons/icons.ts'

/** The files that go out with the text being written. */
export function AttachedStrip({ files, onRemove }: { files: File[]; onRemove: (file: File) => void }) {
  return (
    <ul className="kivo-attached-strip" aria-label="Attached files">
      {files.map((file, index) => (
        <li key={index} className="kivo-attached-strip__file" title={file.name}>
          {file.type.startsWith('image/') ? <Thumbnail file={file} /> : file.name.split('.').at(-1)?.toUpperCase()}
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

function Thumbnail({ file }: { file: File }) {
  const show = useCallback(
    (image: HTMLImageElement) => {
      const url = URL.createObjectURL(file)
      image.src = url
      return () => URL.revokeObjectURL(url)
    },
    [file],
  )
  return <img ref={show} className="kivo-attached-strip__picture" alt={file.name} />
}
