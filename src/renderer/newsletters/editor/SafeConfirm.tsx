/*
 * Turns a yes-or-no question into a promise: ask stores the question with its resolver, the
 * returned dialog shows it, and a button or closing resolves it. The caller must render `dialog`,
 * or the promise stays pending.
 */
import { Button } from 'antd'
import { useCallback, useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'

interface SafeQuestion {
  title: string
  text: string
  safe: string
  risky: string
}

export type AskSafely = (question: SafeQuestion) => Promise<boolean>

/** Asks before something that a stray Enter must not do: the safe answer has the focus. */
export function useSafeConfirm() {
  const [question, setQuestion] = useState<(SafeQuestion & { answer: (risky: boolean) => void }) | null>(null)
  const ask: AskSafely = useCallback((asked) => new Promise((answer) => setQuestion({ ...asked, answer })), [])
  // True means the risky choice. Closing the dialog counts as the safe one.
  function answer(risky: boolean) {
    question?.answer(risky)
    setQuestion(null)
  }
  const dialog = question && (
    <Dialog
      title={question.title}
      width={440}
      centered
      onClose={() => answer(false)}
      footer={
        <>
          <Button onClick={() => answer(true)}>{question.risky}</Button>
          <Button type="primary" autoFocus onClick={() => answer(false)}>
            {question.safe}
          </Button>
        </>
      }
    >
      {question.text}
    </Dialog>
  )
  return { ask, dialog }
}
