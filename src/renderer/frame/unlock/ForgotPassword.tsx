import './forgotPassword.css'
import { useState } from 'react'

import { kivoConfig } from '#renderer/data/kivoConfig.ts'

import { FORGOT_PASSWORD_COPY as COPY } from './keysCopy.ts'

export function ForgotPassword({ onClose }: { onClose: () => void }) {
  const [error, setError] = useState<string | null>(null)
  const reset = () => {
    setError(null)
    const { passwordResetUrl } = kivoConfig
    window.kivo.system.openExternal(passwordResetUrl).catch(() => setError(`Open ${passwordResetUrl} in your browser.`))
  }

  return (
    <section className="kivo-forgot-password">
      <h2 className="kivo-forgot-password__title">{COPY.title}</h2>
      <p>{COPY.text}</p>
      <div className="kivo-forgot-password__actions">
        <button type="button" className="kivo-btn-tinted" autoFocus onClick={reset}>
          {COPY.action}
        </button>
        <button type="button" className="kivo-btn-tinted" onClick={onClose}>
          {COPY.close}
        </button>
      </div>
      {error && <p role="alert">{error}</p>}
    </section>
  )
}
