import type { ReactNode } from 'react'

import { CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { ChatUpload } from './useChatUpload.ts'

import './uploadParts.css'

/** How an upload went, with a way on after a failure; `children` while there is nothing to tell of it. */
export function UploadStatus({ upload, children }: { upload: ChatUpload; children?: ReactNode }) {
  const { busy, isSaved, error } = upload
  function content() {
    if (busy) return 'Uploading…'
    if (error) {
      const { text, action } = error
      return (
        <span className="kivo-text-urgent">
          {text} {action && <LinkButton onClick={upload[action.does]}>{action.label}</LinkButton>}
        </span>
      )
    }
    return isSaved ? <Done>Saved</Done> : children
  }
  return (
    <div className="kivo-text-quiet kivo-upload-parts__status" role="status">
      {content()}
    </div>
  )
}

export const Done = ({ children }: { children: ReactNode }) => (
  <>
    <CheckIcon size={14} /> {children}
  </>
)
