import './loaded.css'
import { useTransition, type ReactNode } from 'react'

import { Banner } from '#ui/Banner.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { loadErrorCopy, shutCopy } from '#ui/states/stateCopy.ts'

import type { Load } from './useLoad.ts'

export interface LoadedProps<Data> {
  from: Pick<Load<Data>, 'data' | 'failed' | 'stale' | 'reload'> & Partial<Pick<Load<Data>, 'shut'>>
  /** A plural, such as "calls", or one thing with its article. */
  what: string
  /** Shown during the first read. Defaults to skeleton rows. */
  placeholder?: ReactNode
  children: (data: Data) => ReactNode
}

/** The states of a read: loading, failed, shut for lack of a key, or the data, marked when it may be out of date. */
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

export function StaleNote({ from, what }: { from: Pick<Load<unknown>, 'stale' | 'reload'>; what: string }) {
  const [busy, retry] = useTransition()
  if (!from.stale) return null
  const copy = loadErrorCopy(what)
  return (
    <div className="kivo-loaded__stale">
      <Banner
        tone="neutral"
        action={busy ? copy.busy : copy.action}
        actionDisabled={busy}
        onAction={() => retry(from.reload)}
      >
        {copy.stale}
      </Banner>
    </div>
  )
}
