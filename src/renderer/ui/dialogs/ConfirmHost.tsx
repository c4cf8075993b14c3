/*
 * Turns a question into a promise of true or false. The show function in the context stores the
 * question and draws its dialog; a button, an abort signal or a newer question settles it through
 * the same answer function.
 */
import { useCallback, useRef, useState, type ReactNode } from 'react'

import { workErrText } from '#ui/errText.ts'

import { Dialog } from './Dialog.tsx'
import { ConfirmContext, type ConfirmOptions, type ShowConfirm } from './useConfirm.ts'

interface Question {
  /**
   * Used as the dialog's key, so a new question starts without the busy state or error of the
   * last.
   */
  id: number
  options: ConfirmOptions
  answer: (confirmed: boolean) => void
}

/** Draws the questions that `useConfirm` asks below it, one at a time. */
export function ConfirmHost({ children }: { children: ReactNode }) {
  const [question, setQuestion] = useState<Question | null>(null)
  const latest = useRef<Question>(null)

  const show = useCallback<ShowConfirm>(
    (options, signal) =>
      new Promise((resolve) => {
        if (signal?.aborted) return resolve(false)
        const cancel = () => answer(false)
        function answer(confirmed: boolean) {
          signal?.removeEventListener('abort', cancel)
          // A question that was replaced may still answer late; comparing the functions keeps it
          // from removing its successor.
          setQuestion((shown) => (shown?.answer === answer ? null : shown))
          resolve(confirmed)
        }
        signal?.addEventListener('abort', cancel)
        // The replaced question resolves to false, so its caller isn't left waiting. If it was
        // answered before, this changes nothing, because a promise settles once.
        latest.current?.answer(false)
        latest.current = { id: (latest.current?.id ?? 0) + 1, options, answer }
        setQuestion(latest.current)
      }),
    [],
  )

  return (
    <ConfirmContext value={show}>
      {children}
      {question && <ConfirmDialog key={question.id} {...question} />}
    </ConfirmContext>
  )
}

function ConfirmDialog({ options, answer }: Question) {
  const { title, text, confirmLabel, cancelLabel, danger, run, failureText } = options
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  async function confirm() {
    setBusy(true)
    setError(null)
    try {
      // If the work fails, the promise stays open and the dialog shows the error, ready for
      // another try.
      await run?.()
      answer(true)
    } catch (failure) {
      setError(workErrText(failure, failureText))
      setBusy(false)
    }
  }

  return (
    <Dialog
      title={title}
      width={440}
      busy={busy}
      error={error}
      cancelLabel={cancelLabel}
      action={{ label: confirmLabel, danger, onClick: confirm }}
      closeOnOutsideClick
      onClose={() => answer(false)}
    >
      {text && <div className="kivo-dialog__text">{text}</div>}
    </Dialog>
  )
}
