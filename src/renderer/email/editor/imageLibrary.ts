import { useMemo, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { EmailImage } from '#shared/email/emailImages.ts'

export interface ImageLibrary {
  /** By id. Empty until the library was read. */
  images: ReadonlyMap<string, EmailImage>
  /** Asks for a picture; null when the person chose none. */
  pick: (current: string) => Promise<string | null>
}

interface Question {
  current: string
  answer: (imageId: string | null) => void
}

/** Reads the library only for an e-mail that shows pictures; otherwise when one is to be chosen. */
export function useImageLibrary(wanted: boolean) {
  const [question, setQuestion] = useState<Question | null>(null)
  const load = useLoad({
    key: ['email', 'images'],
    load: () => window.kivo.emailImages.list(),
    enabled: wanted || question !== null,
  })
  const { data } = load
  const images = useMemo(() => new Map(data?.map((image) => [image.hash, image])), [data])
  const [pick] = useState(
    () => (current: string) => new Promise<string | null>((answer) => setQuestion({ current, answer })),
  )
  const library = useMemo(() => ({ images, pick }), [images, pick])
  const answer = (imageId: string | null) => {
    question?.answer(imageId)
    setQuestion(null)
  }
  return { library, load, question, answer }
}
