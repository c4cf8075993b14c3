/*
 * Puts the team chat together, with the list of conversations on one side and the chosen one on
 * the other, and opens the dialogs for a new channel or direct message. The overview, the drafts
 * and the choice live here and are passed down to both sides. Sending a message or creating a
 * channel loads the overview again.
 */
import './teamChatPage.css'
import { useState } from 'react'

import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { channelThread, dmThread } from '#shared/team/teamChat.ts'
import { MessagesIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { SpineDoneProvider } from '#ui/spine/SpineDoneProvider.tsx'
import { KeyOnItsWay } from '#ui/states/KeyOnItsWay.tsx'

import { ConversationList } from './ConversationList.tsx'
import { ConversationPane } from './ConversationPane.tsx'
import { NewChannelModal } from './NewChannelModal.tsx'
import { NewDirectMessage } from './NewDirectMessage.tsx'
import { TEAM_COPY } from './teamChatCopy.ts'
import { findThread } from './threadRows.ts'
import { useChosenThread } from './useChosenThread.ts'
import { isEmptyDraft, useTeamDrafts } from './useTeamDrafts.ts'
import { useTeamOverview } from './useTeamOverview.ts'

/**
 * The provider has to sit above the body, because the pane inside asks for its controller to delay
 * removals until the undo time is over.
 */
export function TeamChatPage(props: Pick<PageProps<'TeamChatPage'>, 'admin' | 'practiceName'>) {
  return (
    <SpineDoneProvider>
      <TeamChatBody {...props} />
    </SpineDoneProvider>
  )
}

function TeamChatBody({ admin, practiceName }: Pick<PageProps<'TeamChatPage'>, 'admin' | 'practiceName'>) {
  const overview = useTeamOverview()
  // Kept above the pane, which is built anew for each conversation. So unsent text survives a
  // switch, and the list can mark it.
  const drafts = useTeamDrafts()
  const { thread, choose, close: closeThread, message, messageReached } = useChosenThread(overview)
  const [dialog, setDialog] = useState<'channel' | 'message' | null>(null)
  const { data } = overview

  // Null is a state of its own and replaces the whole page. Undefined means no data yet, and then
  // the page is drawn with a blank detail side.
  if (data === null)
    return (
      <div className="kivo-team-chat-page__blank">
        <KeyOnItsWay what="team messages" {...TEAM_COPY.waiting} />
      </div>
    )

  const me = data?.me ?? null
  const others = (data?.people ?? []).filter(({ id }) => id !== me)
  // Without a match the detail side asks the person to pick a conversation.
  const shown = data && findThread(data.threads, data.people, me, thread)
  // A direct thread is named from both ids, so this does nothing until me is known.
  const messagePerson = (userId: string) => me && choose(dmThread(me, userId))
  const close = () => setDialog(null)

  return (
    <>
      <ListDetailLayout
        listLabel="Team chat"
        listWidth="clamp(240px, 27%, 300px)"
        openedId={shown?.thread}
        onBack={closeThread}
        list={
          <ConversationList
            overview={overview}
            chosen={thread}
            admin={admin}
            hasDraft={(id) => !isEmptyDraft(drafts.of(id))}
            onChoose={choose}
            onNewChannel={() => setDialog('channel')}
            onNewMessage={() => setDialog('message')}
          />
        }
        detail={
          shown ? (
            <ConversationPane
              key={shown.thread}
              thread={shown}
              overview={data}
              admin={admin}
              place={practiceName || 'your practice'}
              drafts={drafts}
              target={message}
              onTargetReached={messageReached}
              onMessage={messagePerson}
              onNewChannel={() => setDialog('channel')}
              onSent={() => void overview.reload()}
            />
          ) : (
            <section className="kivo-team-chat-page__blank" aria-label="Conversation">
              {data && <EmptyState icon={<MessagesIcon size={22} />} {...TEAM_COPY.pick} />}
            </section>
          )
        }
      />
      {dialog === 'channel' && (
        <NewChannelModal
          people={others}
          onClose={close}
          onCreated={({ id }) => {
            close()
            // The overview is loaded again before the choice, since the shown thread is looked up
            // in it and the old one doesn't have the new channel.
            void overview.reload().then(() => choose(channelThread(id)))
          }}
        />
      )}
      {dialog === 'message' && (
        <NewDirectMessage
          people={others}
          onClose={close}
          onChoose={(userId) => {
            close()
            messagePerson(userId)
          }}
        />
      )}
    </>
  )
}
