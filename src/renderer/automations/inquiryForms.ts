import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { TeamMember } from '#shared/team/team.ts'

/** The names of the published forms that start the client journey; null where nobody can tell. */
export async function readInquiryForms(): Promise<string[] | null> {
  const { forms } = await window.kivo.forms.list()
  const live = forms.filter(({ is_enabled }) => is_enabled)
  const marked = live.filter((form) => form.new_client_inquiry).map(({ name }) => name)
  return marked.length === 0 && live.some((form) => form.new_client_inquiry === null) ? null : marked
}

export const useInquiryForms = (): string[] | null =>
  useLoad({ key: ['automations', 'inquiryForms'], load: readInquiryForms, live: { pollMs: false } }).data ?? null

/** The published forms that start the client journey and whose answers that person can't open. */
export async function readFormsClosedTo({ user_id, email }: Pick<TeamMember, 'user_id' | 'email'>): Promise<string[]> {
  const [{ forms }, people] = await Promise.all([window.kivo.forms.list(), window.kivo.forms.people()])
  // Recipients are known by the key of their inbox, which isn't always the person's id.
  const canOpen = people.filter((one) => one.id === user_id || sameEmail(one.email, email)).map(({ id }) => id)
  const goesTo = ({ recipient_mode, recipients }: (typeof forms)[number]) =>
    recipient_mode === 'all' ? canOpen.length > 0 : recipients.some(({ id }) => canOpen.includes(id))
  return forms.filter((form) => form.is_enabled && form.new_client_inquiry && !goesTo(form)).map(({ name }) => name)
}
