import { recordOf } from '#shared/read.ts'

export type RememberedGroup = 'phone' | 'forms'
export type NavGroupChoices = { readonly [Group in RememberedGroup]?: boolean }

/** A hash of the person and the practice, so that neither is stored in the clear. */
function navGroupsKey(userKey: string): string {
  let hash = 5381
  for (const char of userKey) hash = (hash * 33 + (char.codePointAt(0) ?? 0)) % 2 ** 32
  return `kivo.navGroups.${hash.toString(36)}`
}

/** Which groups this person has folded or opened in this practice; none that they never touched. */
export function readNavGroups(userKey: string): NavGroupChoices {
  try {
    const { phone, forms } = recordOf(JSON.parse(localStorage.getItem(navGroupsKey(userKey)) ?? '{}'))
    return { ...(typeof phone === 'boolean' && { phone }), ...(typeof forms === 'boolean' && { forms }) }
  } catch {
    return {}
  }
}

export function writeNavGroup(userKey: string, group: RememberedGroup, open: boolean): NavGroupChoices {
  const choices = { ...readNavGroups(userKey), [group]: open }
  try {
    localStorage.setItem(navGroupsKey(userKey), JSON.stringify(choices))
  } catch {
    // The choice then holds for this run.
  }
  return choices
}
