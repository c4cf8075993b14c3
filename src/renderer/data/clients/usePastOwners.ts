import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { leaverOf, type ClientName, type PastOwner } from '#shared/clients/phoneOwners.ts'

const NONE: readonly PastOwner[] = []

/** Who had numbers that have passed to somebody else, or to nobody. */
export function usePastOwners(): readonly PastOwner[] {
  const { data } = useLoad({
    key: ['contacts', 'pastOwners'],
    load: () => window.kivo.people.pastOwners(),
    live: { signals: ['people'], focus: false, pollMs: false },
  })
  return data ?? NONE
}

/** Where the client who gave that number at that moment is reached now. Empty without a number. */
export function usePhoneNow(
  phone: string | null | undefined,
  givenAt: string | number | null,
  client: ClientName | undefined,
): string {
  const owners = usePastOwners()
  const leaver = leaverOf(owners, phone, new Date(givenAt ?? NaN).getTime(), client ?? null)
  return leaver?.phoneNow ?? phone ?? ''
}
