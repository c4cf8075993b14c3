import { useEffect, useEffectEvent, useState } from 'react'

import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import type { BulkTextAudience, BulkTextOptions, BulkTextPreview } from '#shared/messages/bulkTexts.ts'
import { createLatest } from '#ui/createLatest.ts'

const WAIT_MS = { withBody: 500, withoutBody: 250 }
const RECOUNT_MS = 5000
const COUNT_FAILED = 'Couldn’t count who gets it. Try again.'

/** Everything that decides who gets the text and whose appointments are cancelled. */
export interface GroupTarget {
  lineId: string
  audience: BulkTextAudience
  options: BulkTextOptions
}

interface Counted {
  target: string
  body: string
  preview: BulkTextPreview | null
  error: string | null
}

export type GroupCount = ReturnType<typeof useGroupCount>

/** Asks who would get the text, after a pause in the changes. */
export function useGroupCount(target: GroupTarget | null, typed: string) {
  const [counted, setCounted] = useState<Counted | null>(null)
  const [startCount] = useState(createLatest)
  const [targetKey, body] = [JSON.stringify(target), typed.trim()]

  async function count(): Promise<Counted> {
    const isLatest = startCount()
    const answer = await (target &&
      window.kivo.bulkTexts.preview(target.lineId, target.audience, body, target.options).catch(() => null))
    const outcome = answer?.ok
      ? { preview: answer, error: null }
      : { preview: null, error: answer?.error ?? COUNT_FAILED }
    const result = { target: targetKey, body, ...outcome }
    if (isLatest()) setCounted(result)
    return result
  }

  const countNow = useEffectEvent(count)
  const hasTarget = target !== null
  useEffect(() => {
    if (!hasTarget) return
    const timer = setTimeout(() => void countNow(), body ? WAIT_MS.withBody : WAIT_MS.withoutBody)
    return () => {
      clearTimeout(timer)
      startCount()
    }
  }, [hasTarget, targetKey, body, startCount])

  // Whoever is told to try again can't, as long as nobody has been counted.
  useLiveRefresh(count, { pollMs: RECOUNT_MS }, hasTarget && Boolean(counted?.error))

  const isForTarget = hasTarget && counted?.target === targetKey
  const counting = hasTarget && !(isForTarget && counted.body === body)
  return {
    /** Only ever of exactly this target: the count of another one must not allow a send. */
    preview: isForTarget ? counted.preview : null,
    /** May be of the previous target. For what shouldn't flicker while the next count runs. */
    lastPreview: hasTarget ? (counted?.preview ?? null) : null,
    error: isForTarget && !counting ? counted.error : null,
    counting,
    count,
    retry: () => {
      setCounted(null)
      void count()
    },
  }
}
