import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** The names of the published forms that start the client journey; null where nobody can tell. */
export async function readInquiryForms(): Promise<string[] | null> {
  const { forms } = await window.kivo.forms.list()
  const live = forms.filter(({ is_enabled }) => is_enabled)
  const marked = live.filter((form) => form.new_client_inquiry).map(({ name }) => name)
  return marked.length === 0 && live.some((form) => form.new_client_inquiry === null) ? null : marked
}

export const useInquiryForms = (): string[] | null =>
  useLoad({ key: ['automations', 'inquiryForms'], load: readInquiryForms, live: { pollMs: false } }).data ?? null
