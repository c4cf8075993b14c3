/*
 * Shows one staff conversation: it loads the messages, groups them into runs, reports the newest
 * as seen, and offers deletion and a composer. A signal or a send makes it sync the lines
 * concerned and then read the list again. The team's shared lines decide which line a direct
 * message travels on, and whether the composer appears at all. Drafts live outside the components,
 * in a store for the running window and in saved form, so that a send finishing late still finds
 * its text.
 */
import { Fragment } from 'react'

import './teamThread.css'
import { useStore } from '#renderer/data/kept/createStore.ts'
import { useSeen } from '#renderer/data/kept/useSeen.ts'
import { shutLinesText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { createDraftStore, loadDraft, saveDraft } from '#renderer/data/saving/drafts.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { dayLabel, timeLabel } from '#shared/time/day.ts'
import { andList, dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatBubble } from '#ui/chat/ChatBubble.tsx'
import { ChatChip } from '#ui/chat/ChatChip.tsx'
import { ChatComposer } from '#ui/chat/ChatComposer.tsx'
import { ChatLog, ChatRow } from '#ui/chat/ChatLog.tsx'
import { ChatHeader, ChatPane } from '#ui/chat/ChatPane.tsx'
import { chatRuns, RUN_GAP_MS } from '#ui/chat/chatRuns.ts'
import { ChatSend } from '#ui/chat/ChatSend.tsx'
import { ChatWall } from '#ui/chat/ChatWall.tsx'
import { ComposerField } from '#ui/chat/ComposerField.tsx'
import { LinkText } from '#ui/chat/LinkText.tsx'
import { cx } from '#ui/cx.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { HashIcon, LockIcon, MessagesIcon, TrashIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { shutCopy } from '#ui/states/stateCopy.ts'
import { useCovered } from '#ui/theme/covered.ts'
import { useNow } from '#ui/useNow.ts'

import { draftKeyOf, recipientOf, type TeamSelection } from './selection.ts'
import type { Team } from './useTeamMembers.ts'
import { reloadUnreadTeam } from './useUnreadTeam.ts'

/**
 * The most that one load asks for; the thread has no way to page further back.
 */
const LATEST_MESSAGES = 200

/** "2:05 pm" becomes "02:05 pm". */
const twoDigits = (time: string) => time.padStart('02:05 pm'.length, '0')

/**
 * The common start of the keys of all conversations here, so a reload can address them without
 * knowing which one is open.
 */
const MESSAGES_KEY = ['teamChat', 'line'] as const

export const reloadTeamMessages = (): Promise<void> => reloadQueries(MESSAGES_KEY)

/** Also keeps the conversation current: an event makes it fetch the line's new messages before it reads. */
function useTeamMessages(selection: TeamSelection, lineIds: readonly string[]) {
  const { teamMessages } = window.kivo
  const { lineId } = selection
  // Only a whole line's conversation stays on one line: others write on whichever line they are on.
  const feeds = selection.kind === 'channel' && selection.channelId === '' ? [lineId] : lineIds
  // A direct conversation is asked for by person and a channel by id. The empty id of a whole line
  // becomes undefined, so list is called without a channel.
  const to = selection.kind === 'dm' ? { dmWith: selection.userId } : { channelId: selection.channelId || undefined }
  return useLoad({
    key: [...MESSAGES_KEY, lineId, to],
    load: async () => {
      // The syncs have to finish before the list is read, or the new messages would be missing
      // from it. A line that fails to sync counts as 0, so it doesn't keep the others from being
      // shown.
      await Promise.all(feeds.map((id) => teamMessages.sync(id).catch(() => 0)))
      return teamMessages.list(lineId, { limit: LATEST_MESSAGES, ...to })
    },
    live: {
      // An event without a line may concern any of them and is taken. With feeds of "front" alone,
      // an event for "back" is ignored.
      signals: (event) => event.type === 'team-messages' && (event.lineId === null || feeds.includes(event.lineId)),
    },
  })
}

export interface TeamThreadProps {
  selection: TeamSelection
  lineIds: readonly string[]
  team: Team
  admin: boolean
  onSent: () => void
}

/** Needs a `key` per conversation. */
export function TeamThread({ selection, lineIds, team, admin, onSent }: TeamThreadProps) {
  const messages = useTeamMessages(selection, lineIds)
  // Behind the lock screen, nobody sees anything.
  const shown = useCovered() ? undefined : messages.data
  // The list runs from oldest to newest, so the last entry is the newest. Null stands for an empty
  // conversation as well as for one that is covered or not loaded.
  const newest = shown?.at(-1)?.id ?? null
  // The second argument is undefined while the messages are covered or loading, null when there
  // are none, and otherwise the newest id. The unread counts are reloaded after the mark is set,
  // since before that they would still include these messages.
  useSeen(draftKeyOf(selection), shown && newest, async () => {
    if (newest) await window.kivo.teamMessages.markSeen(newest)
    await reloadUnreadTeam()
  })
  const shut = shutLinesText(useShutLines().lines, selection.lineId)
  const confirm = useConfirm()
  // Follows the day, so the labels between days stay right in a thread left open past midnight.
  const today = useNow('day').getTime()
  const { kind, name } = selection
  const isPrivate = kind === 'channel' && selection.visibility === 'private'
  const isMine = (senderId: string) => team.myIds.includes(senderId)
  // Applies to a real channel alone. It is an empty string when everybody shares a line, which
  // hides the notice above the composer.
  const apart = kind === 'channel' && selection.channelId && membersApart(team)
  // Read from the team on each render, not from the selection, which may date from before the team
  // was known. For a selection on "front" and a person whose lines are now just "back", the
  // composer gets "back".
  const sharedLines = kind === 'dm' ? team.members.find(({ id }) => id === selection.userId)?.lineIds : undefined
  // A known person is out of reach when their list of lines is empty. Somebody not among the
  // members is called out of reach once the team is whole; until then they may still turn up, and
  // the composer stays.
  const unreachable = kind === 'dm' && (sharedLines ? sharedLines.length === 0 : team.isWhole)

  // On success the message is taken out of the loaded list directly, so it disappears without
  // waiting for another read.
  const remove = useAction((id: string) => window.kivo.teamMessages.deleteMessage(id), {
    check: messages.reload,
    failure: 'Failed to delete message',
    onDone: (_result, id) => messages.set((list) => list.filter((message) => message.id !== id)),
  })
  async function askToRemove(id: string) {
    const title = 'Delete this message?'
    const text = 'This will be removed for everyone.'
    if (await confirm({ title, text, confirmLabel: 'Delete', danger: true })) remove.run(id)
  }

  // Built from the loaded messages, not from what counts as shown: the lock screen affects what is
  // marked as seen, not what is rendered.
  const runs = chatRuns(
    messages.data ?? [],
    ({ sender_id }) => sender_id,
    ({ created_at }) => created_at,
    RUN_GAP_MS - 1,
  )

  // The wall shows the log when there are messages. Otherwise it tells apart loading, a failed
  // load, a line that is shut and a conversation that is really empty, so that missing messages
  // aren't passed off as none.
  return (
    <ChatPane>
      <ChatHeader
        icon={kind === 'dm' ? <MessagesIcon size={18} /> : isPrivate ? <LockIcon size={18} /> : <HashIcon size={18} />}
        title={name}
        subtitle={kind === 'channel' && (isPrivate ? 'Private' : 'General')}
      />
      <ChatWall kind="team">
        {messages.data && messages.data.length > 0 ? (
          <ChatLog label={`Messages in ${name}`} newestKey={messages.data.at(-1)?.id}>
            {runs.map(({ item, newDay, first, last }) => {
              // Decides the side and the name "You", and allows deletion. An admin may delete the
              // others' messages too.
              const mine = isMine(item.sender_id)
              const known = team.members.find(({ id }) => id === item.sender_id)
              // The practice build names people by other ids.
              const sender = known?.name ?? (item.sender_name || item.sender_id)
              const side = mine ? 'right' : 'left'
              return (
                <Fragment key={item.id}>
                  {newDay && <ChatChip>{dayLabel(item.created_at, today)}</ChatChip>}
                  <ChatRow
                    side={side}
                    continues={!first}
                    below={dots(first && (mine ? 'You' : sender), twoDigits(timeLabel(item.created_at)))}
                  >
                    <div className={cx('kivo-team-thread__line', mine && 'kivo-team-thread__line--mine')}>
                      <ChatBubble
                        side={side}
                        tail={last}
                        who={mine ? 'You' : sender}
                        text={<LinkText text={item.body} />}
                      />
                      {(mine || admin) && (
                        <ActionButton
                          look="icon"
                          className="kivo-team-thread__delete"
                          aria-label="Delete message"
                          onClick={() => void askToRemove(item.id)}
                        >
                          <TrashIcon size={14} />
                        </ActionButton>
                      )}
                    </div>
                  </ChatRow>
                </Fragment>
              )
            })}
          </ChatLog>
        ) : (
          <div className="kivo-team-thread__blank">
            {messages.loading && <SkeletonList rows={6} label="Loading messages" />}
            {messages.failed && <LoadError what="messages" onRetry={messages.reload} />}
            {messages.data && shut && (
              <LoadError {...shutCopy('messages', shut)} what="messages" onRetry={messages.reload} />
            )}
            {messages.data && !shut && (
              <EmptyState
                icon={<MessagesIcon size={22} />}
                title={
                  unreachable
                    ? `No messages with ${name}`
                    : kind === 'dm'
                      ? `Start a conversation with ${name}`
                      : `No messages in #${name} yet`
                }
              />
            )}
          </div>
        )}
        {unreachable ? (
          <ChatComposer>
            <p className="kivo-text-quiet kivo-team-thread__unreachable">
              You’re on no line with {name}, so a message from here can’t reach them.
            </p>
          </ChatComposer>
        ) : (
          <>
            {apart && (
              <p className="kivo-text-quiet kivo-team-thread__unreachable">
                {isPrivate
                  ? `You’re on no line with ${apart}. If they were invited, messages here don’t reach them.`
                  : `You’re on no line with ${apart}, so messages here don’t reach them.`}
              </p>
            )}
            <Composer
              selection={selection}
              lineId={sharedLines?.[0] ?? selection.lineId}
              onSent={() => {
                // The thread reads its own list again, and the parent is told separately because a
                // first direct message may add a contact to the sidebar.
                void messages.reload()
                onSent()
              }}
            />
          </>
        )}
      </ChatWall>
    </ChatPane>
  )
}

/** The names of colleagues who share no line with the person. */
const membersApart = ({ members }: Team): string =>
  andList(members.flatMap(({ name, lineIds }) => (lineIds.length === 0 ? name : [])))

/** Not the composer's own: a message may be sent only after its conversation was left, or opened anew. */
const texts = createDraftStore<Readonly<Record<string, string>>>({})

interface ComposerProps {
  selection: TeamSelection
  /** Colleagues come and go while a conversation is open. */
  lineId: string
  /**
   * Called after a send has succeeded, not when it starts.
   */
  onSent: () => void
}

function Composer({ selection, lineId, onSent }: ComposerProps) {
  // A send keeps the key of the conversation it was started in, so its late answer can't clear the
  // draft of another one.
  const key = draftKeyOf(selection)
  // The store comes first and the saved draft fills in when nothing was typed in this window. An
  // emptied field is an empty string in the store, which ?? keeps, so an older draft doesn't
  // return.
  const text = useStore(texts, (all) => all[key]) ?? loadDraft(key)
  // Both places are written: the saved draft is what onDone reads back, and the store is what
  // makes the field render, even in a composer mounted since.
  function change(next: string) {
    saveDraft(key, next)
    texts.set((all) => ({ ...all, [key]: next }))
  }
  // The text is an argument, not read from the state, so that onDone knows exactly what was sent.
  // It is trimmed for sending alone, because the comparison with the draft needs it as typed.
  const send = useAction(
    (typed: string) => window.kivo.teamMessages.send(lineId, typed.trim(), recipientOf(selection)),
    {
      check: ['teamChat'],
      failure: 'Failed to send',
      onDone: (_result, typed) => {
        // What was typed meanwhile stays.
        const now = loadDraft(key)
        // Cuts off what was sent: after sending "Hi", a draft of "Hi there" becomes "there" and an
        // unchanged one becomes empty. If the beginning was edited meanwhile, the draft no longer
        // starts with the sent text and stays whole.
        change(now.startsWith(typed) ? now.slice(typed.length).trimStart() : now)
        onSent()
      },
    },
  )
  // Also false while a send is under way, so a second Enter doesn't send the same text twice.
  const canSend = text.trim() !== '' && !send.busy
  // Enter and the button both come through here. The check is repeated because Enter isn't stopped
  // by the disabled button.
  const submit = () => canSend && send.run(text)
  const placeholder = `Message ${selection.kind === 'dm' ? '' : '#'}${selection.name}...`
  return (
    <ChatComposer>
      <ComposerField
        autoFocus
        aria-label={placeholder}
        placeholder={placeholder}
        maxRows={4}
        value={text}
        onChange={change}
        onSubmit={submit}
      />
      <ChatSend title="Send (Enter)" disabled={!canSend} busy={send.busy} onClick={submit} />
    </ChatComposer>
  )
}
