/*
 * Shows one conversation with its header, its messages and the composer, or a blank state where
 * the messages would be. Loaded messages pass through the hidden ids of useRemoval before they
 * reach the log, so a removed one vanishes before the server is told. A sent message is added to
 * the thread and remembered as sent here, while useTarget finds and highlights the message a link
 * names. Hidden ids, the last sent id and the highlight are local state, which is why a new
 * conversation needs a fresh pane.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react'

import './conversationPane.css'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { TeamChatMessage, TeamChatPerson, TeamChatThreadSummary } from '#shared/team/teamChat.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatPane } from '#ui/chat/ChatPane.tsx'
import { ChatWall } from '#ui/chat/ChatWall.tsx'
import { TeamIcon, WifiOffIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useSpineDone } from '#ui/spine/spineDone.ts'
import { LoadError } from '#ui/states/LoadError.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'
import { useOnline } from '#ui/states/useOnline.ts'
import { useToast } from '#ui/useToast.ts'

import { ConversationHeader } from './ConversationHeader.tsx'
import { ConversationLog } from './ConversationLog.tsx'
import { TEAM_COPY } from './teamChatCopy.ts'
import { TeamComposer } from './TeamComposer.tsx'
import type { TeamDrafts } from './useTeamDrafts.ts'
import type { TeamOverview } from './useTeamOverview.ts'
import { addMessage, dropMessage, useTeamThread } from './useTeamThread.ts'

const FLASH_MS = 2000
const NO_MESSAGES: TeamChatMessage[] = []

export interface ConversationPaneProps {
  thread: TeamChatThreadSummary
  overview: TeamOverview
  admin: boolean
  place: string
  drafts: TeamDrafts
  /** The message that a link leads to. */
  target: string | null
  /**
   * Called when the target is found, and also when the search ends without it.
   */
  onTargetReached: () => void
  onMessage: (userId: string) => void
  onNewChannel: () => void
  onSent: () => void
}

/** Hides a message at once, and removes it for everyone when the chance to undo has gone by. */
function useRemoval(thread: string) {
  const done = useSpineDone()
  const toast = useToast()
  const [hidden, setHidden] = useState<readonly string[]>([])
  const controller = done?.controller
  // The cleanup runs when the pane goes away or the thread changes, so a removal that still waits
  // for its undo time is flushed and not left behind.
  useEffect(() => () => controller?.flush(), [controller, thread])

  // Made once as initial state, so the function stays the same on every render and the message
  // rows don't get a new onRemove each time. It keeps the controller and toast of the first
  // render.
  const [remove] = useState(() => (message: TeamChatMessage, by: 'mine' | 'admin') => {
    // Takes the id off the hidden list. It serves the undo and also the end of a commit, whether
    // that worked or not.
    const show = () => setHidden((ids) => ids.filter((id) => id !== message.id))
    setHidden((ids) => [...ids, message.id])
    controller?.press(message.id, {
      label: by === 'mine' ? 'Message deleted' : 'Message removed',
      onUndo: show,
      // The message leaves the loaded thread before show() lifts the hiding. The other way round
      // it could appear again for a moment. When the removal fails it is still in the thread, so
      // show() brings it back beside the error.
      onCommit: async () => {
        try {
          await window.kivo.teamChat.remove(message.id)
          dropMessage(message)
        } catch {
          toast.error(TEAM_COPY.notDeleted)
        }
        show()
      },
    })
  })
  return { hidden, remove }
}

