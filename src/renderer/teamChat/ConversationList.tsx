/*
 * Lists the team's conversations as channels, line teams and people, with a search over all three.
 * ConversationList holds the search text, narrows the threads by it and builds the rows; Sections
 * sorts the remaining threads by kind and decides how many people to show. The rows are handed
 * down as a function, so Sections needs to know nothing of drafts or of the chosen conversation.
 */
import { useState, type ReactNode } from 'react'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { TeamChatThreadSummary } from '#shared/team/teamChat.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LockIcon, PlusIcon, SearchIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SearchField } from '#ui/SearchField.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { ConversationSection, ConversationColumn } from './ConversationColumn.tsx'
import { ConversationRow } from './ConversationRow.tsx'
import { TEAM_COPY } from './teamChatCopy.ts'
import { channelRows, peopleRows } from './threadRows.ts'
import type { TeamOverview } from './useTeamOverview.ts'

/**
 * Holds until "Show all" is pressed or a search is on: of 15 people, 12 get a row and the button
 * reads "Show all 15 people".
 */
const PEOPLE_SHOWN = 12

export interface ConversationListProps {
  /**
   * The sections are drawn only from data that is there; null draws none.
   */
  overview: Load<TeamOverview | null>
  chosen: string | null
  /**
   * Changes nothing but the words for someone who is alone on the team.
   */
  admin: boolean
  hasDraft: (thread: string) => boolean
  onChoose: (thread: string) => void
  onNewChannel: () => void
  onNewMessage: () => void
}

export function ConversationList(props: ConversationListProps) {
  const { overview, chosen, hasDraft, onChoose } = props
  // Null means that the search field is closed, an empty string that it is open with nothing
  // typed. Neither narrows the list.
  const [filter, setFilter] = useState<string | null>(null)
  // Names are lowercased as well, so case doesn't matter. Every name includes the empty string,
  // which is how no search lets all threads through.
  const wanted = filter?.toLowerCase() ?? ''

  const rows = (threads: readonly TeamChatThreadSummary[]) =>
    threads.map((thread) => (
      <ConversationRow
        key={thread.thread}
        thread={thread}
        chosen={thread.thread === chosen}
        hasDraft={hasDraft(thread.thread)}
        onChoose={onChoose}
      />
    ))

  return (
    <ConversationColumn
      title={TEAM_COPY.title}
      action={
        <ActionButton
          look="icon"
          aria-label="Find a conversation"
          title="Find a conversation"
          aria-pressed={filter !== null}
          onClick={() => setFilter(filter === null ? '' : null)}
        >
          <SearchIcon size={17} />
        </ActionButton>
      }
      search={
        filter !== null && (
          <SearchField
            autoFocus
            label="Find a channel or person"
            value={filter}
            onChange={setFilter}
            onKeyDown={({ key }) => {
              // Null instead of an empty string, so that Escape closes the field and drops the
              // search in one step.
              if (key === 'Escape') setFilter(null)
            }}
          />
        )
      }
      foot={
        <>
          <LockIcon size={12} />
          {TEAM_COPY.atRest}
        </>
      }
    >
      {overview.loading && <SkeletonList rows={6} label="Loading conversations" />}
      {overview.failed && (
        <LoadError
          what="conversations"
          title={TEAM_COPY.listFailed}
          text={TEAM_COPY.checkConnection}
          onRetry={overview.reload}
        />
      )}
      {overview.data && (
        <Sections
          {...props}
          overview={overview.data}
          threads={overview.data.threads.filter(({ name }) => name.toLowerCase().includes(wanted))}
          isFiltered={wanted !== ''}
          rows={rows}
        />
      )}
    </ConversationColumn>
  )
}

interface SectionsProps extends Pick<ConversationListProps, 'admin' | 'onNewChannel' | 'onNewMessage'> {
  overview: TeamOverview
  /**
   * Already narrowed by the search, unlike the threads inside `overview`, so rows and counts must
   * come from here.
   */
  threads: readonly TeamChatThreadSummary[]
  /**
   * False while the field is open but empty, so the list of people stays cut short until something
   * is typed.
   */
  isFiltered: boolean
  rows: (threads: readonly TeamChatThreadSummary[]) => ReactNode
}

function Sections({ overview, threads, isFiltered, rows, admin, onNewChannel, onNewMessage }: SectionsProps) {
  // Outlasts a search: once pressed, the whole list is still shown after the search is cleared,
  // until this unmounts.
  const [showsAll, setShowsAll] = useState(false)
  // Kept in a variable because an empty section is left out altogether. Channels stays even when
  // empty, since its button is the way to a new channel.
  const lines = channelRows(threads, 'line')
  const people = peopleRows(threads)
  // Judged by the team's people and not by the threads, so a search without a match doesn't make
  // someone look alone.
  const isAlone = !overview.people.some(({ id }) => id !== overview.me)
  // A search lifts the cut, since matches after the twelfth would otherwise stay hidden.
  const shown = isFiltered || showsAll ? people : people.slice(0, PEOPLE_SHOWN)
  return (
    <>
      <ConversationSection
        title="Channels"
        action={{ label: 'New channel', icon: <PlusIcon size={15} />, onClick: onNewChannel }}
      >
        {rows(channelRows(threads, 'channel'))}
      </ConversationSection>
      {lines.length > 0 && <ConversationSection title="Line teams">{rows(lines)}</ConversationSection>}
      <ConversationSection
        title="People"
        action={isAlone ? undefined : { label: 'Message someone', icon: <PlusIcon size={15} />, onClick: onNewMessage }}
        note={isAlone && people.length === 0 && !isFiltered && <Alone admin={admin} />}
      >
        {rows(shown)}
        {shown.length < people.length && (
          <LinkButton className="kivo-conversation-column__all" onClick={() => setShowsAll(true)}>
            Show all {people.length} people
          </LinkButton>
        )}
      </ConversationSection>
    </>
  )
}

/**
 * Appears only if nobody else is on the team, there are no rows of people and no search is on.
 */
const Alone = ({ admin }: { admin: boolean }) => (
  <>
    Just you so far.{' '}
    {admin ? (
      <LinkButton onClick={() => navigateTo('/settings?tab=team')}>Invite your team</LinkButton>
    ) : (
      'An owner or admin can invite people in Settings › Team.'
    )}
  </>
)
