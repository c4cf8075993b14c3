/*
 * Tells the user about visits booked outside the opening hours, either as a line on the page or as
 * a toast. In both, null means there is nothing to tell, and a failed read is said openly so that
 * silence isn't mistaken for an all-clear.
 */
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import type { BookedOutside } from './bookedOutside.ts'

const UNREAD = 'Kivo couldn’t check whether visits are booked outside these hours.'

/**
 * `id` is part of the load's key, so a value that didn't change with the hours would leave an old
 * answer showing.
 */
interface BookedOutsideLineProps {
  /** Changes with the hours. */
  id: unknown
  read: () => Promise<BookedOutside | null>
}

/** For a page that saves its hours by itself. */
export function BookedOutsideLine({ id, read }: BookedOutsideLineProps) {
  const { data, failed } = useLoad({ key: ['lines', 'bookedOutside', id], load: read, keepPrevious: true })
  if (failed) return <p role="status">{UNREAD}</p>
  return (
    data && (
      <p role="status">
        {data.text}. <LinkButton onClick={() => tellPages('kivo-navigate', data.path)}>Show</LinkButton>
      </p>
    )
  )
}

/** For a change after which the hours are out of sight. */
export function useTellBookedOutside() {
  const toast = useToast()
  // Takes a read that was already started and turns its failure into a toast, so the caller
  // needn't catch it.
  return async (reading: Promise<BookedOutside | null>) => {
    try {
      const found = await reading
      if (!found) return
      const action = { label: 'Show', onClick: () => tellPages('kivo-navigate', found.path) }
      toast.warning(`${found.text}.`, { action })
    } catch {
      toast.warning(UNREAD)
    }
  }
}
