/*
 * Looks up the line for the page's lineId and chooses between the page for moving its number, the
 * line's own view, and a placeholder with a way back. The line's view is mounted only once the
 * line is found and the practice hours have stopped loading.
 */
import './linePage.css'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { BesideLines } from '#renderer/lines/list/BesideLines.tsx'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { MoveNumberPage } from '#renderer/porting/out/MoveNumberPage.tsx'
import { ChevronLeftIcon, WifiOffIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { LineSpineView } from './LineSpineView.tsx'

export function LinePage(props: PageProps<'LinePage'>) {
  const { lineId, admin, onNavigate, onBack } = props
  const all = useServerLines()
  const hours = usePracticeHours()
  const lines = all.data ?? []
  const line = lines.find(({ id }) => id === lineId)

  // Stands after the hooks, which must run in the same order on every render. Without a line, the
  // move tab falls through to the states below.
  if (props.tab === 'move' && line) {
    return <MoveNumberPage target={{ lineId }} onBack={() => props.onTab('details')} />
  }

  // Used only while there is no line or the hours still load, so a failed reload doesn't hide a
  // line that is already known. A found line gets the skeleton here because just the hours are
  // awaited.
  const missing = all.failed ? (
    <LoadError what="this line" onRetry={all.reload} />
  ) : all.loading || line ? (
    <SkeletonList label="Loading line" />
  ) : (
    <EmptyState icon={<WifiOffIcon size={22} />} title="Line not found" text="It may have been removed." />
  )

  return (
    <BesideLines admin={admin} selectedId={lineId} onNavigate={onNavigate}>
      <div className="kivo-line-page">
        <StaleNote from={all} what="lines" />
        {line && !hours.loading ? (
          <LineSpineView {...props} line={line} allLines={lines} />
        ) : (
          <>
            <div>
              <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={onBack}>
                Lines
              </LinkButton>
            </div>
            {missing}
          </>
        )}
      </div>
    </BesideLines>
  )
}
