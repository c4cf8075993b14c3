import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { EMAIL_KEY } from '#renderer/email/setup/setupApi.ts'

const unread = () => ({ state: 'error' }) as const
// A failed read counts as an answer here, so it isn't repeated by itself.
const live = { pollMs: false } as const

/** The addresses, and whom and what the section names beside them. */
export function useAddresses() {
  const { data: list, reload } = useLoad({
    key: [...EMAIL_KEY, 'addresses'],
    load: () => window.kivo.emailSenders.list().catch(unread),
    live,
  })
  const members = useLoad({
    key: [...EMAIL_KEY, 'members'],
    load: () => window.kivo.team.members().catch(() => []),
    live,
  })
  const footer = useLoad({
    key: [...EMAIL_KEY, 'footer'],
    load: () =>
      window.kivo.lines.getMailingAddress().then(
        (info) => info?.footer?.text ?? null,
        () => null,
      ),
    live,
  })
  const keys = useLoad({ key: [...EMAIL_KEY, 'keys'], load: () => window.kivo.emailKeys.status() })
  return {
    list,
    reload,
    /** Also what the e-mail settings show. */
    reloadAll: () => reloadQueries(EMAIL_KEY),
    members: members.data ?? [],
    footer: footer.data ?? null,
    /** Another of the person's devices has to approve this computer. */
    needsApproval: keys.data?.addresses.some(({ waiting_for }) => waiting_for === 'this_device') === true,
  }
}
