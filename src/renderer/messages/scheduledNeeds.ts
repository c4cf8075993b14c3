import { needsOfEach, type Need, type Removable } from '#renderer/data/neededBy.ts'
import { lineLabel } from '#shared/placeText.ts'
import { firstName, plural } from '#shared/words.ts'

const path = '/messages'

/** A text doesn't say who wrote it, so whoever removes a colleague looks through those of the colleague's lines. */
export async function scheduledNeeds(thing: Removable): Promise<Need[]> {
  const { lines, messages } = window.kivo
  if (thing.kind === 'line') {
    const count = await messages.countScheduled(thing.id)
    if (count === null) return [{ text: 'Texts that may be scheduled from it won’t go out. You can’t see them here.' }]
    return count > 0 ? [{ text: `${plural(count, 'text')} that you scheduled from it won’t go out.`, path }] : []
  }
  if (thing.kind !== 'colleague') return []
  return needsOfEach(await lines.list(), async (line) => {
    const count = await messages.countScheduled(line.id)
    if (count === 0) return null
    const members = await lines.listMembers(line.id)
    if (!members.some(({ user_id }) => user_id === thing.id)) return null
    const first = firstName(thing.name) ?? thing.name
    if (count === null)
      return {
        text: `Texts that ${first} may have scheduled from ${lineLabel(line)} will still go out, and you can’t see them here. Ask ${first} to cancel those that promise a time.`,
      }
    const texts = `${plural(count, 'scheduled text')} from ${lineLabel(line)}`
    return { text: `${texts} will still go out. Check that none promises a time with ${first}.`, path }
  })
}
