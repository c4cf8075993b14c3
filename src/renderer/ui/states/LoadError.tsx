/*
 * Shows an alert for something that couldn't be loaded, with a button that runs `onRetry`. While
 * `useKeysShut` returns a value, the locked wording and `recover` take over.
 */
import { useTransition } from 'react'

import './loaderr.css'
import { ActionButton } from '#ui/ActionButton.tsx'

import { useKeysShut } from './keysShut.ts'
import { KEYS_SHUT_COPY, loadErrorCopy } from './stateCopy.ts'

export interface LoadErrorProps {
  /** A plural, such as "calls", or one thing with its article. */
  what: string
  onRetry: () => unknown
  /** These replace the sentences made from `what`. */
  title?: string
  text?: string
}

export function LoadError({ what, onRetry, ...words }: LoadErrorProps) {
  // `busy` lasts until whatever `onRetry` returns has settled, since the transition awaits it.
  const [busy, retry] = useTransition()
  const keysShut = useKeysShut()
  // Later spreads win: the wording made from `what`, then the caller's, then the locked one.
  const copy = { ...loadErrorCopy(what), ...words, ...(keysShut && KEYS_SHUT_COPY) }

  return (
    <div className="kivo-loaderr" role="alert">
      <p className="kivo-loaderr__title">{copy.title}</p>
      {copy.text && <p className="kivo-text-quiet kivo-loaderr__text">{copy.text}</p>}
      <ActionButton
        className="kivo-loaderr__action"
        busy={busy}
        onClick={keysShut ? keysShut.recover : () => retry(async () => void (await onRetry()))}
      >
        {busy ? copy.busy : copy.action}
      </ActionButton>
    </div>
  )
}
