import { reloadQueries } from '#renderer/data/queryClient.ts'
import { useLoad, type Load } from '#renderer/data/useLoad.ts'
import type { DesignsAnswer, NewsletterList, NewsletterState, WordSet } from '#shared/newsletters/newsletters.ts'

const LIST_KEY = ['newsletters', 'list'] as const

/** Whether the practice has newsletters. An outage leaves the last answer, or none. */
export const useNewslettersEnabled = (active: boolean): Load<NewsletterState> =>
  useLoad({
    key: ['newsletters', 'state'],
    load: () => window.kivo.mailingLists.newsletterState(),
    live: { pollMs: false },
    enabled: active,
    freshMs: Infinity,
  })

export const useNewslettersList = (): Load<NewsletterList> =>
  useLoad({ key: LIST_KEY, load: () => window.kivo.newsletters.list(), live: {} })

export const reloadNewsletters = (): void => void reloadQueries(LIST_KEY)

type Designs = Extract<DesignsAnswer, { ok: true }>

/** The ready-made designs; without a word set, in the practice's own words. */
export const useNewsletterDesigns = (wordSet?: WordSet, enabled = true): Load<Designs> =>
  useLoad({
    key: ['newsletters', 'designs', wordSet ?? ''],
    load: async () => {
      const answer = await window.kivo.newsletters.designs(wordSet)
      if (!answer.ok) throw new Error(answer.error)
      return answer
    },
    enabled,
    freshMs: Infinity,
  })
