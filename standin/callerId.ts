/*
 * Suggests caller ID names from the practice's display name, and checks and stores the one that it
 * chooses.
 */
import { textOrNull } from '#shared/values/read.ts'

import { ok, refuse, type Answer } from './router.ts'
import { timestamp, type World } from './world.ts'

const MAX_LENGTH = 15

const chosenNames = (world: World) => world.feature<Record<string, object>>('callerIds', () => ({}))

/** The practice's caller ID fields of the settings snapshot. */
export function callerIdOf(world: World, practiceId: string) {
  const name = world.records.practices.find(({ id }) => id === practiceId)?.displayName ?? ''
  // Anything but letters A to Z and digits separates words: "Oak & Elm Law Group" gives OAK, ELM,
  // LAW and GROUP.
  const words = name.toUpperCase().match(/[A-Z0-9]+/g) ?? []
  // Drops words from the end, longest first. OAK ELM LAW GROUP has 17 characters and is filtered
  // out below, while OAK ELM LAW, OAK ELM and OAK remain.
  const shortened = words.map((_word, dropped) => words.slice(0, words.length - dropped).join(' '))
  return {
    caller_id_suggestions: shortened.filter(({ length }) => length <= MAX_LENGTH),
    ...chosenNames(world)[practiceId],
  }
}

export function saveCallerId(world: World, practiceId: string, given: unknown): Answer {
  const name = textOrNull(given)
  // A null name skips the checks and is stored, which clears the choice.
  if (name && (name.length > MAX_LENGTH || /[^A-Z0-9 ]/.test(name))) return refuse(422, 'INVALID_CALLER_ID')
  chosenNames(world)[practiceId] = { caller_id_name: name, caller_id_name_updated_at: timestamp(world) }
  return ok({ caller_id: { failed_lines: [] } })
}
