/*
 * Runs linking by recovery code as a small state machine: a complete code opens the question, the
 * other devices are fetched for it, and the confirmed link sends the code. Going back or failing
 * returns to the field. Success hands over to onLinked.
 */
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { codeComplete } from '#renderer/frame/recovery/recoveryCode.ts'
import { useForgetTyped } from '#renderer/frame/unlock/useForgetTyped.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { errText } from '#ui/errText.ts'

import { offersRemove } from './linkWords.ts'

type OtherDevices = Awaited<ReturnType<KivoBridge['deviceLinks']['otherDevices']>>

interface Confirm {
  loading: boolean
  /** Null when the list couldn't be fetched. */
  devices: OtherDevices
}

/** Linking with the recovery code: typed, then confirmed with what it means for the person's other devices. */
export function useLinkRecovery(requestId: string | null, onLinked: () => void) {
  const [code, setCode] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [confirm, setConfirm] = useState<Confirm | null>(null)
  const [removeOthers, setRemoveOthers] = useState(false)
  // The choice to remove devices goes with the question, so it can't carry over unseen to the next
  // one.
  const back = () => {
    setRemoveOthers(false)
    setConfirm(null)
  }
  useForgetTyped(
    // The question has a minute of its own.
    code && `${code} ${confirm !== null}`,
    () => {
      setCode('')
      back()
    },
    busy,
  )

  async function askToConfirm() {
    if (busy || !codeComplete(code)) return
    setError(null)
    setRemoveOthers(false)
    setConfirm({ loading: true, devices: null })
    const devices = await window.kivo.deviceLinks.otherDevices().catch(() => null)
    // If the person went back while the list was loading, asked is null and stays null, so a late
    // answer doesn't reopen the question.
    setConfirm((asked) => asked && { loading: false, devices })
  }

  async function link() {
    if (busy || !confirm || confirm.loading) return
    // Taken before the first await, so that it stands for the session that started the link.
    const isCurrent = sameSession()
    setBusy(true)
    setError(null)
    // A ticked box counts for nothing when the list is known to be empty.
    const options = { removeOtherDevices: removeOthers && offersRemove(confirm.devices) }
    try {
      const answer = await window.kivo.deviceLinks.recover(code, options)
      if (answer.ok) {
        // The computer is linked by now, so a request that can't be withdrawn is no reason to
        // fail.
        if (requestId) await window.kivo.deviceLinks.cancelOwn(requestId).catch(() => {})
        // Whoever has signed out meanwhile would end up in a shell without a session.
        if (isCurrent()) onLinked()
        // Leaves busy set, which keeps the form from sending again while the screen gives way.
        return
      }
      setError(answer.message)
    } catch (failure) {
      setError(errText(failure, 'Couldn’t link this computer. Try again.'))
    }
    // Closing the question brings back the field, which shows the error and still holds the code.
    setConfirm(null)
    setBusy(false)
  }

  return {
    field: {
      code,
      busy,
      error,
      onChange: (next: string) => {
        setCode(next)
        setError(null)
      },
    },
    complete: codeComplete(code),
    confirm,
    removeOthers,
    setRemoveOthers,
    askToConfirm: () => void askToConfirm(),
    link: () => void link(),
    back,
  }
}

export type LinkRecoveryState = ReturnType<typeof useLinkRecovery>
