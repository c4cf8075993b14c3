import { eitherName, type ClientName } from '#shared/clients/phoneOwners.ts'

const tidy = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase()

/**
 * Whom a visit is for, if it was booked from a client's number in another name, as a mother books for her daughter. Where
 * several contacts share the number and nobody can tell, all of them are named.
 */
export function bookedFor(
  client: ClientName,
  owner: string | null | undefined,
  formerNames: readonly string[] = [],
): string | null {
  const name = eitherName(client).trim()
  const theirs = [owner ?? '', ...formerNames].map(tidy)
  return !name || theirs.includes(tidy(name)) ? null : name
}
