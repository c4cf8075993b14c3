/*
 * Shows the practice's members with their roles, and gives admins an invite form, the open invites
 * and a two-factor reset for other members. TeamTab owns both loads and hands callbacks down: a
 * sent invite reloads the two lists, while a revoked one is filtered out of the loaded invites
 * without a reload. Inviting and revoking run through useAction, which carries their busy state
 * and failure text; the reset runs from a confirmation dialog instead.
 */
import './teamTab.css'
import { Button, Input, Select } from 'antd'
import { useState, type FormEvent } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { lineOnlyRoleLabel } from '#shared/team/roles.ts'
import type { PracticeInvite, PracticeUser } from '#shared/team/team.ts'
import { formatDate } from '#shared/time/day.ts'
import { plural } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Field } from '#ui/Field.tsx'
import { MailIcon, PersonPlusIcon, XIcon } from '#ui/icons/icons.ts'
import { RowMenu } from '#ui/RowMenu.tsx'
import { StatusTag, type StatusTone } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

/**
 * The upper-case value is what inviteToPractice receives, and the label comes from the same
 * function RoleTag uses, so the select and the tags read alike. Owner is not offered here.
 */
const ROLES = ['ADMIN', 'CLINICIAN', 'SCHEDULER'].map((value) => ({ value, label: lineOnlyRoleLabel(value) }))
/**
 * Keys must be lower case, because RoleTag lowers the role before it looks here. "ADMIN" and
 * "admin" both get the tint tone; "CLINICIAN" has no entry and falls back to neutral.
 */
const ROLE_TONES = new Map<string, StatusTone>([
  ['owner', 'attention'],
  ['admin', 'tint'],
])

const RoleTag = ({ role }: { role: string }) => (
  <StatusTag tone={ROLE_TONES.get(role.toLowerCase()) ?? 'neutral'}>{lineOnlyRoleLabel(role)}</StatusTag>
)

/**
 * Uses || rather than ??, so that an empty name falls through as well as a missing one. The next
 * choice is the part of the email before the @; an empty email splits into one empty string, which
 * falls through to the user id.
 */
const nameOf = ({ name, email, user_id }: PracticeUser) => name || email.split('@')[0] || user_id

/** The practice's members, and for admins the invites. */
export function TeamTab({ session, admin }: { session: SessionContext; admin: boolean }) {
  const users = usePracticeUsers()
  // Hooks can't be called conditionally, so the admin test goes into enabled instead of around the
  // call.
  const invites = useLoad({
    key: ['practice', 'openInvites'],
    load: () => window.kivo.lines.listInvites(),
    enabled: admin,
  })
  // The invites block appears only once the load has failed or has returned at least one invite,
  // so an empty list leaves no heading behind. The ternary matters: with && alone, a length of 0
  // would be printed as text. The members list is shown to everyone, and its admin flag decides
  // about the row menus.
  return (
    <div className="kivo-team-tab">
      {admin && <InviteForm onSent={() => void Promise.all([users.reload(), invites.reload()])} />}
      {admin && (invites.failed || invites.data?.length) ? (
        <Loaded from={invites} what="pending invites">
          {(open) => (
            <PendingInvites
              invites={open}
              onRevoked={(id) => invites.set((now) => now.filter(({ invite_id }) => invite_id !== id))}
            />
          )}
        </Loaded>
      ) : null}
      <Loaded from={users} what="team members">
        {(members) => <Members members={members} admin={admin} me={session.user_email ?? ''} />}
      </Loaded>
    </div>
  )
}

/**
 * Holds the draft of one invite. The address is trimmed once here, and the submit test, the
 * button's disabled state and the call all use that trimmed value, so stray spaces around a pasted
 * address do no harm.
 */
function InviteForm({ onSent }: { onSent: () => void }) {
  const toast = useToast()
  const [email, setEmail] = useState('')
  const [role, setRole] = useState('CLINICIAN')
  const address = email.trim()
  // The address is passed as an argument, so the success message names the one that was sent even
  // if the field has been edited since. The role is taken from the render in which the action was
  // started.
  const invite = useAction((to: string) => window.kivo.lines.inviteToPractice(to, role), {
    check: ['practice'],
    failure: 'Failed to send invite',
    // Only the email is cleared. The chosen role stays, which suits inviting several people to the
    // same role in a row.
    onDone(_sent, to) {
      toast.success(`Invite sent to ${to}`)
      setEmail('')
      onSent()
    },
  })

  // Without preventDefault the browser would submit the form itself and reload the page. The test
  // for an @ matches the one that disables the button; no finer check of the address is made here.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (address.includes('@')) invite.run(address)
  }

  return (
    <section aria-label="Invite a team member">
      <h2>Invite a team member</h2>
      <form className="kivo-team-tab__invite" onSubmit={submit}>
        <Field label="Email">
          {(control) => (
            <Input
              {...control}
              prefix={<MailIcon size={14} />}
              placeholder="colleague@yourpractice.example"
              value={email}
              onChange={({ target }) => setEmail(target.value)}
            />
          )}
        </Field>
        <Field label="Role">
          {({ id }) => <Select id={id} options={ROLES} value={role} onChange={(value: string) => setRole(value)} />}
        </Field>
        <Button
          type="primary"
          htmlType="submit"
          icon={<PersonPlusIcon size={14} />}
          loading={invite.busy}
          disabled={!address.includes('@')}
        >
          Invite
        </Button>
      </form>
    </section>
  )
}

