import type { NeedSource } from '#renderer/data/neededBy.ts'
import { firstName, plural } from '#shared/words.ts'

export const contactNeeds: NeedSource = async (thing) => {
  if (thing.kind !== 'colleague') return []
  const theirs = (await window.kivo.people.list()).filter(({ assigned_to }) => assigned_to === thing.id)
  if (theirs.length === 0) return []
  return [
    { text: `${firstName(thing.name)} is the clinician of ${plural(theirs.length, 'client')}.`, path: '/contacts' },
  ]
}
