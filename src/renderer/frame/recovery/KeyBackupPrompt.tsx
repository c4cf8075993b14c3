/*
 * Waits for a quiet moment, asks the bridge whether the key backup question is due, and leads the
 * person from it to typing a code or making one. One effect on mount does the waiting and asking;
 * after that `step` picks the dialog. A code in the `newCode` store comes before any step, so it
 * shows even after a remount, when the local state is gone.
 */
import './recoveryDialog.css'
import { Button } from 'antd'
import { useEffect, useState } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { newCode } from './newCode.ts'
import { NewCodeModal, ShownCode } from './NewCodeModal.tsx'
import { RecoveryCodeEntryModal } from './RecoveryCodeEntryModal.tsx'
import { RECOVERY_COPY as COPY } from './recoveryCopy.ts'

const ASK_AFTER_MS = 4000
const INPUT = ['pointerdown', 'keydown'] as const

/** A dialog would steal the focus from someone who is typing, and cover what another one asks. */
const isBusy = () =>
  document.activeElement?.matches('input, textarea, [contenteditable]') === true ||
  document.querySelector('[role="dialog"]') !== null

/** Shows a new recovery code until it is noted, and asks, now and then, whether it shall also back up the person's keys. */
export function KeyBackupPrompt() {
  const made = useStore(newCode)
  const [codeOrigin, setCodeOrigin] = useState<string | null>(null)
  const [isUnnoted, setUnnoted] = useState(false)
  // Null shows nothing, which is the state before the check and after an answer.
  const [step, setStep] = useState<'ask' | 'type' | 'new' | null>(null)

  useEffect(() => {
    let wanted = true
    let timer = 0
    // Whoever unlocks Kivo mostly goes on with something, so the question waits for a pause.
    const waitToAsk = () => {
      window.clearTimeout(timer)
      // If someone is typing or a dialog is open when the timer fires, the wait starts over. The
      // question therefore comes at the first check, 4 seconds after the last input or check, that
      // finds neither.
      timer = window.setTimeout(() => (isBusy() ? waitToAsk() : void ask()), ASK_AFTER_MS)
    }
    const stop = () => {
      window.clearTimeout(timer)
      // The capture flag has to match the one used when adding, or the listeners would stay.
      for (const event of INPUT) window.removeEventListener(event, waitToAsk, true)
    }
    async function ask() {
      // Ends the waiting before the request goes out, so input during it can't start a second
      // check: one mount asks at most once.
      stop()
      // A failed check counts as nothing to ask.
      const check = await window.kivo.recoveryCodes.promptCheck().catch(() => null)
      // The component may have unmounted during the request.
      if (!wanted || !check?.show) return
      setCodeOrigin(check.codeOrigin)
      setUnnoted(check.isUnnoted)
      setStep('ask')
    }
    // In the capture phase, input counts even if a handler further down stops the event.
    for (const event of INPUT) window.addEventListener(event, waitToAsk, true)
    waitToAsk()
    return () => {
      wanted = false
      stop()
    }
  }, [])

  const close = () => setStep(null)
  // Closing the code entry or the new code dialog returns to the question, which is still
  // unanswered then.
  const backToQuestion = () => setStep('ask')
  function answer(given: 'later' | 'never' | 'noted') {
    // The dialog closes without waiting for the bridge, and a failure to store the answer isn't
    // shown.
    void window.kivo.recoveryCodes.promptAnswer(given).catch(() => {})
    close()
  }

  if (made) return <ShownCode {...made} />
  if (step === null) return null
  if (step === 'type') return <RecoveryCodeEntryModal mode="enable" onClose={backToQuestion} onDone={close} />
  // `close` clears the step, so the question doesn't come back once "Done" has emptied the store.
  if (step === 'new') return <NewCodeModal isFirst={!codeOrigin} onClose={backToQuestion} onDone={close} />
  if (isUnnoted)
    return (
      <Dialog
        title={COPY.unnotedTitle}
        width={480}
        closeOnOutsideClick={false}
        onClose={() => answer('later')}
        footer={
          <>
            <Button onClick={() => answer('noted')}>{COPY.unnotedHave}</Button>
            <Button type="primary" onClick={() => setStep('new')}>
              {COPY.promptNewCode}
            </Button>
          </>
        }
      >
        <div className="kivo-recovery-dialog">
          <p>{COPY.unnotedText}</p>
        </div>
      </Dialog>
    )
  return (
    <Dialog
      title={COPY.promptTitle}
      width={580}
      closeOnOutsideClick={false}
      onClose={() => answer('later')}
      footer={
        <>
          <Button type="text" onClick={() => answer('never')}>
            {COPY.promptNever}
          </Button>
          <Button onClick={() => answer('later')}>{COPY.promptLater}</Button>
          {codeOrigin === 'device' && <Button onClick={() => setStep('type')}>{COPY.promptHaveCode}</Button>}
          <Button type="primary" onClick={() => setStep('new')}>
            {codeOrigin ? COPY.promptNewCode : COPY.firstAction}
          </Button>
        </>
      }
    >
      <div className="kivo-recovery-dialog">
        <p>{codeOrigin ? COPY.promptText : COPY.promptNoCode}</p>
        {codeOrigin === 'server' && <p className="kivo-text-warning">{COPY.promptServerMade}</p>}
      </div>
    </Dialog>
  )
}
