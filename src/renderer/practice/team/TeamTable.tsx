/*
 * Lists the members and invites of the practice and carries out what is chosen in their rows. Role
 * changes, password emails, resent and cancelled invites run at once through one shared action,
 * whose error stands under the table; everything else opens a dialog. Whatever may have changed is
 * then read again, so that the rows follow the service and not a guess.
 */
import { Button } from 'antd'
import { useState, type ReactNode } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { errText } from '#ui/errText.ts'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Table } from '#ui/page/Table.tsx'
import { useNow } from '#ui/useNow.ts'
import { useToast } from '#ui/useToast.ts'

import { DevicesModal } from './DevicesModal.tsx'
import { removedMessage } from './deviceWords.ts'
import { InviteLine } from './InviteLine.tsx'
import { InviteModal } from './InviteModal.tsx'
import { LinesModal } from './LinesModal.tsx'
import { MemberLine, type MemberAction } from './MemberLine.tsx'
import { RemoveModal } from './removal/RemoveModal.tsx'
import { ResetModal } from './ResetModal.tsx'

import './team.css'
import { firstNameOf, memberName, sortedMembers } from './teamWords.ts'
import { useLineMemberships, useTeam } from './useTeam.ts'

interface TeamTableProps extends Pick<SectionProps, 'lines' | 'onLinesChanged'> {
  head: ReactNode
  myEmail: string
}

/**
 * "password" is left out because it needs no dialog. An invite has no member yet, so only the
 * other kinds carry one.
 */
type OpenDialog = { kind: 'invite' } | { kind: Exclude<MemberAction, 'password'>; member: TeamMember }