/**
 * Revoking starts at the click, with no confirmation in between. The list itself belongs to
 * TeamTab, so this component only reports which id is gone.
 */
function PendingInvites({ invites, onRevoked }: { invites: PracticeInvite[]; onRevoked: (id: string) => void }) {
  const toast = useToast()
  const revoke = useAction((id: string) => window.kivo.lines.revokeInvite(id), {
    check: ['practice'],
    failure: 'Failed to revoke',
    // Keys the action by invite, so that isBusy(id) puts the spinner on the row being revoked and
    // not on its neighbours.
    keyOf: (id) => id,
    // The parent filters this id out of its loaded invites, so the row and the count in the
    // heading change at once. When the last one goes, the length is 0 and TeamTab drops the whole
    // section.
    onDone(_revoked, id) {
      toast.success('Invite revoked')
      onRevoked(id)
    },
  })
  return (
    <section aria-label="Pending invites">
      <h2>Pending invites ({invites.length})</h2>
      <ul className="kivo-team-tab__rows">
        {invites.map(({ invite_id: id, email, role, expires_at }) => (
          <li key={id}>
            <MailIcon size={16} />
            <span className="kivo-team-tab__name">{email || 'Unnamed invite'}</span>
            <RoleTag role={role} />
            {expires_at && <span>Expires {formatDate(Date.parse(expires_at), 'monthDay')}</span>}
            <Button
              danger
              type="text"
              size="small"
              icon={<XIcon size={14} />}
              loading={revoke.isBusy(id)}
              onClick={() => revoke.run(id)}
            >
              Revoke
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}

function Members({ members, admin, me }: { members: PracticeUser[]; admin: boolean; me: string }) {
  const toast = useToast()
  const confirm = useConfirm()

  // The request is handed to the dialog as run, next to its failureText, instead of following the
  // await. Put after the await, it would no longer be covered by that failure text.
  async function resetTwoStep(id: string, name: string) {
    await confirm({
      title: `Reset two-factor authentication for ${name}?`,
      text: 'Their authenticator is removed and every device they are signed in to is signed out. They set up a new one at their next sign-in. Use this only when they have lost their phone and their recovery codes.',
      confirmLabel: 'Reset two-factor',
      danger: true,
      failureText: 'Couldn’t reset two-factor authentication',
      // The toast comes after the awaited reset, so a rejected call skips it. The number of
      // sessions signed out is taken from the reply.
      run: async () => {
        const { sessions_revoked: sessions } = await window.kivo.users.resetMfa(id)
        toast.success(
          `Two-factor authentication reset for ${name}. ${plural(sessions, 'session')} signed out; they have been emailed.`,
        )
      },
    })
  }

  return (
    <section aria-label="Team members">
      <h2>Team members ({members.length})</h2>
      {members.length === 0 && <p>No team members yet. Send an invite above.</p>}
      <ul className="kivo-team-tab__rows">
        {members.map((member) => {
          const { user_id: id, email, role } = member
          const name = nameOf(member)
          // The session's email may differ in case from the stored one, hence the lowering on both
          // sides. The second comparison also recognises a session value that holds the user id.
          // The result marks the row "(you)" and keeps the reset menu off one's own row.
          const isMe = email.toLowerCase() === me.toLowerCase() || id === me
          return (
            <li key={id}>
              <Avatar name={name} tone={isMe ? 'ink' : 'soft'} />
              <span className="kivo-team-tab__name">
                <strong>{name}</strong>
                {isMe && ' (you)'} <RoleTag role={role || 'member'} />
                <br />
                {email}
              </span>
              {admin && !isMe && (
                <RowMenu
                  label={`More actions for ${name}`}
                  items={[
                    {
                      label: 'Reset two-factor authentication…',
                      danger: true,
                      onSelect: () => void resetTwoStep(id, name),
                    },
                  ]}
                />
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
