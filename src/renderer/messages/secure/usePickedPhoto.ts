import { useEffect, useState } from 'react'

import type { PreparedImage } from '#shared/secureChat.ts'
import { errText } from '#ui/errText.ts'
import { useMounted } from '#ui/useMounted.ts'

import { browserCodec, prepareImage } from './prepareImage.ts'

type Picked =
  | { kind: 'preparing' }
  | { kind: 'refused'; text: string }
  | { kind: 'held'; image: PreparedImage; previewUrl: string }

/** The one photo that waits in the composer. */
export function usePickedPhoto() {
  const [picked, setPicked] = useState<Picked | null>(null)
  const isMounted = useMounted()
  useEffect(() => (picked?.kind === 'held' ? () => URL.revokeObjectURL(picked.previewUrl) : undefined), [picked])

  async function handlePick(file: File): Promise<void> {
    setPicked({ kind: 'preparing' })
    try {
      const image = await prepareImage(file, browserCodec)
      const preview = new Blob([image.bytes.slice()], { type: image.mime })
      if (isMounted()) setPicked({ kind: 'held', image, previewUrl: URL.createObjectURL(preview) })
    } catch (error) {
      setPicked({ kind: 'refused', text: errText(error) })
    }
  }

  return { picked, handlePick, drop: () => setPicked(null) }
}
