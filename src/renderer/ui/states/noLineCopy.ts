/*
 * Words the advice for someone without a line. `lineAdmins` reduces loosely typed users to a few
 * names, and `noLineCopy` joins such names into a sentence for those who aren't admins.
 */
import { listOf, recordOf } from '#shared/values/read.ts'

/** "Ana, Ben or Cleo". */
function joinOr(names: readonly string[]): string {
  // Blank names go first, so `[' ']` gives an empty result and `noLineCopy` falls back to its
  // general wording.
  const known = names.map((name) => name.trim()).filter(Boolean)
  const last = known.pop()
  if (last === undefined) return ''
  return known.length ? `${known.join(', ')} or ${last}` : last
}

/** Names of those who can put someone on a line: owners first, then admins. */
export function lineAdmins(users: readonly unknown[], max = 3): string[] {
  // `role` and `roles` count alike and in any case, so "ADMIN" matches too.
  const people = users.map(recordOf).map(({ name, role, roles }) => ({
    name: typeof name === 'string' ? name.trim() : '',
    roles: [...listOf(roles), role ?? ''].map((word) => String(word).toLowerCase()),
  }))
  const named = people.filter(({ name }) => name)
  const owners = named.filter(({ roles }) => roles.includes('owner'))
  // Leaving owners out here keeps someone with both roles from being named twice.
  const admins = named.filter(({ roles }) => roles.includes('admin') && !roles.includes('owner'))
  return [...owners, ...admins].slice(0, max).map(({ name }) => name)
}

export function noLineCopy({ admin, adminNames }: { admin: boolean; adminNames: readonly string[] }) {
  const who = joinOr(adminNames) || 'the practice owner or an admin'
  // Admins see every line, so for them there is none.
  const advice = `Calls and texts happen on a line. ${admin ? 'Add one in Lines.' : `Ask ${who} to add you to one.`}`
  return {
    title: admin ? 'Your practice has no line yet' : 'You’re not on a line yet',
    advice,
    text: `${advice} Until then you can use Contacts, Forms, Schedule and Team chat.`,
    action: admin ? 'Open Lines' : null,
  }
}
