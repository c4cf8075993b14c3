import { useEffect, useEffectEvent, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useToast } from '#ui/useToast.ts'

import { TEAM_COPY } from './teamChatCopy.ts'
import { findThread, firstThread } from './threadRows.ts'
import { readOverview, type TeamOverview } from './useTeamOverview.ts'

const findIn = (overview: TeamOverview | null | undefined, thread: string) =>
  overview ? findThread(overview.threads, overview.people, overview.me, thread) : null

/** The conversation on screen: the one that was chosen or that a link names, else "general" or the first. */
export function useChosenThread(overview: Load<TeamOverview | null>) {
  const { search } = useLocation()
  const navigate = useNavigate()
  const toast = useToast()
  const [chosen, setChosen] = useState<string | null>()
  const [message, setMessage] = useState<string | null>(null)

  function choose(thread: string): void {
    setMessage(null)
    setChosen(thread)
  }

  const follow = useEffectEvent((thread: string, messageId: string | null) => {
    void navigate('/team-chat', { replace: true })
    const known = findIn(overview.data, thread)
    // A link may lead to a conversation that began after the last read.
    const found = known ? Promise.resolve(known) : readOverview().then((fresh) => findIn(fresh, thread))
    found.then(
      (there) => {
        if (!there) return toast.info(TEAM_COPY.gone)
        if (!known) void overview.reload()
        setChosen(thread)
        setMessage(messageId)
      },
      () => toast.info(TEAM_COPY.listFailed),
    )
  })
  const isLoaded = Boolean(overview.data)
  useEffect(() => {
    const query = new URLSearchParams(search)
    const thread = query.get('thread')
    if (thread && isLoaded) follow(thread, query.get('message'))
  }, [search, isLoaded])

  const first = overview.data ? firstThread(overview.data.threads) : null
  // Stored, so that a change in the list doesn't take the open conversation away.
  if (chosen === undefined && first !== null) setChosen(first)
  return {
    thread: chosen === undefined ? first : chosen,
    choose,
    close: () => setChosen(null),
    message,
    messageReached: () => setMessage(null),
  }
}
