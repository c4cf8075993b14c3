const tidy = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase()

/**
 * Whom a visit is for, if it was booked from a client's number in another name, as a mother books for her daughter. Where
 * several contacts share the number and nobody can tell, all of them are named.
 */
export function bookedFor(
  clientName: string | null,
  owner: string | null | undefined,
  formerNames: readonly string[] = [],
): string | null {
  if (!clientName?.trim()) return null
  const theirs = [owner ?? '', ...formerNames].map(tidy)
  return theirs.includes(tidy(clientName)) ? null : clientName.trim()
}
