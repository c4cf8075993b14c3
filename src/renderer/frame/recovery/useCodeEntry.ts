import { useState, type FormEvent } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { useForgetTyped } from '#renderer/frame/unlock/useForgetTyped.ts'

import { codeComplete } from './recoveryCode.ts'
import { failureText, TRY_AGAIN } from './recoveryCopy.ts'

type Answer = { ok: true } | { ok: false; reason: string; retryAt?: number }

interface CodeEntry {
  send: (code: string) => Promise<Answer>
  errorText?: (reason: string, retryAt?: number) => string
  onDone: () => void
}

/** The entry of a recovery code: typed, checked, or refused with a reason. It stays busy after a success. */
export function useCodeEntry({ send, errorText = failureText, onDone }: CodeEntry) {
  const [code, setCode] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  useForgetTyped(code, () => setCode(''), busy)

  async function submit(event?: FormEvent) {
    event?.preventDefault()
    if (busy) return
    if (!codeComplete(code)) return setError(failureText('format'))
    const isCurrent = sameSession()
    setBusy(true)
    setError(null)
    const answer = await send(code).catch(() => null)
    // Whoever has signed out meanwhile would end up in a shell without a session.
    if (!isCurrent()) return
    if (answer?.ok) return onDone()
    setError(answer ? errorText(answer.reason, answer.retryAt) : TRY_AGAIN)
    setBusy(false)
  }

  function onChange(next: string) {
    setCode(next)
    setError(null)
  }

  const start = (event?: FormEvent) => void submit(event)
  return { field: { code, busy, error, onChange }, busy, complete: codeComplete(code), submit: start }
}
