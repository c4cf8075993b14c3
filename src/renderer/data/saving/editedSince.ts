/** The edits of a form that still differ from `stored`, such as what was typed while that was being saved. */
export const editedSince = <Edits extends object>(edits: Edits, stored: object): Edits =>
  Object.fromEntries(Object.entries(edits).filter(([name, value]) => value !== Reflect.get(stored, name))) as Edits
