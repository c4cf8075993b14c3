/*
 * Works out a title for each session id. The name comes from the owners of the number at the time
 * the chat was created, with the current name handed in beside them, and is then told apart from
 * the other names.
 */
import { useMemo } from 'react'

import { tellApart } from '#renderer/data/clients/tellApart.ts'
import { useClientNames } from '#renderer/data/clients/useContactNames.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { ownersNameAt } from '#shared/clients/phoneOwners.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'

import { secureChatTitle } from './secureChatWords.ts'

/** What each secure chat is called, by its id. It belongs to whoever had the number when they were invited. */
export function useSecureTitles(sessions: readonly SecureChatSession[]): ReadonlyMap<string, string> {
  const phones = useMemo(() => sessions.map(({ patient_phone }) => patient_phone), [sessions])
  const names = useClientNames(phones)
  const owners = usePastOwners()
  return useMemo(() => {
    const named = tellApart(names)
    return new Map(
      sessions.map(({ session_id, patient_phone, patient_phone_display, created_at }) => {
        const name = ownersNameAt(owners, patient_phone, created_at, names[patient_phone ?? ''])
        // A missing name skips `named` and reaches secureChatTitle as it is, next to the number as
        // displayed.
        return [session_id, secureChatTitle(name && named(name, patient_phone ?? ''), patient_phone_display)]
      }),
    )
  }, [sessions, names, owners])
}
