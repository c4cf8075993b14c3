/*
 * Holds one picked photo while a worker prepares it. The state goes from preparing to held or
 * refused, and each change first runs the cleanup of the state before, which ends its worker or
 * frees its preview.
 */
import { useEffect, useState } from 'react'

import type { PreparedImage } from '#shared/messages/secureChat.ts'

import { UNREADABLE_TEXT } from './prepareImage.ts'

type Picked =
  | { kind: 'preparing'; file: File }
  | { kind: 'refused'; text: string }
  | { kind: 'held'; image: PreparedImage; previewUrl: string }

type Prepared = { image: PreparedImage } | { refusal: string }

function pickedFrom(prepared: Prepared): Picked {
  if ('refusal' in prepared) return { kind: 'refused', text: prepared.refusal }
  const { image } = prepared
  return { kind: 'held', image, previewUrl: URL.createObjectURL(image.file) }
}

/** The one photo that waits in the composer. */
export function usePickedPhoto() {
  const [picked, setPicked] = useState<Picked | null>(null)

  useEffect(() => {
    // An object URL keeps its file in memory until it is revoked, so it goes when the photo is
    // replaced or dropped, or the composer unmounts.
    if (picked?.kind === 'held') return () => URL.revokeObjectURL(picked.previewUrl)
    if (picked?.kind !== 'preparing') return
    // Redrawing a phone's photo would block this page, which also carries the calls.
    const worker = new Worker(new URL('./prepareImage.worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }: MessageEvent<Prepared>) => setPicked(pickedFrom(data))
    worker.onerror = () => setPicked({ kind: 'refused', text: UNREADABLE_TEXT })
    worker.postMessage(picked.file)
    // Picking a second photo ends the first one's worker, whose late answer would otherwise
    // replace the newer pick.
    return () => worker.terminate()
  }, [picked])

  return { picked, handlePick: (file: File) => setPicked({ kind: 'preparing', file }), drop: () => setPicked(null) }
}
