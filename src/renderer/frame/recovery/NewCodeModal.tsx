/*
 * Makes a new recovery code, in two passes if the present one still guards keys, and shows it. The
 * first press asks without force; a refusal for keys at risk turns the dialog into a list of
 * losses, and the next press goes ahead despite them. The code goes into the `newCode` store
 * rather than this dialog's state, and `ShownCode` is rendered from there until "Done" empties it.
 */
import './recoveryDialog.css'
import { Button } from 'antd'
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { keysAtRisk, wouldLoseKeys } from './keysAtRisk.ts'
import { newCode, type NewCode } from './newCode.ts'
import { spelled } from './recoveryCode.ts'
import { RECOVERY_COPY as COPY, TRY_AGAIN } from './recoveryCopy.ts'

export interface NewCodeModalProps {
  /** The person has none that would stop working. */
  isFirst?: boolean
  onClose: () => void
  /** The code is made, and `KeyBackupPrompt` shows it. */
  onDone: () => void
}

export function NewCodeModal({ isFirst = false, onClose, onDone }: NewCodeModalProps) {
  // Null until a refusal. Any list after that, even an empty one, means the person was warned, so
  // the next press forces the new code.
  const [losses, setLosses] = useState<string[] | null>(null)

  const make = useAction(
    async () => {
      // Taken before the first await, so that it stands for the session in which the button was
      // pressed.
      const isCurrent = sameSession()
      try {
        const { codes, backed_up: backedUp } = await window.kivo.recoveryCodes.regenerate(losses !== null)
        const [code, ...others] = codes
        // An answer with no code or with several is a failure. It passes through the catch below,
        // which throws it on because it isn't about keys.
        if (!code || others.length > 0) throw new Error('NOT_ONE_CODE')
        // If the session has changed meanwhile, the code stays out of the store, where the next
        // person would see it.
        if (isCurrent()) newCode.set({ code, backedUp })
        onDone()
      } catch (refusal) {
        // Other failures go on to `useAction` and appear as `TRY_AGAIN`.
        if (!wouldLoseKeys(refusal)) throw refusal
        // If the losses can't be read, that error goes on as well and `losses` stays null, so the
        // next press still doesn't force anything.
        setLosses(await keysAtRisk())
      }
    },
    { check: ['account'], inline: true },
  )

  return (
    <Dialog
      title={isFirst ? COPY.firstTitle : COPY.newTitle}
      width={440}
      busy={make.busy}
      error={make.failure && TRY_AGAIN}
      action={{
        label: losses ? COPY.lossAction : isFirst ? COPY.firstAction : COPY.newAction,
        busyLabel: 'Making…',
        danger: losses !== null,
        onClick: make.run,
      }}
      onClose={onClose}
    >
      <div className="kivo-recovery-dialog">
        {losses ? <Losses losses={losses} /> : <p>{isFirst ? COPY.firstText : COPY.newText}</p>}
      </div>
    </Dialog>
  )
}

/**
 * The sentences can serve as keys because `keysAtRisk` drops duplicates.
 */
function Losses({ losses }: { losses: string[] }) {
  return (
    <div role="alert">
      <p>{COPY.lossText}</p>
      <ul>
        {losses.map((loss) => (
          <li key={loss}>{loss}</li>
        ))}
      </ul>
      <p>{COPY.lossHint}</p>
    </div>
  )
}

/** The only time that anyone sees the code, so nothing but "Done" closes it. */
export function ShownCode({ code, backedUp }: NewCode) {
  const [copied, setCopied] = useState(false)
  function close() {
    newCode.set(null)
    void window.kivo.recoveryCodes.promptAnswer('noted').catch(() => {})
  }
  const copy = () =>
    window.kivo.system.copyToClipboard(code).then(
      () => setCopied(true),
      () => {
        // The code stands there to be written down.
      },
    )

  return (
    <Dialog
      title={COPY.shownTitle}
      width={440}
      footer={
        <>
          <Button onClick={() => void copy()}>{copied ? 'Copied' : 'Copy'}</Button>
          <Button type="primary" onClick={close}>
            Done
          </Button>
        </>
      }
    >
      <div className="kivo-recovery-dialog">
        <p>{COPY.shownText}</p>
        <p className="kivo-recovery-dialog__code" role="img" aria-label={`Recovery code ${spelled(code)}`}>
          {code}
        </p>
        <p>{COPY.keepSafe}</p>
        {!backedUp && <p className="kivo-text-warning">{COPY.notBackedUp}</p>}
      </div>
    </Dialog>
  )
}
