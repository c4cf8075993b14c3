import { useState } from 'react'

import { draftKey, loadDrafts, saveDraft } from '#renderer/data/drafts.ts'
import type { PickedFile, TeamChatCard } from '#shared/teamChat.ts'

const SCOPE = 'team'

export interface TeamDraft {
  text: string
  files: readonly PickedFile[]
  cards: readonly TeamChatCard[]
}

const EMPTY: TeamDraft = { text: '', files: [], cards: [] }

export const isEmptyDraft = ({ text, files, cards }: TeamDraft): boolean =>
  text.trim() === '' && files.length === 0 && cards.length === 0

export type TeamDrafts = ReturnType<typeof useTeamDrafts>

/** What is unsent in each conversation. Texts outlive the page, files and cards don't. */
export function useTeamDrafts() {
  const [drafts, setDrafts] = useState<Readonly<Record<string, TeamDraft>>>(() =>
    Object.fromEntries(Object.entries(loadDrafts(SCOPE)).map(([thread, text]) => [thread, { ...EMPTY, text }])),
  )

  function change(thread: string, next: (current: TeamDraft) => Partial<TeamDraft>): void {
    setDrafts((all) => {
      const current = all[thread] ?? EMPTY
      const changed = { ...current, ...next(current) }
      if (changed.text !== current.text) saveDraft(draftKey(SCOPE, thread), changed.text)
      return { ...all, [thread]: changed }
    })
  }

  return {
    of: (thread: string): TeamDraft => drafts[thread] ?? EMPTY,
    change,
    /** What was added while the message was on its way stays. */
    removeSent: (thread: string, sent: TeamDraft) =>
      change(thread, ({ text, files, cards }) => ({
        text: text.startsWith(sent.text) ? text.slice(sent.text.length).trimStart() : text,
        files: files.filter((file) => !sent.files.includes(file)),
        cards: cards.filter((card) => !sent.cards.includes(card)),
      })),
  }
}
