import './loaderr.css'
import { useState } from 'react'

import { loadErrorCopy } from './stateCopy.ts'

export interface LoadErrorProps {
  /** A plural, such as "calls". */
  what: string
  onRetry: () => unknown
}

export function LoadError({ what, onRetry }: LoadErrorProps) {
  const [busy, setBusy] = useState(false)
  const copy = loadErrorCopy(what)

  async function retry() {
    setBusy(true)
    try {
      await onRetry()
    } finally {
      setBusy(false)
    }
  }

  return (
    <div className="kivo-loaderr" role="alert">
      <p className="kivo-loaderr__title">{copy.title}</p>
      <p className="kivo-loaderr__text">{copy.text}</p>
      <button
        type="button"
        className="kivo-btn-tinted kivo-loaderr__action"
        disabled={busy}
        aria-busy={busy}
        onClick={() => void retry()}
      >
        {busy ? copy.busy : copy.action}
      </button>
    </div>
  )
}
