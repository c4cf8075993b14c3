import { failureOf } from '#renderer/data/failure.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { ownerIdOf } from '#renderer/lines/lineWords.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { firstNameOf, memberName } from '#renderer/practice/team/teamWords.ts'
import { useLineMemberships } from '#renderer/practice/team/useTeam.ts'
import type { LineRecord } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'
import { listOf, recordOf } from '#shared/read.ts'
import type { TeamMember } from '#shared/team.ts'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { removalEffects, type ChangedLine } from './handover.ts'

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

/** The lines that change with the person: their own direct line, and those that nobody else is on. */
function useChangedLines(userId: string): ChangedLine[] {
  const { data: lines = [] } = useServerLines()
  return lines
    .map((line) => {
      const people = listOf(line.members).map((one) => recordOf(one).user_id)
      const isDirect = ownerIdOf(line) === userId
      return {
        id: line.id,
        name: line.display_name,
        number: formatPhone(line.telnyx_number),
        isDirect,
        alone: (isDirect || people.length > 0) && people.every((one) => one === userId),
      }
    })
    .filter(({ isDirect, alone }) => isDirect || alone)
}

export function ConfirmRemoval({ member, lines, handover, takeover, nameOf, onClose, onDone }: ConfirmRemovalProps) {
  const first = firstNameOf(member)
  const changed = useChangedLines(member.user_id)
  const lineIds = useLineMemberships().lineIdsOf?.(member.user_id) ?? []
  const lineNames = lines.flatMap(({ id, display_name }) =>
    lineIds.includes(id) && display_name ? [display_name] : [],
  )
  const unanswered = changed.filter(({ alone }) => alone)
  const [alone] = unanswered
  const chooses = alone && unanswered.length === 1
  const hasDirect = changed.some(({ isDirect }) => isDirect)

  function openLine(lineId: string) {
    onClose()
    navigateTo(`/lines/${encodeURIComponent(lineId)}`)
  }

  return (
    <DangerDialog
      title={`Remove ${memberName(member)}?`}
      bullets={removalEffects({ first, lineNames, changed, addresses: handover.addresses, nameOf })}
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
          {(chooses || hasDirect) && (
            <p>
              {chooses && <LinkButton onClick={() => openLine(alone.id)}>Choose who answers</LinkButton>}
              {chooses && hasDirect && ' · '}
              {hasDirect && `Is ${first} taking the number with them? Move it away first from the line’s ⋯ menu.`}
            </p>
          )}
        </div>
      }
    />
  )
}
