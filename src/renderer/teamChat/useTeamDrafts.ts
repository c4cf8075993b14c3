import { useEffect } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { createDraftStore, draftKey, loadDraft, saveDraft } from '#renderer/data/saving/drafts.ts'
import type { PickedFile, TeamChatCard } from '#shared/team/teamChat.ts'

const keyOf = (thread: string) => draftKey('team', thread)

export interface TeamDraft {
  text: string
  files: readonly PickedFile[]
  cards: readonly TeamChatCard[]
}

type Attached = Pick<TeamDraft, 'files' | 'cards'>

const NOTHING: Attached = { files: [], cards: [] }

export const isEmptyDraft = ({ text, files, cards }: TeamDraft): boolean =>
  text.trim() === '' && files.length === 0 && cards.length === 0

/** Not the page's own: a message may be sent only after the page was left, or opened anew. */
const drafts = createDraftStore<Readonly<Record<string, TeamDraft>>>({})

const draftOf = (all: Readonly<Record<string, TeamDraft>>, thread: string): TeamDraft =>
  all[thread] ?? { ...NOTHING, text: loadDraft(keyOf(thread)) }

function change(thread: string, next: (current: TeamDraft) => Partial<TeamDraft>): void {
  const current = draftOf(drafts.get(), thread)
  const changed = { ...current, ...next(current) }
  if (changed.text !== current.text) saveDraft(keyOf(thread), changed.text)
  drafts.set((all) => ({ ...all, [thread]: changed }))
}

/** What was added while the message was on its way stays. */
const removeSent = (thread: string, sent: TeamDraft): void =>
  change(thread, ({ text, files, cards }) => ({
    text: text.startsWith(sent.text) ? text.slice(sent.text.length).trimStart() : text,
    files: files.filter((file) => !sent.files.includes(file)),
    cards: cards.filter((card) => !sent.cards.includes(card)),
  }))

const dropAttached = (): void =>
  drafts.set((all) =>
    Object.fromEntries(Object.entries(all).map(([thread, draft]) => [thread, { ...draft, ...NOTHING }])),
  )

export type TeamDrafts = ReturnType<typeof useTeamDrafts>

/** What is unsent in each conversation. Texts outlive the page, files and cards don't. */
export function useTeamDrafts() {
  const all = useStore(drafts)
  useEffect(() => dropAttached, [])
  return { of: (thread: string) => draftOf(all, thread), change, removeSent }
}
