import { sameSession } from '#renderer/data/kept/resets.ts'
import { reloadQueries, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import type { DesignsAnswer, NewsletterList, NewsletterState, WordSet } from '#shared/newsletters/newsletters.ts'

const STATE_KEY = ['newsletters', 'state'] as const
const LIST_KEY = ['newsletters', 'list'] as const

/** Whether the practice has newsletters. An outage leaves the last answer, or none. */
export const useNewslettersEnabled = (active: boolean): Load<NewsletterState> =>
  useLoad({
    key: STATE_KEY,
    load: () => window.kivo.mailingLists.newsletterState(),
    live: { pollMs: false },
    enabled: active,
    freshMs: Infinity,
  })

/** Without newsletters there is no list to wait for, whatever the page was told before. */
async function readNewsletters(): Promise<NewsletterList> {
  const isCurrent = sameSession()
  const answer = await window.kivo.newsletters.list()
  if (isCurrent()) setQuery<NewsletterState>(STATE_KEY, { enabled: answer.enabled })
  return answer
}

export const useNewslettersList = (): Load<NewsletterList> =>
  useLoad({ key: LIST_KEY, load: readNewsletters, live: {} })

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
