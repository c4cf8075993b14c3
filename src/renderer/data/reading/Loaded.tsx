import './loaded.css'
import { useTransition, type ReactNode } from 'react'

import { retryFeeds } from '#renderer/data/practice/useFeeds.ts'
import { Banner } from '#ui/Banner.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { loadErrorCopy, shutCopy } from '#ui/states/stateCopy.ts'

import type { Load } from './useLoad.ts'

export interface LoadedProps<Data> {
  from: Pick<Load<Data>, 'data' | 'failed' | 'stale' | 'reload'> & Partial<Pick<Load<Data>, 'shut' | 'filling'>>
  /** A plural, such as "calls", or one thing with its article. */
  what: string
  /** Shown during the first read. Defaults to skeleton rows. */
  placeholder?: ReactNode
  children: (data: Data) => ReactNode
}

/** The states of a read: loading, failed, shut for lack of a key, or the data, marked when some of it may be missing. */
export function Loaded<Data>({ from, what, placeholder, children }: LoadedProps<Data>) {
  if (from.shut) return <LoadError {...shutCopy(what, from.shut)} what={what} onRetry={from.reload} />
  if (from.failed) return <LoadError what={what} onRetry={from.reload} />
  if (from.data === undefined) {
    return placeholder === undefined ? <SkeletonList label={`Loading ${what}`} /> : placeholder
  }
  return (
    <>
      <StaleNote from={from} what={what} />
      {children(from.data)}
    </>
  )
}

interface StaleNoteProps {
  from: Pick<Load<unknown>, 'stale' | 'reload'> & Partial<Pick<Load<unknown>, 'filling'>>
  what: string
}

/** Says what a list may lack. It also belongs above "Nothing matches". */
export function StaleNote({ from, what }: StaleNoteProps) {
  const [busy, retry] = useTransition()
  const copy = loadErrorCopy(what)
  if (!from.stale)
    return from.filling ? (
      <div className="kivo-loaded__stale">
        <Banner tone="neutral">{copy.filling}</Banner>
      </div>
    ) : null
  return (
    <div className="kivo-loaded__stale">
      <Banner
        tone="neutral"
        action={busy ? copy.busy : copy.action}
        actionDisabled={busy}
        onAction={() => retry(async () => void (await Promise.all([from.reload(), retryFeeds().then(from.reload)])))}
      >
        {copy.stale}
      </Banner>
    </div>
  )
}
