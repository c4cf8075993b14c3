import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { eitherName, type ClientName } from '#shared/clients/phoneOwners.ts'
import { dots } from '#shared/values/words.ts'

/**
 * How a list names whoever has a phone: with the number where one name stands for several, as of two clients, or of both parents
 * on a child's contact.
 */
export function tellApart(names: Record<string, ClientName>): (name: string, phone: string) => string {
  const phones = new Map<string, string>()
  const several = new Set<string>()
  for (const [phone, client] of Object.entries(names)) {
    const name = eitherName(client)
    if (phones.has(name) && !samePhone(phones.get(name), phone)) several.add(name)
    phones.set(name, phone)
  }
  return (name, phone) => dots(name, several.has(name) && formatPhone(phone))
}
