/** What is still to be saved of a form's edits: whatever was typed while `sent` was on its way. */
export const editedSince = <Edits extends object>(edits: Edits, sent: object): Edits =>
  Object.fromEntries(Object.entries(edits).filter(([name, value]) => value !== Reflect.get(sent, name))) as Edits
