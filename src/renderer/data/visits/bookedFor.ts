const tidy = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase()

/**
 * Whom a visit is for, if it was booked from a client's number in another name, as a mother books for her daughter. A
 * number that several contacts share is named after all of them, and then nobody can tell.
 */
export function bookedFor(
  clientName: string | null,
  owner: string | null | undefined,
  formerNames: readonly string[] = [],
): string | null {
  if (!clientName?.trim()) return null
  const theirs = [owner ?? '', ...formerNames].map(tidy)
  const named = tidy(clientName).split(' or ')
  return named.some((name) => theirs.includes(name)) ? null : clientName.trim()
}
