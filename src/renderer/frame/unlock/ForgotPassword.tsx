/*
 * Explains how to reset a forgotten password and opens the website for it in the browser. Nothing
 * is reset here: the person comes back and unlocks with the new password.
 */
import { useState } from 'react'

import './forgotPassword.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { OPENED_BY_KEYS } from '#renderer/frame/recovery/openedByKeys.ts'
import { ActionButton } from '#ui/ActionButton.tsx'

import { FORGOT_PASSWORD_COPY as COPY } from './keysCopy.ts'

export function ForgotPassword({ onClose }: { onClose: () => void }) {
  const [error, setError] = useState<string | null>(null)
  const reset = () => {
    // Takes away the message of an earlier try, so that one seen after this click belongs to this
    // click.
    setError(null)
    const { passwordResetUrl } = kivoConfig
    // If the browser can't be opened, the address itself is shown, so the person can still get
    // there by hand.
    window.kivo.system.openExternal(passwordResetUrl).catch(() => setError(`Open ${passwordResetUrl} in your browser.`))
  }

  return (
    <section className="kivo-forgot-password">
      <h2 className="kivo-forgot-password__title">{COPY.title}</h2>
      <p>
        Reset it on the Kivo website. Then come back, unlock with the new password, and enter your recovery code to
        bring back your {OPENED_BY_KEYS}. Don’t sign out first: that can lock them for good.
      </p>
      <div className="kivo-forgot-password__actions">
        <ActionButton autoFocus onClick={reset}>
          {COPY.action}
        </ActionButton>
        <ActionButton onClick={onClose}>{COPY.close}</ActionButton>
      </div>
      {error && <p role="alert">{error}</p>}
    </section>
  )
}
