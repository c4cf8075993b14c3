/*
 * Draws the table row of one invite, with its address, state, lines and role. It keeps no state
 * and calls no service: the parent passes the time and the busy flag in, and does the work behind
 * both buttons.
 */
import type { TeamInvite } from '#shared/team/team.ts'
import { MailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { hasExpired, inviteStatus, teamRoleLabel } from './teamWords.ts'

interface InviteLineProps {
  invite: TeamInvite
  now: number
  /**
   * The names already joined into one text, ready to show.
   */
  lines: string
  busy: boolean
  onResend: () => void
  onCancel: () => void
}

export function InviteLine({ invite, now, lines, busy, onResend, onCancel }: InviteLineProps) {
  // An expired invite can still be sent again but has no Cancel any more. The same flag marks the
  // status text for styling.
  const expired = hasExpired(invite, now)
  return (
    <tr>
      <td>
        <div className="kivo-team__person">
          <span className="kivo-team__mail">
            <MailIcon size={18} />
          </span>
          <div>
            <strong>{invite.email}</strong>
            <p data-expired={expired}>{inviteStatus(invite, now)}</p>
          </div>
        </div>
      </td>
      <td>{lines}</td>
      <td>{teamRoleLabel(invite.role)}</td>
      <td>
        <div className="kivo-team__actions">
          <LinkButton label={`Resend invite to ${invite.email}`} disabled={busy} onClick={onResend}>
            Resend
          </LinkButton>
          {!expired && (
            <LinkButton label={`Cancel invite to ${invite.email}`} tone="urgent" disabled={busy} onClick={onCancel}>
              Cancel
            </LinkButton>
          )}
        </div>
      </td>
    </tr>
  )
}
