import { samePhone } from '#shared/clients/phone.ts'

/** The names that stand for several numbers: two clients, or both parents on a child's contact, may have the same one. */
export function namesOfSeveral(names: Record<string, string>): ReadonlySet<string> {
  const phones = new Map<string, string>()
  const several = new Set<string>()
  for (const [phone, name] of Object.entries(names)) {
    if (phones.has(name) && !samePhone(phones.get(name), phone)) several.add(name)
    phones.set(name, phone)
  }
  return several
}
