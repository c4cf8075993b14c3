import { aiWhenOf } from '#shared/lines/lineRouting.ts'
import { isPaused, type RingingPeople, type ServerLine } from '#shared/lines/lines.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

/** "silent": people of whom no device rings now. */
export type WhoStays = 'nobody' | 'silent' | 'someone'

/**
 * Who answers a line once a person is off it. `ids` are the person's on the line's list, which alone decides where nothing
 * tells of devices.
 */
export function whoStays(
  { members, forwarding_rule: rule }: ServerLine,
  ringing: RingingPeople | null,
  ids: readonly string[],
  now: number,
): WhoStays {
  if (!ringing)
    return listOf(members).some((one) => !ids.includes(textOf(recordOf(one).user_id))) ? 'someone' : 'nobody'
  const others = ringing.people.filter(({ sub }) => !ids.includes(sub))
  if (others.length === 0) return 'nobody'
  const heard = others.some((one) => !isPaused(one, now) && one.devices.some(({ rings }) => rings))
  return heard || aiWhenOf(rule, true) === 'always' ? 'someone' : 'silent'
}

/** Whether calls still reach somebody once a device no longer gets the line. Yes where nothing tells of devices. */
export async function isHeardWithout(lineId: string, deviceId: string): Promise<boolean> {
  const { lineControls } = window.kivo
  const [lines, ringing] = await Promise.all([
    lineControls.all().catch(() => []),
    lineControls.ringing(lineId).catch(() => null),
  ])
  const line = lines.find(({ id }) => id === lineId)
  const people = ringing?.people.map((person) => ({
    ...person,
    devices: person.devices.filter(({ device_id }) => device_id !== deviceId),
  }))
  return !line || !people || whoStays(line, { people }, [], Date.now()) === 'someone'
}

/** Reads what tells of devices at the moment of the question. */
export async function readWhoStays(line: ServerLine, ids: readonly string[]): Promise<WhoStays> {
  const ringing = await window.kivo.lineControls.ringing(line.id).catch(() => null)
  return whoStays(line, ringing, ids, Date.now())
}
