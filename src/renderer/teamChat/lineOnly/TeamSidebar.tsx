/*
 * Lists the conversations in three sections, channels, direct messages and the team, and marks
 * which is open and which have something unread. It keeps no state: the loads, the counts and the
 * selection come in as props, and clicks go out through callbacks. One helper draws the people of
 * both the contacts and the team, so somebody in both lists looks the same and is marked in both.
 * Whole-line conversations join the channels without an id, and the line's id takes its place in
 * comparisons, keys and counts.
 */
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { ConversationColumn, ConversationItem, ConversationSection } from '#renderer/teamChat/ConversationColumn.tsx'
import type { DmContact, LineChannel } from '#shared/team/teamMessages.ts'
import { capitalize } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { HashIcon, LockIcon, PersonPlusIcon, PlusIcon, RefreshIcon, TeamIcon } from '#ui/icons/icons.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import type { TeamSelection } from './selection.ts'
import type { Team, TeamMember } from './useTeamMembers.ts'
import type { UnreadTeam } from './useUnreadTeam.ts'

/**
 * The order and the number of entries decide who gets which colour, so changing either recolours
 * people.
 */
const SENDER_COLORS = [
  'var(--kivo-coral)',
  'var(--kivo-amber)',
  'var(--kivo-violet)',
  'var(--kivo-ink2)',
  'color-mix(in srgb, var(--kivo-coral), var(--kivo-violet))',
  'color-mix(in srgb, var(--kivo-amber), var(--kivo-tint))',
]

/** A person keeps their colour on every computer. */
function senderColor(id: string): string | undefined {
  // The id alone decides the colour. Each step multiplies by 31, adds the character code and cuts
  // to 32 bits, which can turn negative, hence the absolute value. "Al" gives 65 * 31 + 108 =
  // 2123, and 2123 % 6 = 5, the last colour.
  let hash = 0
  for (let at = 0; at < id.length; at += 1) hash = (hash * 31 + id.charCodeAt(at)) | 0
  return SENDER_COLORS[Math.abs(hash) % SENDER_COLORS.length]
}

export interface TeamSidebarProps {
  channels: Load<LineChannel[]>
  /** Without an id: each stands for the conversation of a whole line. */
  lineTeams: LineChannel[]
  contacts: Load<DmContact[]>
  team: Team
  /**
   * Counts are looked up by person id, by channel id or, for a line's team, by line id.
   */
  unread: UnreadTeam
  selection: TeamSelection | null
  me: { name: string; role: string }
  syncing: boolean
  onRefresh: () => void
  /**
   * Also gets the line teams, so a handler has to cope with an empty id.
   */
  onChannel: (channel: LineChannel) => void
  onPerson: (member: Pick<TeamMember, 'id' | 'name'>) => void
  onNewChannel: () => void
  onNewMessage: () => void
}

export function TeamSidebar(props: TeamSidebarProps) {
  const { channels, lineTeams, contacts, team, unread, selection, me, syncing } = props
  // Tries the person's own ids first, then the members. A contact who is no longer a member is
  // shown by the bare id.
  const nameOf = (id: string) =>
    team.myIds.includes(id) ? me.name : (team.members.find((member) => member.id === id)?.name ?? id)
  // Conversations with a line sort as 0 and those without as 1. The sort is stable, so the line
  // teams stay ahead of channels that have a line, and it works on a copy, so the loaded list
  // keeps its order.
  const lineFirst = [...lineTeams, ...(channels.data ?? [])].toSorted(
    (one, other) => Number(!one.line_id) - Number(!other.line_id),
  )
  // All line teams share the empty id, so for them the line has to match as well. With the team of
  // "front" open, the entry of "back" would otherwise be marked too.
  const isChosen = ({ id, line_id }: LineChannel) =>
    selection?.kind === 'channel' && selection.channelId === id && (id !== '' || selection.lineId === line_id)
  // A failure comes before the count, so a list that couldn't be read isn't called empty. Before
  // any data has arrived neither part holds and no note is shown.
  const noteOf = ({ data, failed }: Pick<Load<unknown[]>, 'data' | 'failed'>, what: string) =>
    failed ? `Couldn’t load ${what}` : data?.length === 0 && `No ${what} yet`

  // Called for contacts without a role and for members with theirs. The id picks the colour, the
  // unread count and the mark of the open conversation.
  const person = ({ id, name, role }: Pick<TeamMember, 'id' | 'name'> & { role?: string | null }) => (
    <ConversationItem
      key={id}
      icon={<Avatar name={name} size={22} color={senderColor(id)} />}
      name={name}
      chosen={selection?.kind === 'dm' && selection.userId === id}
      {...newIn(name, unread[id])}
      onClick={() => props.onPerson({ id, name })}
    >
      <Role role={role} />
    </ConversationItem>
  )

  // The sections wait for both channels and contacts, so the skeleton gives way once. The team
  // isn't waited for and may fill in later.
  return (
    <ConversationColumn
      title={
        <>
          <TeamIcon size={18} />
          Team Chat
        </>
      }
      action={
        <ActionButton look="icon" aria-label="Refresh" title="Refresh" aria-busy={syncing} onClick={props.onRefresh}>
          <RefreshIcon size={16} animated={syncing} />
        </ActionButton>
      }
    >
      {channels.loading || contacts.loading ? (
        <SkeletonList rows={6} label="Loading conversations" />
      ) : (
        <>
          <ConversationSection
            title="Channels"
            action={{ label: 'New channel', icon: <PlusIcon size={15} />, onClick: props.onNewChannel }}
            note={noteOf(channels, 'channels')}
          >
            {lineFirst.map((channel) => (
              <ConversationItem
                key={channel.id || channel.line_id}
                icon={channel.visibility === 'private' ? <LockIcon size={16} /> : <HashIcon size={16} />}
                name={channel.name}
                chosen={isChosen(channel)}
                {...newIn(channel.name, unread[channel.id || (channel.line_id ?? '')])}
                onClick={() => props.onChannel(channel)}
              />
            ))}
          </ConversationSection>
          <ConversationSection
            title="Direct Messages"
            action={{ label: 'New DM', icon: <PersonPlusIcon size={15} />, onClick: props.onNewMessage }}
            note={noteOf(contacts, 'conversations')}
          >
            {contacts.data?.map(({ user_id: id }) => person({ id, name: nameOf(id) }))}
          </ConversationSection>
          <ConversationSection title={`Team (${team.members.length + 1})`}>
            <ConversationItem
              icon={<Avatar name={me.name} size={22} color="var(--kivo-tint)" />}
              name="You"
              chosen={false}
            >
              <Role role={me.role.toLowerCase()} />
            </ConversationItem>
            {team.members.map(person)}
            {team.members.length === 0 && (
              <p className="kivo-text-quiet kivo-conversation-column__note">Invite members from Settings → Team</p>
            )}
          </ConversationSection>
        </>
      )}
    </ConversationColumn>
  )
}

/** In bold, and said aloud. */
const newIn = (name: string, count = 0) => (count > 0 ? { unread: true, spoken: `${name}, ${count} unread` } : {})

/**
 * Draws nothing without a role, as for the contacts.
 */
const Role = ({ role }: { role: string | null | undefined }) =>
  role && <span className="kivo-text-caption">{capitalize(role)}</span>
