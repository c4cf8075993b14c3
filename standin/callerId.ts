import { recordOf, textOrNull } from '#shared/read.ts'

import { adminsOnly } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { timestamp, type World } from './world.ts'

const MAX_LENGTH = 15

const chosenNames = (world: World) => world.feature<Record<string, object>>('callerIds', () => ({}))

/** The practice's caller ID fields of the settings snapshot. */
export function callerIdOf(world: World, practiceId: string) {
  const name = world.records.practices.find(({ id }) => id === practiceId)?.displayName ?? ''
  const words = name.toUpperCase().match(/[A-Z0-9]+/g) ?? []
  const shortened = words.map((_word, dropped) => words.slice(0, words.length - dropped).join(' '))
  return {
    caller_id_suggestions: shortened.filter(({ length }) => length <= MAX_LENGTH),
    ...chosenNames(world)[practiceId],
  }
}

export const callerIdRoutes = (world: World): Routes => ({
  'PATCH /practice': adminsOnly(world, ({ body }, { practiceId }) => {
    if (!('caller_id_name' in recordOf(body))) return refuse(422, 'INVALID_BODY')
    const name = textOrNull(recordOf(body).caller_id_name)
    if (name && (name.length > MAX_LENGTH || /[^A-Z0-9 ]/.test(name))) return refuse(422, 'INVALID_CALLER_ID')
    chosenNames(world)[practiceId] = { caller_id_name: name, caller_id_name_updated_at: timestamp(world) }
    return ok({ caller_id: { failed_lines: [] } })
  }),
})
