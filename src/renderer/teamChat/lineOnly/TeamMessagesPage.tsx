/*
 * The page of staff conversations on lines: it loads the channels, the lines whose team has
 * messages and the direct contacts, and holds which conversation is open. Clicks in the sidebar
 * come back as a channel or a person, are turned into a selection here, and the selection is
 * handed to the thread. The thread loads the messages and is keyed by the whole selection, so
 * another conversation mounts it anew. Until somebody chooses, the first channel opens by itself,
 * or the whole first line if there is none.
 */
import '#renderer/teamChat/teamChatPage.css'
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import type { LineChannel } from '#shared/team/teamMessages.ts'
import { MessagesIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { useToast } from '#ui/useToast.ts'

import { CreateChannelDialog } from './CreateChannelDialog.tsx'
import type { TeamSelection } from './selection.ts'
import { TeamSidebar } from './TeamSidebar.tsx'
import { reloadTeamMessages, TeamThread } from './TeamThread.tsx'
import { useTeamMembers, type TeamMember } from './useTeamMembers.ts'
import { useUnreadTeam } from './useUnreadTeam.ts'

/** A channel that belongs to no line travels on the first one. */
const selectionOf = (channel: LineChannel, firstLine: string): TeamSelection => ({
  kind: 'channel',
  lineId: channel.line_id ?? firstLine,
  channelId: channel.id,
  name: channel.name,
  visibility: channel.visibility,
})

/** What colleagues with the practice build write to a line's team names no channel, and would stand nowhere else. */
const lineTeam = ({ id, display_name }: LineRecord): LineChannel => ({
  id: '',
  name: `${display_name || 'Line'} team`,
  line_id: id,
  visibility: 'general',
  created_at: 0,
})

/**
 * Brings each line up to date and then asks for a single message, which is enough to tell whether
 * there are any. A failed sync is passed over and what can be listed still counts, while a failed
 * list rejects the whole load.
 */
async function teamsWithMessages(lines: LineRecord[]): Promise<LineChannel[]> {
  const { teamMessages } = window.kivo
  const newest = await Promise.all(
    lines.map(async ({ id }) => {
      await teamMessages.sync(id).catch(() => 0)
      return teamMessages.list(id, { limit: 1 })
    }),
  )
  // Promise.all keeps the order, so the index matches: for front and back with answers of one
  // message and none, front alone gets an entry.
  return lines.filter((_line, at) => newest[at]?.length).map(lineTeam)
}

/**
 * What opens when there is no channel to open. The empty channelId stands for the whole line, as
 * it does in the entries made by lineTeam.
 */
const wholeLine = ({ id, display_name }: LineRecord): TeamSelection => ({
  kind: 'channel',
  lineId: id,
  channelId: '',
  name: display_name || 'General',
  visibility: 'general',
})

/** Staff messages of the line-only build. */
export function TeamMessagesPage({
  lines: all,
  session,
  admin,
}: Pick<PageProps<'TeamMessagesPage'>, 'lines' | 'session' | 'admin'>) {
  const mine = myLines(all)
  // Somebody with no line of their own gets all the lines instead of an empty page.
  const lines = mine.length > 0 ? mine : all
  // Undefined when there are no lines; then nothing opens by itself and clicks on channels do
  // nothing.
  const [firstLine] = lines
  const team = useTeamMembers(lines, session.user_email)
  const unread = useUnreadTeam(lines, session.user_email)
  const live = { signals: ['team-messages'] } as const
  const channels = useLoad({
    key: ['teamChat', 'lineChannels'],
    load: () => window.kivo.teamMessages.listChannels(),
    live,
  })
  // The line ids are part of the key, so another set of lines is loaded as a question of its own.
  const teams = useLoad({
    key: ['teamChat', 'lineTeams', lines.map(({ id }) => id)],
    load: () => teamsWithMessages(lines),
    live,
  })
  const contacts = useLoad({
    key: ['teamChat', 'lineContacts'],
    load: () => window.kivo.teamMessages.listDmContacts(),
    live,
  })
  const toast = useToast()
  // Undefined means that nothing was chosen yet, null that the person went back to the list. The
  // difference keeps the automatic choice below from reopening a conversation just left.
  const [chosen, setChosen] = useState<TeamSelection | null>()
  const [creating, setCreating] = useState(false)
  const [syncing, setSyncing] = useState(false)

  // State is set while rendering, which React allows for a component's own state and answers with
  // a new render at once. The check for undefined ends it after one round, and waiting for the
  // channels keeps the whole line from opening too early.
  if (chosen === undefined && firstLine && !channels.loading) {
    const [firstChannel] = channels.data ?? []
    // Stored, so that a channel that joins the list doesn't take the place of the open conversation.
    setChosen(firstChannel ? selectionOf(firstChannel, firstLine.id) : wholeLine(firstLine))
  }

  // Takes the first line shared with the person: for somebody on "back" alone that is "back", even
  // if "front" comes first. With no shared line the first line fills the place, and the thread
  // works out whether the person can be reached.
  function choosePerson({ id: userId, name }: Pick<TeamMember, 'id' | 'name'>) {
    const shared = team.members.find(({ id }) => id === userId)?.lineIds[0]
    const lineId = shared ?? firstLine?.id
    if (lineId) setChosen({ kind: 'dm', lineId, userId, name })
  }

  // The three reloads run side by side, and the sidebar shows the refresh as busy until the
  // slowest is done. The open thread is reached through its query key, not through a prop.
  async function refresh() {
    setSyncing(true)
    await Promise.all([channels.reload(), contacts.reload(), reloadTeamMessages()])
    setSyncing(false)
  }

  return (
    <>
      <ListDetailLayout
        listLabel="Team chat"
        listWidth={240}
        openedId={chosen && JSON.stringify(chosen)}
        onBack={() => setChosen(null)}
        list={
          <TeamSidebar
            channels={channels}
            lineTeams={teams.data ?? []}
            contacts={contacts}
            team={team}
            unread={unread}
            selection={chosen ?? null}
            me={{ name: session.user_name || session.user_email || 'You', role: session.practice_role ?? 'member' }}
            syncing={syncing}
            onRefresh={() => void refresh()}
            onChannel={(channel) => firstLine && setChosen(selectionOf(channel, firstLine.id))}
            onPerson={choosePerson}
            onNewChannel={() => setCreating(true)}
            onNewMessage={() => {
              // A new message starts with the first member of the team; there is no picker in
              // between.
              const [member] = team.members
              if (member) choosePerson(member)
              else toast.info('No other team members yet. Invite members from Lines → Team Members.')
            }}
          />
        }
        detail={
          chosen ? (
            <TeamThread
              key={JSON.stringify(chosen)}
              selection={chosen}
              lineIds={lines.map(({ id }) => id)}
              team={team}
              admin={admin}
              onSent={() => void contacts.reload()}
            />
          ) : (
            <div className="kivo-team-chat-page__blank">
              {!channels.loading && (
                <EmptyState
                  icon={<MessagesIcon size={22} />}
                  title="Select a chat"
                  text="Select a channel or conversation"
                />
              )}
            </div>
          )
        }
      />
      {creating && (
        <CreateChannelDialog
          members={team.members}
          onClose={() => setCreating(false)}
          onCreated={(channel) => {
            setCreating(false)
            toast.success('Channel created')
            void channels.reload()
            // The answer lacks a line and a time, so both are filled in to make a full channel.
            // The null line puts it on the first one, and the channel opens without waiting for
            // the reload.
            if (firstLine) setChosen(selectionOf({ ...channel, line_id: null, created_at: Date.now() }, firstLine.id))
          }}
        />
      )}
    </>
  )
}
