/*
 * Explains in a status box what is wrong with a line's 911 setup and gives admins the means to fix
 * it. It keeps no state: the caller works out `state`, runs the retry and passes `busy` and
 * `error` back in.
 */
import { ActionButton } from '#ui/ActionButton.tsx'

import './e911Status.css'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SirenIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { LineE911State } from './e911State.ts'

export interface E911BannerProps {
  state: LineE911State
  admin: boolean
  busy: boolean
  error?: string | null
  onRetry: () => void
  /**
   * Without it a line in `no_address` shows no link to choose one, only the retry.
   */
  onChoose?: (() => void) | undefined
}

/** Above a line whose 911 setup isn't in order. */
export function E911Banner({ state, admin, busy, error, onRetry, onChoose }: E911BannerProps) {
  // `e911State` gives this tone to lines that are active or use a local line, and those need no
  // banner.
  if (state.tone === 'tint') return null
  return (
    <div className="kivo-e911-status" data-tone={state.tone} role="status">
      <SirenIcon size={20} className="kivo-e911-status__icon" />
      <div className="kivo-text-quiet kivo-e911-status__text">
        <strong className="kivo-e911-status__title">{state.title}</strong>
        <p>{state.body}</p>
        {!admin && state.canRetry && <p>Ask an owner or admin at your practice to fix it.</p>}
        <ErrorLine>{error}</ErrorLine>
      </div>
      {admin && state.kind === 'no_address' && onChoose && (
        <LinkButton onClick={onChoose}>Choose an address</LinkButton>
      )}
      {admin && state.canRetry && (
        <ActionButton look="filled" busy={busy} onClick={onRetry}>
          {busy ? 'Trying…' : state.retryLabel}
        </ActionButton>
      )}
    </div>
  )
}