export function TeamTable({ head, myEmail, lines, onLinesChanged }: TeamTableProps) {
  const saved = useSaved()
  const toast = useToast()
  const now = useNow().getTime()
  const team = useTeam()
  // Loaded apart from the team. While lineIdsOf is undefined, the rows show "…" for the lines and
  // can't open the dialog that changes them.
  const memberships = useLineMemberships()
  // One value for all dialogs, so that two can't be open at once.
  const [dialog, setDialog] = useState<OpenDialog | null>(null)

  /** What a row does at once, without a dialog; `notice` says that it worked. */
  const change = useAction((_id: string, run: () => Promise<void>, _notice?: string) => run(), {
    check: ['practice'],
    inline: true,
    // The id of the member or the invite is the key, so a running change disables the controls of
    // its own row and leaves the others usable.
    keyOf: (id) => id,
    // A new role and a cancelled invite come without a notice, so they end with saved() alone.
    onDone: (_nothing, _id, _run, notice) => {
      if (notice) toast.success(notice)
      saved()
    },
  })
  // Also after a failure, which may have reached the service.
  const changeRow = (id: string, run: () => Promise<void>, notice?: string) =>
    void change.attempt(id, run, notice).then(team.reload)

  // Closes the dialog only if it is still of the given kind, but gives the notice in either case.
  // If "reset" is open when a late invite is answered, it stays open and the toast about the
  // invite still appears.
  function close(kind: OpenDialog['kind'], notice?: string) {
    // An invite may be answered after its dialog was closed and another one opened.
    setDialog((now) => (now?.kind === kind ? null : now))
    if (notice) toast.success(notice)
    saved()
  }

  // Either sign is enough. Upper and lower case don't matter, and a member without an email gives
  // undefined, which equals no address.
  const isMe = ({ me, email }: TeamMember) => me || email?.toLowerCase() === myEmail.trim().toLowerCase()
  // The names follow the order of lines, not of ids. Ids that aren't among the lines and lines
  // without a name are dropped, and if nothing is left a dash stands in.
  const lineNames = (ids: readonly string[]) =>
    lines
      .filter((line) => ids.includes(line.id) && line.display_name)
      .map((line) => line.display_name)
      .join(', ') || '—'

  function act(member: TeamMember, action: MemberAction) {
    // The test also narrows action to the kinds that OpenDialog allows.
    if (action !== 'password') return setDialog({ kind: action, member })
    const { user_id: id, email } = member
    changeRow(id, () => window.kivo.team.sendPasswordReset(id), `Password reset email sent to ${email}`)
  }

  // Both are undefined until the team has loaded, so the table then has no rows for people or
  // invites.
  const { members, invites } = team.data ?? {}
  return (
    <div className="kivo-team">
      <div className="kivo-team__head">
        {head}
        <Button type="primary" icon={<PlusIcon size={16} />} onClick={() => setDialog({ kind: 'invite' })}>
          Invite
        </Button>
      </div>
      <Table className="kivo-team__table" label="Team" columns={['Person', 'Lines', 'Role', { spoken: 'Actions' }]}>
        {team.loading && (
          <tr>
            <td colSpan={4}>
              <SkeletonList rows={3} label="Loading your team" />
            </td>
          </tr>
        )}
        {(team.failed || team.stale) && (
          <tr>
            <td colSpan={4}>
              <ErrorLine>
                {errText(team.error, 'Couldn’t load your team.')}{' '}
                <LinkButton onClick={() => void team.reload()}>Try again</LinkButton>
              </ErrorLine>
            </td>
          </tr>
        )}
        {sortedMembers(members ?? []).map((member) => (
          <MemberLine
            key={member.user_id}
            member={member}
            me={isMe(member)}
            lines={memberships.lineIdsOf ? lineNames(memberships.lineIdsOf(member.user_id)) : '…'}
            linesKnown={memberships.lineIdsOf !== undefined}
            busy={change.isBusy(member.user_id)}
            onRole={(role) => changeRow(member.user_id, () => window.kivo.team.setRole(member.user_id, role))}
            onAction={(action) => act(member, action)}
          />
        ))}
        {invites?.map((invite) => (
          <InviteLine
            key={invite.invite_id}
            invite={invite}
            now={now}
            lines={lineNames(invite.line_ids)}
            busy={change.isBusy(invite.invite_id)}
            onResend={() =>
              changeRow(
                invite.invite_id,
                () => window.kivo.team.resendInvite(invite.invite_id),
                `Invite sent again to ${invite.email}`,
              )
            }
            onCancel={() => changeRow(invite.invite_id, () => window.kivo.team.cancelInvite(invite.invite_id))}
          />
        ))}
      </Table>
      <ErrorLine>{change.error}</ErrorLine>

      {dialog?.kind === 'invite' && (
        <InviteModal
          lines={lines}
          onClose={() => setDialog(null)}
          onSent={(email) => {
            close('invite', `Invite sent to ${email}`)
            // The new invite isn't added by hand, so it shows up only with this reload.
            void team.reload()
          }}
        />
      )}
      {dialog?.kind === 'remove' && (
        <RemoveModal
          member={dialog.member}
          members={members ?? []}
          lines={lines}
          onClose={() => setDialog(null)}
          onDone={() => {
            close('remove')
            // Still the removed person after close(), because the new state reaches only the next
            // render.
            const { user_id: gone } = dialog.member
            // Takes the row away at once; otherwise the person would stay in the table until the
            // reload below is answered.
            team.set((now) => ({ ...now, members: now.members.filter((member) => member.user_id !== gone) }))
            // Removing someone can touch the lines and who answers them, so these are read again
            // along with the team.
            void onLinesChanged()
            void memberships.reload()
            void team.reload()
          }}
        />
      )}
      {dialog?.kind === 'reset' && (
        <ResetModal
          member={dialog.member}
          onClose={() => setDialog(null)}
          onDone={() => close('reset', `Two-step sign-in reset for ${memberName(dialog.member)}`)}
        />
      )}
      {dialog?.kind === 'devices' && (
        <DevicesModal
          member={dialog.member}
          onClose={() => setDialog(null)}
          onRemoved={(title, removal) => {
            // Nothing closes the dialog here, so another device can be removed right after.
            toast.success(removedMessage(title, firstNameOf(dialog.member), removal))
            saved()
          }}
        />
      )}
      {dialog?.kind === 'lines' && memberships.lineIdsOf && (
        <LinesModal
          member={dialog.member}
          lines={lines}
          lineIds={memberships.lineIdsOf(dialog.member.user_id)}
          onClose={() => {
            // The dialog may be closed after a save that got only part of the way, so the
            // memberships are read again here as well as when it is done.
            setDialog(null)
            void memberships.reload()
          }}
          onDone={() => {
            close('lines')
            void memberships.reload()
          }}
        />
      )}
    </div>
  )
}
