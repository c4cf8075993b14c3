import './teamSidebar.css'
import type { ReactNode } from 'react'

import type { DmContact, LineChannel } from '#shared/teamMessages.ts'
import { capitalize } from '#shared/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { cx } from '#ui/cx.ts'
import { HashIcon, LockIcon, PersonPlusIcon, PlusIcon, RefreshIcon, TeamIcon } from '#ui/icons/icons.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import type { TeamSelection } from './selection.ts'
import type { Team, TeamMember } from './useTeamMembers.ts'

interface SidebarSectionProps {
  title: string
  action?: { label: string; icon: ReactNode; onClick: () => void }
  /** Shown without rows. */
  none: string
  children: ReactNode[]
}

function SidebarSection({ title, action, none, children }: SidebarSectionProps) {
  return (
    <section className="kivo-team-sidebar__section" aria-label={title}>
      <div className="kivo-team-sidebar__section-head">
        <h2>{title}</h2>
        {action && (
          <button
            type="button"
            className="kivo-btn-icon"
            aria-label={action.label}
            title={action.label}
            onClick={action.onClick}
          >
            {action.icon}
          </button>
        )}
      </div>
      {children.length > 0 ? children : <p className="kivo-team-sidebar__none">{none}</p>}
    </section>
  )
}

interface SidebarItemProps {
  icon: ReactNode
  name: string
  detail?: string | undefined
  selected?: boolean
  onClick?: (() => void) | undefined
}

function SidebarItem({ icon, name, detail, selected = false, onClick }: SidebarItemProps) {
  return (
    <button
      type="button"
      className={cx('kivo-team-sidebar__item', selected && 'kivo-team-sidebar__item--selected')}
      aria-current={selected || undefined}
      disabled={!onClick}
      onClick={onClick}
    >
      <span className="kivo-team-sidebar__icon" aria-hidden>
        {icon}
      </span>
      <span className="kivo-team-sidebar__name">{name}</span>
      {detail && <span className="kivo-team-sidebar__detail">{detail}</span>}
    </button>
  )
}

export interface TeamSidebarProps {
  /** Undefined while they load. */
  channels: readonly LineChannel[] | undefined
  contacts: readonly DmContact[]
  team: Team
  selection: TeamSelection | null
  me: { name: string; role: string }
  syncing: boolean
  onRefresh: () => void
  onChannel: (channel: LineChannel) => void
  onPerson: (member: Pick<TeamMember, 'id' | 'name'>) => void
  onNewChannel: () => void
  onNewMessage: () => void
}

export function TeamSidebar(props: TeamSidebarProps) {
  const { channels, contacts, team, selection, me, syncing } = props
  const nameOf = (id: string) =>
    team.myIds.includes(id) ? me.name : (team.members.find((member) => member.id === id)?.name ?? id)
  const isChosen = (id: string) => selection?.kind === 'dm' && selection.userId === id
  const sorted = (channels ?? []).toSorted((one, other) => Number(!one.line_id) - Number(!other.line_id))

  return (
    <nav className="kivo-team-sidebar" aria-label="Conversations">
      <div className="kivo-team-sidebar__head">
        <TeamIcon size={18} />
        <h1>Team Chat</h1>
        <button
          type="button"
          className="kivo-btn-icon"
          aria-label="Refresh"
          title="Refresh"
          aria-busy={syncing}
          onClick={props.onRefresh}
        >
          <RefreshIcon size={16} animated={syncing} />
        </button>
      </div>
      {channels === undefined ? (
        <SkeletonList rows={6} label="Loading conversations" />
      ) : (
        <div className="kivo-team-sidebar__rows">
          <SidebarSection
            title="Channels"
            action={{ label: 'New channel', icon: <PlusIcon size={15} />, onClick: props.onNewChannel }}
            none="No channels yet"
          >
            {sorted.map((channel) => (
              <SidebarItem
                key={channel.id}
                icon={channel.visibility === 'private' ? <LockIcon size={15} /> : <HashIcon size={15} />}
                name={channel.name}
                selected={selection?.kind === 'channel' && selection.channelId === channel.id}
                onClick={() => props.onChannel(channel)}
              />
            ))}
          </SidebarSection>
          <SidebarSection
            title="Direct Messages"
            action={{ label: 'New DM', icon: <PersonPlusIcon size={15} />, onClick: props.onNewMessage }}
            none="No conversations yet"
          >
            {contacts.map(({ user_id: id }) => (
              <SidebarItem
                key={id}
                icon={<Avatar name={nameOf(id)} size={22} tone="soft" />}
                name={nameOf(id)}
                selected={isChosen(id)}
                onClick={() => props.onPerson({ id, name: nameOf(id) })}
              />
            ))}
          </SidebarSection>
          <SidebarSection title={`Team (${team.members.length + 1})`} none="">
            {[
              <SidebarItem
                key="me"
                icon={<Avatar name={me.name} size={22} />}
                name="You"
                detail={capitalize(me.role.toLowerCase())}
              />,
              ...team.members.map((member) => (
                <SidebarItem
                  key={member.id}
                  icon={<Avatar name={member.name} size={22} tone="soft" />}
                  name={member.name}
                  detail={capitalize(member.role ?? '')}
                  selected={isChosen(member.id)}
                  onClick={() => props.onPerson(member)}
                />
              )),
            ]}
          </SidebarSection>
          {team.members.length === 0 && <p className="kivo-team-sidebar__none">Invite members from Settings → Team</p>}
        </div>
      )}
    </nav>
  )
}
