/*
 * Chooses a page by the kind in the route and gives it its data and its way back. A request reads
 * the practice's legal name first, though it doesn't wait for it. A number that has moved is
 * looked up in the list of such numbers and shown beside the lines. The other kinds share one
 * page, aimed at either a line or a fax number.
 */
import { useNavigate } from 'react-router'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { faxNumberPath } from '#renderer/lines/linesPaths.ts'
import { BesideLines } from '#renderer/lines/list/BesideLines.tsx'
import { MovedAwayLinePage } from '#renderer/porting/out/MovedAwayLinePage.tsx'
import { MoveNumberPage } from '#renderer/porting/out/MoveNumberPage.tsx'
import { PortOutRequestPage } from '#renderer/porting/out/PortOutRequestPage.tsx'
import { useMovedAway } from '#renderer/porting/out/usePortOuts.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'
import { PhoneTransferIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

type Props = PageProps<'PortOutRoute'>

/** The pages about numbers that move, or moved, to another provider. */
export function PortOutRoute(props: Props) {
  // The id doubles as the key of the page, so another id mounts a new page and no state carries
  // over from the number before. Any kind that isn't matched falls to the last return, where the
  // id is taken for a fax number's.
  const { kind, id, onNavigate } = props
  if (kind === 'port-out') return <RequestRoute key={id} {...props} />
  if (kind === 'moved') return <MovedRoute {...props} />
  // The practice build shows this on the line's own page.
  if (kind === 'line-move')
    return <MoveNumberPage key={id} target={{ lineId: id }} onBack={() => onNavigate('/lines')} />
  return <MoveNumberPage key={id} target={{ faxNumberId: id }} onBack={() => onNavigate(faxNumberPath(id))} />
}

function RequestRoute({ id, admin, practiceName, onNavigate }: Props) {
  // React Router keeps an entry's position in history.state.idx. For the first entry it is 0, so
  // there is no earlier page of the app to return to and the lines page opens instead.
  const navigate = useNavigate()
  const legalName = useLoad({
    key: ['lines', 'legalName'],
    load: async () => textOrNull(recordOf(await window.kivo.lines.getBusinessInfo()).legal_name),
  })
  // The practice's name stands in until the legal name is there, and an empty one becomes null.
  return (
    <PortOutRequestPage
      id={id}
      admin={admin}
      practiceLegalName={legalName.data ?? (practiceName || null)}
      // A page that a notice opened may be the first of the history.
      onBack={() => (recordOf(window.history.state).idx ? void navigate(-1) : onNavigate('/lines'))}
      onMoveDetails={({ lineId, faxNumberId }) =>
        onNavigate(
          faxNumberId
            ? `/lines/fax-move/${encodeURIComponent(faxNumberId)}`
            : `/lines/${encodeURIComponent(lineId ?? '')}/move`,
        )
      }
    />
  )
}

function MovedRoute({ id, admin, onNavigate }: Props) {
  const moved = useMovedAway()
  const item = moved.data?.find((one) => one.id === id)
  const onBack = () => onNavigate('/lines')

  // Used only when no item was found. An item at hand is shown even if a later read fails.
  const missing = moved.failed ? (
    <LoadError what="this number" onRetry={moved.reload} />
  ) : moved.loading ? (
    <SkeletonList rows={3} />
  ) : (
    <EmptyState
      icon={<PhoneTransferIcon size={22} />}
      title="Number not found"
      text="It isn’t among the numbers that moved away."
    />
  )
  return (
    <BesideLines admin={admin} selectedId={id} onNavigate={onNavigate}>
      {item ? <MovedAwayLinePage key={id} item={item} onBack={onBack} /> : missing}
    </BesideLines>
  )
}