/** Needs a `key` per conversation. */
export function ConversationPane(props: ConversationPaneProps) {
  const { thread, overview, admin, place, drafts, target, onTargetReached, onMessage, onNewChannel, onSent } = props
  const { messages: load, memberIds } = useTeamThread(thread.thread)
  const { hidden, remove } = useRemoval(thread.thread)
  const [sentHere, setSentHere] = useState<string | null>(null)
  const flash = useTarget(target, thread.thread, load, onTargetReached)
  const online = useOnline()

  const { me } = overview
  const byId = new Map(overview.people.map((person) => [person.id, person]))
  // A member id without a matching person is dropped here, but the header's count uses memberIds.
  // With 5 ids and 4 known people it gets 4 people and a count of 5.
  const people = memberIds.flatMap((id) => byId.get(id) ?? [])
  const others = people.filter(({ id }) => id !== me)
  // With a new list, every message would be drawn again.
  const joinedNames = JSON.stringify(people.map(({ name }) => name))
  // Strings compare by value, so the same names in the same order give the same key, and the
  // parsed array keeps its identity until a name or the order changes.
  const names = useMemo(() => JSON.parse(joinedNames) as string[], [joinedNames])
  // Hiding the last visible message empties this list too, which switches the pane to its blank
  // state. Loading and load errors are shown there as well, so they never cover messages that are
  // already on screen.
  const shown = (load.data ?? NO_MESSAGES).filter(({ id }) => !hidden.includes(id))
  const isHash = thread.kind === 'channel' && !thread.private

  return (
    <section className="kivo-conversation-pane" aria-label={thread.name}>
      <ChatPane>
        <ConversationHeader
          thread={thread}
          place={place}
          me={me}
          people={people}
          memberCount={memberIds.length}
          onMessage={onMessage}
        />
        {!online && shown.length > 0 && (
          <p className="kivo-text-quiet kivo-conversation-pane__offline" role="status">
            <WifiOffIcon size={14} />
            {TEAM_COPY.offline}
          </p>
        )}
        <ChatWall kind="team">
          {shown.length > 0 ? (
            <ConversationLog
              thread={thread}
              messages={shown}
              me={me}
              people={byId}
              names={names}
              admin={admin}
              sentHere={sentHere}
              target={target}
              flash={flash}
              onRemove={remove}
            />
          ) : (
            <div className="kivo-conversation-pane__blank">
              {load.loading && <SkeletonList label="Loading messages" />}
              {load.failed && (
                <LoadError
                  what="messages"
                  title={TEAM_COPY.threadFailed}
                  text={TEAM_COPY.threadFailedText}
                  onRetry={load.reload}
                />
              )}
              {load.data && <NoMessages people={overview.people} me={me} admin={admin} onNewChannel={onNewChannel} />}
            </div>
          )}
          <TeamComposer
            thread={thread.thread}
            placeholder={`Message ${isHash ? '#' : ''}${thread.name}`}
            others={others}
            drafts={drafts}
            online={online}
            onSent={(message) => {
              // Added to the thread first, so that the log can match its newest message against
              // sentHere and know it as one's own.
              addMessage(message)
              setSentHere(message.id)
              onSent()
            }}
          />
        </ChatWall>
      </ChatPane>
    </section>
  )
}

/** Scrolls to the message that a link names, once it has loaded, and highlights it for a moment. */
function useTarget(target: string | null, thread: string, load: Load<TeamChatMessage[]>, onReached: () => void) {
  const toast = useToast()
  const [flash, setFlash] = useState<string | null>(null)
  // An empty conversation counts as loaded. Just undefined means that there is nothing to search
  // yet.
  const isLoaded = load.data !== undefined
  const isThere = load.data?.some(({ id }) => id === target) === true

  // The scroll waits for the next frame, when the rows have had a chance to be drawn. The id is
  // escaped because it becomes part of a selector, and a missing element is passed over.
  const reach = useEffectEvent((id: string) => {
    onReached()
    requestAnimationFrame(() => {
      setFlash(id)
      document.querySelector(`[data-message="${CSS.escape(id)}"]`)?.scrollIntoView({ block: 'center' })
    })
  })
  // Reads the thread again when the loaded list lacks the target. If the read fails, the target is
  // given up without a message, because nobody knows whether it is gone.
  const lookAgain = useEffectEvent((id: string, isWanted: () => boolean) => {
    window.kivo.teamChat.messages(thread).then(
      (messages) => {
        if (!isWanted()) return
        // Setting the fresh list makes isThere true, which runs the effect below again, and that
        // run does the reaching. So onReached is not called here.
        if (messages.some((message) => message.id === id)) return load.set(messages)
        onReached()
        toast.info(TEAM_COPY.gone)
      },
      () => isWanted() && onReached(),
    )
  })
  // Waits for the first load, then either reaches the target or looks again. The cleanup turns
  // wanted off, so an answer that comes after the target changed or the pane closed does nothing.
  useEffect(() => {
    if (!target || !isLoaded) return
    if (isThere) return reach(target)
    // What is shown at first may have been read before the message came.
    let wanted = true
    lookAgain(target, () => wanted)
    return () => {
      wanted = false
    }
  }, [target, isLoaded, isThere])
  useEffect(() => {
    if (!flash) return
    // The cleanup stops the old timer when another message is highlighted, so that one gets its
    // full time.
    const timer = window.setTimeout(() => setFlash(null), FLASH_MS)
    return () => window.clearTimeout(timer)
  }, [flash])
  return flash
}

interface NoMessagesProps {
  people: readonly TeamChatPerson[]
  me: string | null
  admin: boolean
  onNewChannel: () => void
}

function NoMessages({ people, me, admin, onNewChannel }: NoMessagesProps) {
  // With someone else in the practice, the usual empty state is enough. A person who is alone gets
  // a way to start instead, and an admin can also invite.
  if (people.some(({ id }) => id !== me)) return <PageEmptyState kind="team-chat" />
  return (
    <EmptyState
      icon={<TeamIcon size={22} />}
      {...TEAM_COPY.alone}
      action={
        <span className="kivo-conversation-pane__actions">
          {admin && <ActionButton onClick={() => navigateTo('/settings?tab=team')}>Invite your team</ActionButton>}
          <ActionButton onClick={onNewChannel}>New channel</ActionButton>
        </span>
      }
    />
  )
}
