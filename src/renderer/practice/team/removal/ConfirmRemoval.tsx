import { failureOf } from '#renderer/data/failure.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { firstNameOf, memberName } from '#renderer/practice/team/teamWords.ts'
import { useLineMemberships } from '#renderer/practice/team/useTeam.ts'
import type { LineRecord } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'
import { listOf, recordOf } from '#shared/read.ts'
import type { TeamMember } from '#shared/team.ts'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { removalEffects, type OwnedLine } from './handover.ts'

import './removal.css'
import type { Handover } from './useHandover.ts'
import type { Takeover } from './useTakeover.tsx'

interface ConfirmRemovalProps {
  member: TeamMember
  lines: readonly LineRecord[]
  handover: Handover
  takeover: Takeover
  nameOf: (userId: string | null) => string
  onClose: () => void
  onDone: () => void
}

function useOwnedLines(userId: string): OwnedLine[] {
  const { data: lines = [] } = useServerLines()
  return lines
    .filter(({ owner }) => owner?.kind === 'person' && owner.person_user_id === userId)
    .map(({ id, display_name, telnyx_number, members }) => ({
      id,
      name: display_name,
      number: formatPhone(telnyx_number),
      alone: listOf(members).every((one) => recordOf(one).user_id === userId),
    }))
}

export function ConfirmRemoval({ member, lines, handover, takeover, nameOf, onClose, onDone }: ConfirmRemovalProps) {
  const first = firstNameOf(member)
  const owned = useOwnedLines(member.user_id)
  const lineIds = useLineMemberships().lineIdsOf?.(member.user_id) ?? []
  const lineNames = lines.flatMap(({ id, display_name }) =>
    lineIds.includes(id) && display_name ? [display_name] : [],
  )
  const unanswered = owned.filter(({ alone }) => alone)
  const [alone] = unanswered

  function openLine(lineId: string) {
    onClose()
    navigateTo(`/lines/${encodeURIComponent(lineId)}`)
  }

  return (
    <DangerDialog
      title={`Remove ${memberName(member)}?`}
      bullets={removalEffects({ first, lineNames, owned, addresses: handover.addresses, nameOf })}
      keepLabel={`Keep ${first}`}
      confirmLabel={`Remove ${first}`}
      run={() => handover.remove(false)}
      errorText={(error) => failureOf(error, handover.words).text}
      onClose={onClose}
      onDone={onDone}
      disabled={!takeover.isReady}
      extra={
        <div className="kivo-removal">
          {takeover.part}
          {owned.length > 0 && (
            <p>
              {alone && unanswered.length === 1 && (
                <>
                  <LinkButton onClick={() => openLine(alone.id)}>Choose who answers</LinkButton> ·{' '}
                </>
              )}
              Is {first} taking the number with them? Move it away first from the line’s ⋯ menu.
            </p>
          )}
        </div>
      }
    />
  )
}
