import { useEffect, useState } from 'react'

const FADE_MS = 150

/** Keeps showing the old step while it fades out. The latest request decides which step follows. */
export function useFadingStep<Step extends string>(first: Step) {
  const [asked, setAsked] = useState(first)
  const [step, setStep] = useState(first)
  useEffect(() => {
    if (asked === step) return
    const timer = window.setTimeout(() => setStep(asked), FADE_MS)
    return () => window.clearTimeout(timer)
  }, [asked, step])
  return { step, leaving: asked !== step, go: setAsked }
}
