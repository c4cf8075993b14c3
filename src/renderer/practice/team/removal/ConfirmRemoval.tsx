/*
 * Asks for the last confirmation before a member is removed, and spells out what will change.
 * useChangedLines joins the server's lines with what rings on each and keeps those worth telling
 * about, and removalEffects turns them into bullets together with the addresses being handed over.
 * Confirming runs the remove step of the handover it was given, which first passes on the tasks
 * held by the takeover. The button stays disabled until both the takeover and the changed lines
 * are ready.
 */
import { failureOf } from '#renderer/data/reading/failure.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { whoStays } from '#renderer/lineDialogs/people/whoStays.ts'
import { ownerIdOf } from '#renderer/lines/lineWords.ts'
import { useRingingOfAll } from '#renderer/lines/useRinging.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { firstNameOf, memberName } from '#renderer/practice/team/teamWords.ts'
import { useLineMemberships } from '#renderer/practice/team/useTeam.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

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

/** The lines that change with the person: their own direct line, and those that then ring nobody. Undefined until known. */
function useChangedLines(userId: string, lineIds: readonly string[]): ChangedLine[] | undefined {
  const now = useNow().getTime()
  const { data: all = [] } = useServerLines()
  // Ownership counts besides membership, so a direct line is found even when its owner isn't among
  // the members who answer it.
  const lines = all.filter((line) => lineIds.includes(line.id) || ownerIdOf(line) === userId)
  const ringing = useRingingOfAll(lines.map(({ id }) => id))
  // The key's presence is tested, not its value: a line whose entry is null counts as known. One
  // line without an entry holds back the whole list, so nobody confirms on half the consequences.
  if (lines.some(({ id }) => !(id in ringing))) return undefined
  // A direct line is kept whoever stays on it, because it becomes a shared line. A shared line is
  // kept only when the answer is 'nobody' or 'silent'.
  return lines
    .map((line) => ({
      id: line.id,
      name: line.display_name,
      number: formatPhone(line.telnyx_number),
      isDirect: ownerIdOf(line) === userId,
      stays: whoStays(line, ringing[line.id] ?? null, [userId], now),
    }))
    .filter(({ isDirect, stays }) => isDirect || stays !== 'someone')
}

export function ConfirmRemoval({ member, lines, handover, takeover, nameOf, onClose, onDone }: ConfirmRemovalProps) {
  const first = firstNameOf(member)
  const lineIds = useLineMemberships().lineIdsOf?.(member.user_id) ?? []
  const known = useChangedLines(member.user_id, lineIds)
  const changed = known ?? []
  const lineNames = lines.flatMap(({ id, display_name }) =>
    lineIds.includes(id) && display_name ? [display_name] : [],
  )
  const unanswered = changed.filter(({ stays }) => stays !== 'someone')
  const [alone] = unanswered
  // The link leads to a single line, so it is offered for exactly one unanswered line. With none,
  // alone is undefined; with two, the bullets name them but no link is shown.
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
      disabled={!takeover.isReady || !known}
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
