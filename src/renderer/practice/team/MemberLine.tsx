/*
 * Draws the table row of one member, with a role picker and a menu where the row may be changed.
 * It holds no state and calls no service: choices go up through onRole and onAction, and the
 * parent decides whether one opens a dialog or runs at once. The labels carry the person's name,
 * so that the same controls in different rows can be told apart.
 */
import { Select } from 'antd'

import type { TeamMember, TeamRole } from '#shared/team/team.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { LogOutIcon, MailIcon, PasscodeIcon, PhoneIcon, SmartphoneIcon } from '#ui/icons/icons.ts'
import { RowMenu } from '#ui/RowMenu.tsx'

import { INVITE_ROLES, memberName, teamRoleLabel } from './teamWords.ts'

/**
 * In TeamTable "password" runs at once, and the others each name a dialog.
 */
export type MemberAction = 'lines' | 'devices' | 'reset' | 'password' | 'remove'

interface MemberLineProps {
  member: TeamMember
  /**
   * Decided by the parent, which goes by the email address as well as by member.me.
   */
  me: boolean
  lines: string
  /**
   * False while nobody can tell which lines the person answers. "Change lines…" is off until then,
   * because its dialog starts from those lines.
   */
  linesKnown: boolean
  busy: boolean
  /**
   * The picker keeps showing member.role, so a new role appears only once the parent's data has
   * it.
   */
  onRole: (role: TeamRole) => void
  onAction: (action: MemberAction) => void
}

/** Nobody changes their own row, or an owner's. */
export function MemberLine({ member, me, lines, linesKnown, busy, onRole, onAction }: MemberLineProps) {
  const name = memberName(member)
  // Rules both the picker and the menu. Without it the role is plain text and the last cell stays
  // empty.
  const editable = !me && member.role !== 'owner'
  return (
    <tr>
      <td>
        <div className="kivo-team__person">
          <Avatar name={name} src={member.avatar_url} size={32} />
          <div>
            <strong>{name}</strong> {me && <span className="kivo-text-quiet kivo-team__tag">You</span>}
            {member.email && <p>{member.email}</p>}
          </div>
        </div>
      </td>
      <td>{lines}</td>
      <td>
        {editable ? (
          <Select
            size="small"
            className="kivo-team__role"
            aria-label={`Role for ${name}`}
            disabled={busy}
            options={INVITE_ROLES.map(({ value, label }) => ({ value, label }))}
            value={member.role}
            labelRender={() => teamRoleLabel(member.role)}
            popupMatchSelectWidth={false}
            onChange={(role) => onRole(role as TeamRole)}
          />
        ) : (
          teamRoleLabel(member.role)
        )}
      </td>
      <td>
        {editable && (
          <RowMenu
            label={`More for ${name}`}
            disabled={busy}
            items={[
              {
                label: 'Change lines…',
                icon: <PhoneIcon size={16} />,
                disabled: !linesKnown,
                onSelect: () => onAction('lines'),
              },
              { label: 'Devices…', icon: <SmartphoneIcon size={16} />, onSelect: () => onAction('devices') },
              {
                label: 'Reset two-step sign-in…',
                icon: <PasscodeIcon size={16} />,
                onSelect: () => onAction('reset'),
              },
              {
                label: 'Send password reset email',
                icon: <MailIcon size={16} />,
                disabled: !member.email,
                // Off for a member without an email, which the parent also puts into its notice.
                onSelect: () => onAction('password'),
              },
              'divider',
              {
                label: 'Remove from practice…',
                icon: <LogOutIcon size={16} />,
                danger: true,
                onSelect: () => onAction('remove'),
              },
            ]}
          />
        )}
      </td>
    </tr>
  )
}
