import './recoveryDialog.css'
import { Button } from 'antd'
import { useEffect, useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { NewCodeModal } from './NewCodeModal.tsx'
import { RecoveryCodeEntryModal } from './RecoveryCodeEntryModal.tsx'
import { RECOVERY_COPY as COPY } from './recoveryCopy.ts'

const ASK_AFTER_MS = 4000

/** A dialog would steal the focus from someone who is typing. */
const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable]') === true

/** Asks, now and then, whether the recovery code shall also back up the person's keys. */
export function KeyBackupPrompt() {
  const [codeOrigin, setCodeOrigin] = useState<string | null>(null)
  const [step, setStep] = useState<'ask' | 'type' | 'new' | null>(null)

  useEffect(() => {
    let wanted = true
    let timer = 0
    const waitToAsk = () => {
      timer = window.setTimeout(() => (isTyping() ? waitToAsk() : void ask()), ASK_AFTER_MS)
    }
    async function ask() {
      const check = await window.kivo.recoveryCodes.promptCheck().catch(() => null)
      if (!wanted || !check?.show) return
      setCodeOrigin(check.codeOrigin)
      setStep('ask')
    }
    waitToAsk()
    return () => {
      wanted = false
      window.clearTimeout(timer)
    }
  }, [])

  const close = () => setStep(null)
  const backToQuestion = () => setStep('ask')
  function answer(given: 'later' | 'never') {
    void window.kivo.recoveryCodes.promptAnswer(given).catch(() => {})
    close()
  }

  if (step === null) return null
  if (step === 'type') return <RecoveryCodeEntryModal mode="enable" onClose={backToQuestion} onDone={close} />
  if (step === 'new') return <NewCodeModal isFirst={!codeOrigin} onClose={backToQuestion} onDone={close} />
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
