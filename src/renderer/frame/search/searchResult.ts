/*
 * Defines the shapes a search result takes, the groups results fall into, and the sentence that
 * announces them. A result's kind decides both the extra fields it carries and, through a lookup,
 * its group. The group names come from one ordered list, so the label table has to cover that same
 * list.
 */
import type { SearchData } from '#renderer/frame/shell/feature.ts'
import type { NavRoute } from '#renderer/frame/shell/navRoutes.ts'
import { plural } from '#shared/values/words.ts'

export type SearchResult = {
  /** Two results with one id in one group are the same result. */
  id: string
  label: string
  detail?: string | undefined
} & (
  | { kind: 'call' | 'text'; phone: string }
  | { kind: 'contact'; phone: string; path?: string | undefined }
  | {
      kind: 'conversation' | 'page' | 'add-line' | 'send-newsletter' | 'form' | 'setting' | 'link' | 'fax-contact'
      path: string
    }
  | { kind: 'send-fax' }
)

export type Candidate = SearchResult & { score: number }

/** What the features handed over, and what the shell knows. */
export interface Searched extends SearchData {
  routes: readonly NavRoute[]
  canAddLine: boolean
  canMoveNumber: boolean
  canSendNewsletter: boolean
}

export const PER_GROUP = 5

/** Breaks ties between groups. */
export const GROUP_ORDER = [
  'actions',
  'contacts',
  'conversations',
  'pages',
  'settings',
  'forms',
  'faxContacts',
] as const
export type Group = (typeof GROUP_ORDER)[number]

export const GROUP_LABEL: Record<Group, string> = {
  actions: 'Actions',
  contacts: 'Contacts',
  conversations: 'Conversations',
  pages: 'Pages',
  settings: 'Settings',
  forms: 'Forms',
  faxContacts: 'Fax contacts',
}

/**
 * Typed over the kinds, so a new kind without a group fails to compile.
 */
const GROUP_OF: Record<SearchResult['kind'], Group> = {
  call: 'actions',
  text: 'actions',
  'add-line': 'actions',
  'send-fax': 'actions',
  'send-newsletter': 'actions',
  contact: 'contacts',
  conversation: 'conversations',
  page: 'pages',
  link: 'pages',
  setting: 'settings',
  form: 'forms',
  'fax-contact': 'faxContacts',
}

export const groupOf = ({ kind }: SearchResult): Group => GROUP_OF[kind]

/**
 * The first result is announced in full, so the list must arrive in its shown order. Two results
 * for " ann " whose first is the contact Ann Lee end in "for ann. First: Ann Lee, Contacts."
 */
export function resultsAnnouncement(query: string, results: readonly SearchResult[]): string {
  const typed = query.trim()
  const [first] = results
  if (!first) return typed ? `No matches for ${typed}. Try a name, a number or a page.` : 'No matches.'
  const count = plural(results.length, 'result')
  // A blank query leaves out the "for" part.
  return `${count}${typed && ` for ${typed}`}. First: ${first.label}, ${GROUP_LABEL[groupOf(first)]}.`
}
