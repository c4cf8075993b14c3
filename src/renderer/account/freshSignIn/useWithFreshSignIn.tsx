import { useEffect, useRef, useState } from 'react'

import { ConfirmItsYouModal, type ConfirmItsYouModalProps } from './ConfirmItsYouModal.tsx'
import { needsFreshSignIn, useFreshSignIn } from './useFreshSignIn.ts'

/**
 * `withFreshSignIn(operation)` runs it; if the service wants a recent sign-in, it asks for one and runs it once more. When
 * the person declines, it resolves with the refusal (see `needsFreshSignIn`). The caller renders `dialog`.
 */
export function useWithFreshSignIn(words: Pick<ConfirmItsYouModalProps, 'text' | 'footnote'>) {
  const { phase, signIn, cancel } = useFreshSignIn()
  const [open, setOpen] = useState(false)
  const answer = useRef<(signedIn: boolean) => void>(null)
  useEffect(() => () => answer.current?.(false), [])

  function close(signedIn: boolean) {
    setOpen(false)
    answer.current?.(signedIn)
  }

  async function withFreshSignIn<Result>(operation: () => Promise<Result>): Promise<Result> {
    const result = await operation()
    if (!needsFreshSignIn(result)) return result
    answer.current?.(false)
    setOpen(true)
    const signedIn = await new Promise<boolean>((resolve) => (answer.current = resolve))
    return signedIn ? operation() : result
  }

  const dialog = (
    <ConfirmItsYouModal
      {...words}
      open={open}
      phase={phase}
      onSignIn={() => void signIn().then((signedIn) => signedIn && close(true))}
      onCancel={() => {
        cancel()
        close(false)
      }}
    />
  )
  return { withFreshSignIn, dialog }
}
