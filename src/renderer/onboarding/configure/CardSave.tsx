import { Button } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { useToast } from '#ui/useToast.ts'

export interface CardSaveProps {
  label: string
  savedText: string
  failure: string
  disabled?: boolean
  /** Why this can't be saved as it is; said once the person tries. */
  refusal?: string | false | null
  write: () => Promise<unknown>
  onSaved: () => void
}

/** The button at the end of a card. After a failure the card stays open as it is. */
export function CardSave({ label, savedText, failure, disabled = false, refusal, write, onSaved }: CardSaveProps) {
  const toast = useToast()
  const [tried, setTried] = useState(false)
  const save = useAction(write, {
    failure,
    codes: { UNKNOWN: 'That may not have been saved. Try again.' },
    check: ['onboarding'],
    inline: true,
    onDone() {
      toast.success(savedText)
      onSaved()
    },
  })
  return (
    <>
      <ErrorLine>{(tried && refusal) || save.error}</ErrorLine>
      <Button
        type="primary"
        block
        disabled={disabled}
        loading={save.busy}
        onClick={() => (refusal ? setTried(true) : save.run())}
      >
        {label}
      </Button>
    </>
  )
}
