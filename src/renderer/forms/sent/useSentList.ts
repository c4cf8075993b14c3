/*
 * Reads the list of sent forms, or one detail by its id, through `window.kivo.formsSent`, and
 * shares the query key and live settings that go with those reads.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { SentDetail } from '#shared/forms/formsSent.ts'

export const FORMS_SENT_CHANGED_EVENT = 'kivo:forms-sent-changed'

/** The list and every detail have their query key below this one. */
export const SENT_KEY = ['forms', 'sent'] as const
export const SENT_LIVE = {
  signals: ['forms'],
  pageEvents: [FORMS_SENT_CHANGED_EVENT],
  pollMs: false,
} as const

export async function readDetail(id: string): Promise<SentDetail> {
  const detail = await window.kivo.formsSent.get(id)
  // An empty result becomes a rejection, so a caller that gets a value can use it.
  if (!detail) throw new Error('forms_sent_get_failed')
  return detail
}

export const useSentList = () =>
  useLoad({ key: [...SENT_KEY, 'list'], load: () => window.kivo.formsSent.list(), live: SENT_LIVE })
